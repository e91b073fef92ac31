// Pages whose texts, pictures or saved marks were changed, drawn as a save would write them; and what of it cannot be written.

import { useEffect, useRef, useState } from 'react'
import type { ChangedPage, PdfAnnotDelete } from '../../../main/pdf/edit/channels'
import { useStrings, failureText } from '../../../page/strings'
import { useStore } from '../../editor'
import type { Box, PageText } from '../engine/messages'
import { colorsOf, deletionsOf } from '../marking/changes'
import { PDF_STRINGS, type PdfKey } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { cssColor } from '../desk/css-color'
import { imageEditOf, isOnlyMoved, newBoxesOf, textEditsOf, type PictureChange, type TextChange } from '../content/content-changes'
import { fontOf, spacingOf } from './edit-text'
import { reasonText } from '../content/reasons'
import { selectionAfter } from '../reading/selected-text'

/** Zooming and dragging ask many times. */
const PATIENCE_MS = 60

interface ChangedPictureProps {
  desk: PdfDesk
  index: number
  /** In CSS pixels for each point. */
  scale: number
  /** Gets what the page says with its changes. */
  onText?: (text: PageText) => void
}

/**
 * Mounts the drawing only while the page has a changed text, a changed picture or a recoloured
 * mark, so the canvas and any pending request go away with the last of them.
 */
export function ChangedPicture(props: ChangedPictureProps) {
  const { desk, index } = props
  const texts = useStore(desk.marking.store, state => state.changes.texts.filter(({ page }) => page === index))
  const pictures = useStore(desk.marking.store, state => state.changes.pictures.filter(({ page }) => page === index))
  const isRecolored = useStore(desk.marking.store, state => colorsOf(state.changes.notes).some(({ pageIndex }) => pageIndex === index))
  return (texts.length + pictures.length > 0 || isRecolored) && <DrawnChanges {...props} texts={texts} pictures={pictures} />
}

interface DrawnChangesProps extends ChangedPictureProps {
  texts: readonly TextChange[]
  pictures: readonly PictureChange[]
}

function DrawnChanges({ desk, index, scale, onText, texts, pictures }: DrawnChangesProps) {
  const { api, marking } = desk
  const t = useStrings(PDF_STRINGS)
  const canvas = useRef<HTMLCanvasElement>(null)
  // The texts are kept beside the page that was drawn from them. A text whose very object is not
  // among them is newer than the canvas, and ComingText stands in for it unless it was only moved.
  const [drawn, setDrawn] = useState<{ page: ChangedPage; texts: readonly TextChange[] }>()
  const notes = useStore(marking.store, state => state.changes.notes)
  useEffect(() => {
    // A request under way is not called back. Once the effect is cleaned up, its answer is
    // dropped, so an older drawing cannot replace a newer one.
    let isWanted = true
    const draw = async (): Promise<void> => {
      const textEdits = texts.flatMap(textEditsOf)
      // One edit for each picture, in the same order: refusedOf finds the picture again by the
      // `editIndex` of a skipped edit. Filtering here would shift those numbers.
      const imageEdits = pictures.map(imageEditOf)
      const isHere = ({ pageIndex }: PdfAnnotDelete): boolean => pageIndex === index
      const marks = { annotDeletes: deletionsOf(notes).filter(isHere), annotColors: colorsOf(notes).filter(isHere) }
      // Asked for in device pixels: a scale of 1.5 on a screen with a ratio of 2 asks for 3.
      const request = { pageIndex: index, scale: scale * devicePixelRatio, textEdits, imageEdits, ...marks }
      const page = await api.drawChangedPage(request)
      const picture = await createImageBitmap(new Blob([page.picture as Uint8Array<ArrayBuffer>]))
      // A bitmap that is not shown has to be closed here to free its memory; the one shown below
      // is handed over to the canvas instead.
      if (!isWanted || !canvas.current) return picture.close()
      canvas.current.width = picture.width
      canvas.current.height = picture.height
      canvas.current.getContext('bitmaprenderer')!.transferFromImageBitmap(picture)
      setDrawn({ page, texts })
      if (!onText || texts.length === 0) return
      const { before, after } = await desk.texts.keepChanged(index, page.text)
      onText(after)
      // Read after the wait, so that it is the selection as it stands now and not as it was when
      // the drawing began.
      const { selection } = desk.view.snapshot
      if (!selection || !before) return
      // A hand may be quicker than the page is drawn.
      desk.view.change({ selection: selectionAfter(before, after, index, selection) })
    }
    // Taken at once and not when the timer fires, so the wait covers the delay as well. It is
    // ended both when the drawing settles and on cleanup, so `endWait` can be called twice and has
    // to bear it.
    const endWait = onText && texts.length > 0 ? desk.texts.awaitChanged(index) : undefined
    // Each change of a dependency clears this timer and sets a new one, so a quick run of zoom
    // steps leads to one request, 60 ms after the last step.
    const timer = setTimeout(() => {
      draw()
        .catch(error => {
          console.error(`Page ${index + 1} could not be drawn with its changes.`, error)
          desk.view.change({ failure: { text: 'pageNotEdited', error: failureText(error) } })
        })
        .finally(endWait)
    }, PATIENCE_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
      endWait?.()
    }
  }, [api, desk, index, notes, onText, pictures, scale, texts])
  // Before the first drawing nothing is known to be refused.
  const refused = drawn ? refusedOf(drawn.page, texts, pictures) : []
  return (
    <>
      <canvas ref={canvas} data-drawn={drawn ? '' : undefined} aria-hidden />
      {texts.map(text => !drawn?.texts.includes(text) && !isOnlyMoved(text) && <ComingText key={text.id} text={text} scale={scale} />)}
      {refused.map(({ box: [left, top, right, bottom], text }, at) => (
        <span
          key={at}
          className="pdf-refused"
          role="alert"
          style={{ left: left * scale, top: top * scale, width: (right - left) * scale, height: (bottom - top) * scale }}
        >
          <span>{t(text)}</span>
        </span>
      ))}
    </>
  )
}

