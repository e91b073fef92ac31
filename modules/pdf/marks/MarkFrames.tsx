// Shows which mark a click takes, and which one is taken.

import { useStore } from '../../editor'
import { BoxOutline } from '../desk/BoxOutline'
import type { PdfDesk } from '../desk/desk'
import { heldMark } from './held-mark'

/**
 * Outlines, over a single page, the mark under the pointer and the selected one. Both are kept in
 * the view by id, and heldMark turns an id into boxes. It finds nothing for a drawing or a deleted
 * note, so no frame is drawn then.
 */
const GAP_PT = 1.5

export function MarkFrames({ desk, index }: { desk: PdfDesk; index: number }) {
  const { marking, pdf, view } = desk
  const { selected, pointed } = useStore(view, state => ({ selected: state.selected, pointed: state.pointed }))
  const changes = useStore(marking.store, state => state.changes)
  const { width, height } = pdf.pages[index]!
  const frame = (id: string | undefined, className: string) => {
    const mark = heldMark(desk, id, changes)
    // The selection belongs to the whole document, so a page draws nothing for a mark on another
    // page.
    return (
      mark?.page === index && (
        <g className={className}>
          {mark.pieces.map((box, piece) => (
            <BoxOutline key={piece} box={box} gap={GAP_PT} />
          ))}
        </g>
      )
    )
  }
  return (
    <svg viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" aria-hidden>
      {pointed !== selected && frame(pointed, 'pdf-target')}
      {frame(selected, 'pdf-frame')}
    </svg>
  )
}
