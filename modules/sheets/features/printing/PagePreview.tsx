// The printed pages in the place of the cells. They are drawn when they come near the screen.

import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { useStrings } from '../../../../page/strings'
import { useStore, whenNear } from '../../../editor'
import { SHEETS_STRINGS } from '../../strings'
import type { Desk } from '../../desk/desk'
import { printSurface } from './print-sheet'
import type { PrintSurface } from './print-surface'
import './page-preview.css'

const MARGIN_PX = 48
/** Pages are never shown larger than on paper. */
const MOST_ZOOM = 1

/**
 * Pages need two things that arrive separately: the surface, made asynchronously from the sheet
 * and its lines, and the width of the room, measured by an observer. Until both are there, no page
 * is rendered.
 */
export function PagePreview({ desk }: { desk: Desk }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor } = desk
  const root = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState(0)
  const { sheet, lines } = useStore(editor, () => ({ sheet: editor.sheet, lines: desk.place?.grid.linesOf(editor.sheet) }))
  const [surface, setSurface] = useState<PrintSurface>()
  useEffect(() => {
    let isGone = false
    // A surface can be finished after the sheet or its lines have changed. The flag of the old
    // effect then drops it, so that it cannot replace a newer one. Meanwhile the former pages stay
    // on screen.
    if (lines) void printSurface(desk, sheet, lines).then(next => isGone || setSurface(next))
    return () => {
      isGone = true
    }
  }, [desk, sheet, lines])
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => setRoom(entry!.contentRect.width))
    observer.observe(root.current!)
    // With the focus here, Escape reaches the key handler without a click first.
    root.current!.focus()
    return () => observer.disconnect()
  }, [])
  const leaveByKey = ({ key }: KeyboardEvent): void => {
    if (key === 'Escape') desk.view.change({ panel: undefined })
  }
  // The pages shrink to the width left beside the margin: a room of 848 and a page of 1000 give
  // 800 / 1000 = 0.8. The lower bound keeps the zoom positive in a room narrower than the margin.
  const zoom = surface ? Math.min(MOST_ZOOM, Math.max(0.1, (room - MARGIN_PX) / surface.width)) : 1
  return (
    <div ref={root} className="page-preview" tabIndex={0} role="region" aria-label={t('pagePreview')} onKeyDown={leaveByKey}>
      {surface?.count === 0 && <p>{t('nothingToPrint')}</p>}
      {surface &&
        room > 0 &&
        Array.from({ length: surface.count }, (_, index) => <PreviewPage key={index} surface={surface} index={index} zoom={zoom} />)}
    </div>
  )
}

/**
 * The box has its full size before anything is drawn, so scrolling does not jump as pages fill in.
 * Zoom is not among the effect's dependencies: changing it resizes the box without drawing the
 * page again.
 */
function PreviewPage({ surface, index, zoom }: { surface: PrintSurface; index: number; zoom: number }) {
  const t = useStrings(SHEETS_STRINGS)
  const page = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const element = page.current!
    let isGone = false
    const draw = async (): Promise<void> => {
      const { width, height, svg } = await surface.draw(index)
      // The page may have been removed, or given another surface, while it was being drawn.
      if (isGone) return
      const markup = `<svg xmlns="http://www.w3.org/2000/svg" direction="ltr" viewBox="0 0 ${width} ${height}" aria-hidden="true">${svg}</svg>`
      // The parsed node belongs to a document of its own and has to be imported. Replacing the
      // children keeps a second drawing from being added below the first.
      element.replaceChildren(document.importNode(new DOMParser().parseFromString(markup, 'image/svg+xml').documentElement, true))
    }
    const stopWaiting = whenNear(element, () => void draw())
    return () => {
      isGone = true
      stopWaiting()
    }
  }, [surface, index])
  const label = t('pageOf', { page: index + 1, pages: surface.count })
  return (
    <figure>
      <div ref={page} role="img" aria-label={label} style={{ width: surface.width * zoom, height: surface.height * zoom }} />
      {surface.count > 1 && <figcaption aria-hidden>{label}</figcaption>}
    </figure>
  )
}
