// The user's marks, drawn as the saved ones are.

import { useStore } from '../../editor'
import { notePlace, type Mark } from '../marking/marks'
import { cssColor } from '../desk/css-color'
import type { PdfDesk } from '../desk/desk'
import { NoteIcon } from '../drawings/DrawnLook'

/**
 * Draws the user's marks for one page into an SVG whose units are the page's own, so nothing here
 * depends on the zoom. The store keeps one list for the whole document. Each mark whose page
 * matches is turned into filled boxes or lines, with an icon on top where it carries a note.
 */
export function PageMarks({ desk: { marking, pdf }, index }: { desk: PdfDesk; index: number }) {
  const marks = useStore(marking.store, state => state.changes.marks)
  const { width, height } = pdf.pages[index]!
  return (
    <svg viewBox={`0 0 ${width} ${height}`} preserveAspectRatio="none" aria-hidden>
      {marks.map(mark => mark.page === index && <DrawnMark key={mark.id} mark={mark} pageWidth={width} />)}
    </svg>
  )
}

function DrawnMark({ mark, pageWidth }: { mark: Mark; pageWidth: number }) {
  const { kind, run, color, note } = mark
  // With a run, the boxes lie in the run's own directions and its matrix turns them onto the page.
  // The note's icon stays outside that group.
  const boxes = run?.boxes ?? mark.boxes
  const paint = cssColor(color)
  const [x, y] = notePlace(mark, pageWidth)
  return (
    <g className="pdf-mark" data-kind={kind}>
      <g transform={run && `matrix(${run.way.join()})`}>
        {boxes.map(([left, top, right, bottom], piece) => {
          const height = bottom - top
          if (kind === 'highlight') return <rect key={piece} x={left} y={top} width={right - left} height={height} fill={paint} />
          // Measured up from the bottom, as y grows downwards: a box from 100 to 120 is underlined
          // at 118.4 and struck through at 110.8.
          const line = bottom - height * (kind === 'underline' ? 0.08 : 0.46)
          return <line key={piece} x1={left} x2={right} y1={line} y2={line} stroke={paint} strokeWidth={Math.max(0.8, height * 0.06)} />
        })}
      </g>
      {note !== '' && <NoteIcon x={x} y={y} color={color} />}
    </g>
  )
}
