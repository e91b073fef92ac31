/*
 * Shows the drawings of one page, with no handlers, frame or editor, at whatever size the picture
 * has. It reads the same store as the editable page, so changes made there appear here too.
 */
import { useStore } from '../../editor'
import type { PdfDesk } from '../desk/desk'
import { DrawnLook, onSheet } from './DrawnLook'

/** For small pictures of pages. */
export function StaticDrawings({ desk: { marking, pdf }, index }: { desk: PdfDesk; index: number }) {
  const drawings = useStore(marking.store, state => state.changes.drawings)
  const { width, height } = pdf.pages[index]!
  return (
    <svg viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" aria-hidden>
      {drawings.map(
        drawing =>
          drawing.page === index && (
            <g key={drawing.id} transform={onSheet(pdf.pages[index]!, drawing.turns)}>
              <DrawnLook look={drawing} box={drawing.box} />
            </g>
          ),
      )}
    </svg>
  )
}
