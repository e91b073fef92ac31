// Over a page while it is edited: the outline under the pointer is what a click takes.

import { useEffect, useState, type MouseEvent } from 'react'
import type { PageImageEntry } from '../../../main/pdf/edit/channels'
import { useStore } from '../../editor'
import type { Box, PageText } from '../engine/messages'
import { mapBox } from '../engine/places'
import { BoxOutline } from '../desk/BoxOutline'
import type { PdfDesk } from '../desk/desk'
import { beforeChange } from '../desk/before-change'
import { pointOnSheet } from '../desk/page-point'
import { boxOfText, type EditablePicture } from '../content/content-changes'
import { openText } from './edit-text'
import { editAt, pictureNow } from './editing'
import { PictureFrame } from './PictureFrame'
import { clickedPlaces, coversOthers, useShownTexts, type ShownText } from './shown-texts'
import { textAt } from '../content/text-blocks'
import { TextWriter } from './TextWriter'

/**
 * In points, as the drawing's view box has the size of the page; on screen it grows with the zoom.
 */
const GAP_PT = 2

interface PageEditingProps {
  desk: PdfDesk
  index: number
  /** In CSS pixels for each point. */
  scale: number
}

/**
 * Told apart by their keys: a text has `block`, a picture has `picture`.
 */
type Target = { box: Box } & (ShownText | { picture: EditablePicture })

/** The browser forgets a click when the page is read while the button is down, unless the ground stays the same element. */
export function PageEditing({ desk, index, scale }: PageEditingProps) {
  const { pdf, view } = desk
  const shown = useShownTexts(desk, index)
  const editing = useStore(view, state => state.editing)
  // Empty until the page's text is read, because the mapping from the document's places to those
  // on screen comes with it.
  const pictures = usePictures(desk, index, shown?.text)
  const [target, setTarget] = useState<Target>()
  const { width, height } = pdf.pages[index]!

  // A text wins over a picture beneath the same point, so words printed on a picture can still be
  // reached. Pictures are tested where pictureNow puts them, and one without a box is passed over.
  const targetAt = (event: MouseEvent<HTMLElement>): Target | undefined => {
    const { x, y } = pointOnSheet(event.currentTarget.closest<HTMLElement>('.pdf-sheet')!, pdf.pages, event)
    const found = shown && textAt(shown.all, x, y)
    if (found) return found
    const isIn = ([left, top, right, bottom]: Box): boolean => x >= left && x <= right && y >= top && y <= bottom
    // The last one lies on top.
    return pictures
      .map(picture => ({ picture, box: pictureNow(desk, { ...picture, box: picture.box }).box }))
      .findLast((found): found is { picture: (typeof pictures)[number]; box: Box } => found.box !== undefined && isIn(found.box))
  }
  const take = (event: MouseEvent<HTMLElement>): void => {
    // The place and the target are worked out before beforeChange is called: `currentTarget` is
    // only set while the event is being handled, and a callback that runs later would find null.
    const { x, y } = pointOnSheet(event.currentTarget.closest<HTMLElement>('.pdf-sheet')!, pdf.pages, event)
    // A hand may be quicker than the page is read.
    if (!shown) return beforeChange(desk, () => void editAt(desk, index, x, y, event.detail))
    const taken = targetAt(event)
    // A click on empty ground ends the selection.
    if (!taken) return view.change({ editing: undefined })
    beforeChange(desk, () => {
      if ('picture' in taken) {
        // Asked again inside the callback, so the selection starts from the picture as it is at
        // that moment.
        view.change({ editing: { kind: 'picture', picture: pictureNow(desk, { ...taken.picture, box: taken.box }) } })
      } else {
        // `event.detail` is the browser's count of clicks in quick succession, 2 for a double
        // click.
        void openText(desk, index, shown.text, taken.block, clickedPlaces(shown.text, taken, x, y, event.detail))
      }
    })
  }
  // The desk has one `editing` for the whole document, so a page takes it up only when the text or
  // picture is its own.
  const own = editing && (editing.kind === 'text' ? editing.text : editing.picture).page === index ? editing : undefined
  const written = own?.kind === 'text' ? own.text : undefined
  const selected = written && boxOfText(written)
  // Only marks the frame, to show that the text lies over others.
  const hidesOthers = written && shown && coversOthers(written, shown)
  return (
    <>
      <div
        className="pdf-ground"
        data-tool="edit"
        data-over={target && ('block' in target ? 'text' : 'picture')}
        onPointerMove={event => setTarget(targetAt(event))}
        onPointerLeave={() => setTarget(undefined)}
        onClick={take}
      >
        <svg viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" aria-hidden>
          {target && <BoxOutline className="pdf-target" box={target.box} gap={GAP_PT} />}
          {selected && (
            <g
              className="pdf-frame"
              data-over={hidesOthers ? '' : undefined}
              visibility={own?.kind === 'text' && own.isWriting ? 'hidden' : undefined}
            >
              <BoxOutline box={selected} gap={GAP_PT} />
            </g>
          )}
        </svg>
      </div>
      {own?.kind === 'text' && own.isWriting && (
        <TextWriter key={own.text.id} desk={desk} text={own.text} selected={own.selected} scale={scale} />
      )}
      {own?.kind === 'picture' && own.picture.box && <PictureFrame desk={desk} picture={own.picture} box={own.picture.box} scale={scale} />}
    </>
  )
}

/**
 * Holds the promise and not its result, so pages that mount together share one request. The weak
 * key lets the list go when the document does.
 */
const listed = new WeakMap<object, Promise<PageImageEntry[]>>()

/** Pictures are listed for the whole document, once. */
function usePictures({ api, pdf }: PdfDesk, index: number, text: PageText | undefined): (EditablePicture & { box: Box })[] {
  const [found, setFound] = useState<PageImageEntry[]>([])
  useEffect(() => {
    let isWanted = true
    const all = listed.get(pdf) ?? api.listPageImages()
    listed.set(pdf, all)
    all.then(
      entries => isWanted && setFound(entries.filter(({ pageIndex }) => pageIndex === index)),
      error => console.error('The pictures of the document could not be listed.', error),
    )
    // The shared listing may end after this page is gone or shows another index; its entries are
    // then not put into the state.
    return () => void (isWanted = false)
  }, [api, index, pdf])
  if (!text) return []
  const { toView } = text
  // The id is made of the page and the document's own `rect`, for example "2 10 20 110 80", so it
  // is the same at each render and does not depend on the zoom. `box` is that rect mapped to the
  // page as shown.
  return found.map(({ rect }) => ({ id: `${index} ${rect.join(' ')}`, page: index, toView, rect, box: mapBox(toView, rect) }))
}