/** Where something could not be written, and why. */
function refusedOf(
  { skippedTextEdits = [], skippedImageEdits = [] }: ChangedPage,
  texts: readonly TextChange[],
  pictures: readonly PictureChange[],
): { box: Box; text: PdfKey }[] {
  // A skipped text edit is matched by its old words: a line's `drawn` if it has one, otherwise its
  // `text`. Lines with the same words each get the notice.
  const lines = texts.flatMap(text => text.lines)
  return [
    ...skippedTextEdits.flatMap(skip =>
      lines.flatMap(({ text, drawn = text, box }) => (drawn === skip.oldText ? { box, text: reasonText(skip) } : [])),
    ),
    ...skippedImageEdits.flatMap(skip => {
      // A deleted picture has no box, so there is no place to put a notice and it gets none.
      const box = pictures[skip.editIndex]?.box
      return box ? { box, text: reasonText(skip) } : []
    }),
  ]
}

/** Until the page is drawn, the text looks as it did in its field. */
function ComingText({ text, scale }: { text: TextChange; scale: number }) {
  // The new looks hold only what differs, so they go over those of the document.
  const looks = { ...text.looks, ...text.newLooks }
  const look = { font: fontOf(looks, scale), letterSpacing: spacingOf(text) * scale, color: cssColor(looks.color) }
  // From points to CSS pixels: the box [10, 20, 110, 32] at a scale of 1.5 gives left 15, top 30,
  // a least width of 150 and a height of 18. The width is only a minimum, so longer words can run
  // on, and the line height equals the box height.
  const placeOf = ([left, top, right, bottom]: Box) => ({
    left: left * scale,
    top: top * scale,
    minWidth: (right - left) * scale,
    height: (bottom - top) * scale,
    lineHeight: `${(bottom - top) * scale}px`,
  })
  // First an empty span over each old line, then the new words in their own boxes. `newLines` and
  // the boxes of newBoxesOf belong together by position.
  return (
    <>
      {text.lines.map(({ box }, at) => (
        <span key={at} className="pdf-coming-text" style={placeOf(box)} />
      ))}
      {newBoxesOf(text).map((box, at) => (
        <span key={`new ${at}`} className="pdf-coming-text" aria-hidden style={{ ...look, ...placeOf(box) }}>
          {text.newLines[at]}
        </span>
      ))}
    </>
  )
}
