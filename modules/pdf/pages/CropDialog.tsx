// What of the selected pages stays in sight, drawn as a frame on the first of them.

import { useState, type PointerEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { FormDialog } from '../../../page/ui'
import { PDF_STRINGS } from '../strings'
import type { PdfDesk } from '../desk/desk'
import { followPointer } from '../drawings/follow-pointer'
import { PageCanvas } from '../column/PageCanvas'
import { arrangedPages, changePages, isPicked, placesOfPicked } from '../desk/page-operations'

/**
 * Lets the user drag a frame over a preview of the first picked page, then crops the picked pages
 * to it. The four edges are shares of the page as it is shown, turned or not, so one frame fits
 * pages of different sizes. Dragging a corner changes two edges in the component's state, and
 * nothing reaches the document before the form is submitted.
 */
type Edges = [left: number, top: number, right: number, bottom: number]

const MOST_PX = 380
const START: Edges = [0.05, 0.05, 0.95, 0.95]
/** A share of the page. */
const LEAST_PART = 0.05
/**
 * Places in Edges of the two edges that a corner moves: [2, 1] is right and top.
 */
const HANDLES = [
  [0, 1],
  [2, 1],
  [2, 3],
  [0, 3],
] as const

export function CropDialog({ desk, onClose }: { desk: PdfDesk; onClose: () => void }) {
  const t = useStrings(PDF_STRINGS)
  const [edges, setEdges] = useState(START)
  // With nothing picked, the first page is shown unturned.
  const { page = 0, turns = 0 } = arrangedPages(desk).find(wanted => isPicked(desk, wanted)) ?? {}
  const { width, height } = desk.pdf.pages[page]!
  // The longer side fills the space: a page of 612 by 792 is shown at about 294 by 380.
  const scale = MOST_PX / Math.max(width, height)
  const isTurned = turns % 2 === 1
  // A quarter turn swaps the sides. The outer box takes the swapped size, while the page inside
  // keeps its own and is rotated by CSS.
  const [shownWidth, shownHeight] = isTurned ? [height * scale, width * scale] : [width * scale, height * scale]
  const drag = (press: PointerEvent<HTMLElement>, [across, down]: (typeof HANDLES)[number]): void => {
    // Measured once at the press, on the box that doesn't rotate, so pointer positions become
    // shares of the page as seen.
    const box = press.currentTarget.closest('.pdf-crop')!.getBoundingClientRect()
    followPointer(press, ({ clientX, clientY }) =>
      setEdges(now => {
        const next: Edges = [...now]
        next[across] = (clientX - box.left) / box.width
        next[down] = (clientY - box.top) / box.height
        const [left, top, right, bottom] = next.map(part => Math.min(1, Math.max(0, part))) as Edges
        // A move that would leave less than a twentieth in either direction is dropped whole, and
        // the last good frame stays. With right at 0.95, a left of 0.93 is refused. This also
        // keeps corners from crossing.
        return right - left < LEAST_PART || bottom - top < LEAST_PART ? now : [left, top, right, bottom]
      }),
    )
  }
  const [left, top, right, bottom] = edges.map(part => `${part * 100}%`) as [string, string, string, string]
  return (
    <FormDialog
      title={t('crop')}
      cancelLabel={t('cancel')}
      submitLabel={t('crop')}
      onCancel={onClose}
      onSubmit={() => {
        onClose()
        changePages(desk, { do: 'crop', pages: placesOfPicked(desk), part: edges })
      }}
    >
      <div className="pdf-crop" style={{ width: shownWidth, height: shownHeight }}>
        <div className="pdf-crop-page" style={{ width: width * scale, height: height * scale, rotate: `${turns * 90}deg` }}>
          <PageCanvas desk={desk} page={page} scale={scale} urgency={0} />
        </div>
        <div
          className="pdf-crop-frame"
          style={{ left, top, width: `${(edges[2] - edges[0]) * 100}%`, height: `${(edges[3] - edges[1]) * 100}%` }}
        />
        {HANDLES.map(corner => (
          <span
            key={corner.join()}
            className="pdf-crop-handle"
            style={{ left: corner[0] === 0 ? left : right, top: corner[1] === 1 ? top : bottom }}
            onPointerDown={event => drag(event, corner)}
          />
        ))}
      </div>
      <p>{t('savedAtOnce')}</p>
    </FormDialog>
  )
}
