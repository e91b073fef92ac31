// What can be done to the selected words, in a small bar above them.

import { useEffect, useState } from 'react'
import { useStrings } from '../../../page/strings'
import { CommandIcon } from '../../shared'
import { PDF_STRINGS } from '../strings'
import type { PdfCommands } from './commands'
import type { PdfDesk } from './desk'

const GAP_PX = 44

/** It comes when the mouse is released, never takes the focus, and goes with scrolling. */
export function SelectionBar({ desk: { pdf, view }, commands }: { desk: PdfDesk; commands: PdfCommands }) {
  const t = useStrings(PDF_STRINGS)
  const [place, setPlace] = useState<{ left: number; top: number }>()
  useEffect(() => {
    const column = document.querySelector<HTMLElement>('.pdf-column')!
    const hide = (): void => setPlace(undefined)
    const show = (): void => {
      const words = column.querySelector('.pdf-selected')
      if (!words || pdf.isProtected) return hide()
      const [box, content] = [words.getBoundingClientRect(), column.parentElement!.getBoundingClientRect()]
      setPlace({ left: Math.max(8, box.left - content.left), top: Math.max(8, box.top - content.top - GAP_PX) })
    }
    // The selection is drawn by then.
    const released = (): void => void requestAnimationFrame(show)
    column.addEventListener('pointerup', released)
    column.addEventListener('click', released)
    column.addEventListener('pointerdown', hide)
    column.addEventListener('scroll', hide)
    const endWatch = view.watch(
      ({ selection }) => selection === undefined,
      isGone => isGone && hide(),
    )
    return () => {
      column.removeEventListener('pointerup', released)
      column.removeEventListener('click', released)
      column.removeEventListener('pointerdown', hide)
      column.removeEventListener('scroll', hide)
      endWatch()
    }
  }, [pdf, view])
  if (!place) return null
  return (
    <div className="pdf-selection-bar" role="toolbar" aria-label={t('mark')} style={place} onMouseDown={event => event.preventDefault()}>
      <CommandIcon command={commands.highlight} />
      <CommandIcon command={commands.underline} />
      <CommandIcon command={commands.strike} />
      <CommandIcon command={commands.note} />
    </div>
  )
}
