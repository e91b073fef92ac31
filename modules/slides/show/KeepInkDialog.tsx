// After a show in which somebody drew.

import { useRef } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Dialog } from '../../../page/ui'
import { useStore } from '../../editor'
import { strokeElement } from '../ink/strokes'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'

export function KeepInkDialog({ desk: { editor, view } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const strokes = useStore(view, snapshot => snapshot.drawnInShow)
  const keepButton = useRef<HTMLButtonElement>(null)
  if (strokes.length === 0) return null
  const close = (): void => view.change({ drawnInShow: [] })
  const keep = (): void => {
    close()
    const { drawings } = editor.snapshot
    const ops = [...new Set(strokes.map(({ slideId }) => slideId))].flatMap(slideId => {
      const slide = drawings.get(slideId)?.slide
      // The slide may have been deleted meanwhile, in another window.
      if (!slide) return []
      const items = strokes.filter(stroke => stroke.slideId === slideId).map(stroke => strokeElement(stroke, slide, t('drawing')))
      return { op: 'pasteElements', target: { slide: slideId }, items, dx: 0, dy: 0 }
    })
    if (ops.length > 0) void editor.edit(ops)
  }
  return (
    <Dialog
      title={t('keepDrawing')}
      // Whoever leaves by Escape has not said that it may go, and can undo this.
      onClose={keep}
      isChanged
      // One click more than the show had slides is no answer.
      initialFocus={keepButton}
      actions={
        <>
          <Button onClick={close}>{t('throwAway')}</Button>
          <Button ref={keepButton} look="primary" onClick={keep}>
            {t('keep')}
          </Button>
        </>
      }
    >
      {t('keepDrawingText')}
    </Dialog>
  )
}
