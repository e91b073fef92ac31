// What a drag or a click with a tool leaves on the page.

import type { Box, Matrix } from '../engine/messages'
import { combined, turnedView } from '../engine/places'
import { CROSS, TICK, boxAround, inkOf, movedBox, type Drawing, type DrawingLook } from '../marking/drawings'
import { beforeChange } from '../desk/before-change'
import type { PdfDesk } from '../desk/desk'
import type { PagePoint } from '../desk/page-point'
import { TOOLS, type PenTool } from '../desk/tools'
import { boxOfText } from './text-size'

/** The size of a tick or a cross. */
const TICK_PT = 11
/** A shorter drag was meant as a click. */
const LEAST_DRAG_PT = 3
const CLICKED_SHAPE_PT = [90, 60] as const
const NOTE_PT = [20, 18] as const

export type Sketch = DrawingLook & { box: Box }

/** While the button is held; `points` are x, y, x, y and so on. */
export function sketchOf({ view }: PdfDesk, tool: PenTool, points: readonly number[]): Sketch {
  const pen = { color: view.snapshot.penColor, widthPt: view.snapshot.penWidthPt }
  if (tool === 'ink') return { kind: 'ink', ...pen, ...inkOf([points]) }
  const [fromX, fromY] = points as [number, number]
  let [toX, toY] = points.slice(-2) as [number, number]
  if (Math.hypot(toX - fromX, toY - fromY) < LEAST_DRAG_PT) [toX, toY] = [fromX + CLICKED_SHAPE_PT[0], fromY + CLICKED_SHAPE_PT[1]]
  if (tool === 'line' || tool === 'arrow') return { kind: tool, ...pen, ...lineBetween([fromX, fromY], [toX, toY]) }
  return { kind: tool, ...pen, box: boxAround([fromX, fromY, toX, toY]) }
}

export function lineBetween(
  [fromX, fromY]: readonly [number, number],
  [toX, toY]: readonly [number, number],
): { box: Box; ends: readonly [number, number, number, number] } {
  const [isRight, isDown] = [toX >= fromX, toY >= fromY]
  return {
    box: boxAround([fromX, fromY, toX, toY]),
    ends: [isRight ? 0 : 1, isDown ? 0 : 1, isRight ? 1 : 0, isDown ? 1 : 0],
  }
}

/** What a click with the tool in hand puts there; nothing for tools that draw by dragging. */
export function clickedSketch({ author, view }: PdfDesk, { x, y }: Pick<PagePoint, 'x' | 'y'>): Sketch | undefined {
  const { tool, placing, penColor: color, penWidthPt: widthPt, textSizePt: sizePt, highlightColor } = view.snapshot
  const around = (width: number, height: number): Box => [x - width / 2, y - height / 2, x + width / 2, y + height / 2]
  switch (tool) {
    case 'place':
      return placing && { ...placing.look, box: around(placing.widthPt, placing.heightPt) }
    case 'text':
      return { kind: 'text', text: '', sizePt, color: [0, 0, 0], box: boxOfText(x, y - sizePt / 2, '', sizePt) }
    case 'tick':
    case 'cross':
      return {
        kind: 'ink',
        color,
        widthPt: Math.min(widthPt, 2),
        ...(tool === 'tick' ? { paths: TICK, sign: 'check' } : { paths: CROSS, sign: 'cross' }),
        box: around(TICK_PT, TICK_PT),
      }
    case 'note':
      return { kind: 'note', text: '', color: highlightColor, author, createdMs: Date.now(), box: movedBox([0, 0, ...NOTE_PT], x, y) }
    default:
      return undefined
  }
}

/** Puts it on the page and, where the tool gives way, selects it. Its places are those of the page after `turns`. */
export async function addSketch(desk: PdfDesk, page: number, sketch: Sketch, turns = 0): Promise<void> {
  const { view } = desk
  const place = await placeOn(desk, page, turns)
  beforeChange(desk, () => addDrawing(desk, { ...sketch, ...place }))
  if (!TOOLS[view.snapshot.tool].stays) view.change({ tool: 'select', placing: undefined })
}

export async function placeOn({ pdf, texts }: PdfDesk, page: number, turns: number): Promise<Pick<Drawing, 'page' | 'toView' | 'turns'>> {
  const { toView } = await texts.read(page, 0)
  return { page, turns, toView: combined(toView, turnedView(pdf.pages[page]!, turns)) }
}

function addDrawing({ marking, view }: PdfDesk, drawing: Omit<Drawing, 'id'> & { toView: Matrix }): void {
  const id = crypto.randomUUID()
  marking.addDrawing({ ...drawing, id } as Drawing)
  const isWritten = drawing.kind === 'text' || drawing.kind === 'note'
  if (TOOLS[view.snapshot.tool].stays) return
  view.change({
    selected: id,
    selection: undefined,
    ...(isWritten && { writing: id }),
    ...(drawing.kind === 'note' && { right: 'comments' }),
  })
}
