// Around the selected drawing: corners that size it, the ends of a line, or the width of a text.

import type { PointerEvent } from 'react'
import { CORNERS, pointIn, sizedBox, type Drawing } from '../marking/drawings'
import type { PdfDesk } from '../desk/desk'
import { pointOnSheet } from '../desk/page-point'
import { keepsRatio } from '../desk/tools'
import { onSheet } from './DrawnLook'
import { followPointer } from './follow-pointer'
import { lineBetween } from './new-drawing'
import { laidText } from './text-size'

/**
 * In pixels on the screen: divided by `scale`, they look the same at every zoom. At 1.5 pixels for
 * each point, the radius is 3 points and the gap 2.
 */
const HANDLE_PX = 4.5
const GAP_PX = 3

interface DrawingFrameProps {
  desk: PdfDesk
  drawing: Drawing
  /** In CSS pixels for each point. */
  scale: number
}

/**
 * Handles work in the unturned points of the drawing: `transform` turns the frame as a whole, and
 * `pointOnSheet` gets the same turns to bring the mouse back into those points.
 */
export function DrawingFrame({ desk, drawing, scale }: DrawingFrameProps) {
  const { marking, pdf } = desk
  const { id, box } = drawing
  const [left, top, right, bottom] = box
  const gap = GAP_PX / scale
  const transform = onSheet(pdf.pages[drawing.page]!, drawing.turns)
  const drag = (press: PointerEvent<SVGCircleElement>, change: (point: [number, number]) => Partial<Drawing>): void => {
    const sheet = press.currentTarget.closest<HTMLElement>('.pdf-sheet')!
    // All moves of one drag share this name, and the next press makes another.
    const step = `size ${press.timeStamp}`
    // Elements around the handle do not get the press as well.
    press.stopPropagation()
    followPointer(press, event => {
      const { x, y } = pointOnSheet(sheet, pdf.pages, event, drawing.turns)
      marking.changeDrawing(id, change([x, y]), step)
    })
  }
  const handle = (key: number, [x, y]: readonly [number, number], change: (point: [number, number]) => Partial<Drawing>) => (
    <circle key={key} className="pdf-handle" cx={x} cy={y} r={HANDLE_PX / scale} onPointerDown={event => drag(event, change)} />
  )
  if (drawing.kind === 'line' || drawing.kind === 'arrow') {
    // Each handle moves its own end, while the other stays where it is.
    const [fromX, fromY, toX, toY] = drawing.ends
    const [from, to] = [pointIn(box, fromX, fromY), pointIn(box, toX, toY)]
    return (
      <g className="pdf-frame" transform={transform}>
        {handle(0, from, point => lineBetween(point, to))}
        {handle(1, to, point => lineBetween(from, point))}
      </g>
    )
  }
  // A note has a frame without handles. A text has one handle, at the middle of its right side,
  // for the width of its column.
  const isSized = drawing.kind !== 'text' && drawing.kind !== 'note'
  // Width by height, for pictures and signatures: 200 by 100 points gives 2. Others are sized
  // freely.
  const ratio = keepsRatio(drawing) ? (right - left) / (bottom - top) : undefined
  return (
    <g className="pdf-frame" transform={transform}>
      <rect x={left - gap} y={top - gap} width={right - left + 2 * gap} height={bottom - top + 2 * gap} />
      {isSized &&
        CORNERS.map((corner, at) =>
          handle(at, [corner[0] ? right + gap : left - gap, corner[1] ? bottom + gap : top - gap], point => ({
            box: sizedBox(box, corner, point, ratio),
          })),
        )}
      {drawing.kind === 'text' &&
        handle(0, [right + gap, (top + bottom) / 2], ([x]) =>
          laidText(drawing, { columnPt: Math.max(1, x - gap - left) }, pdf.pages[drawing.page]!),
        )}
    </g>
  )
}
