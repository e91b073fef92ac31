import { wrapAnew } from '../content/wrap-text'
import { TEXT_LEADING, type Drawing, type TextLook } from '../marking/drawings'
import type { Box, PageShape } from '../engine/messages'

/** The font of the texts that are added to pages, and of those in fields. */
export const PAGE_FONT = "Helvetica, Arial, 'Liberation Sans', sans-serif"

/** Free beside a text that goes on up to the page's edge. */
const EDGE_PT = 12
/** The width of a column, in sizes of its letters. */
const LEAST_COLUMN = 4

type DrawnText = Extract<Drawing, { kind: 'text' }>

let context: OffscreenCanvasRenderingContext2D | undefined

/** Around the text, from its upper left corner. */
export function boxOfText(left: number, top: number, text: string, sizePt: number): Box {
  const lines = text.split('\n')
  const width = Math.max(...lines.map(line => widthOf(line, sizePt)))
  return [left, top, left + Math.max(width, sizePt / 2), top + lines.length * sizePt * TEXT_LEADING]
}

/** How wide its lines may be. The text is one on the page after `turns`. */
export function roomOf({ box, columnPt, sizePt, turns }: DrawnText, shape: PageShape): number {
  const toEdge = acrossPage(shape, turns) - box[0]
  return Math.max(columnPt === undefined ? toEdge - EDGE_PT : Math.min(columnPt, toEdge), sizePt * LEAST_COLUMN)
}

/** The text with these changes: its lines end where they have no more room, and its box is around them. */
export function laidText(drawing: DrawnText, change: Partial<TextLook>, shape: PageShape): Partial<DrawnText> {
  const changed = { ...drawing, ...change }
  const { text, sizePt, columnPt, turns } = changed
  const room = roomOf(changed, shape)
  const lineRoom = { widthOf: (line: string) => widthOf(line, sizePt), roomIn: () => room, cutsWords: true }
  const shown = text
    .split('\n')
    .map(line => wrapAnew(line, lineRoom).join('\n'))
    .join('\n')
  const [left, top, right, bottom] = boxOfText(drawing.box[0], drawing.box[1], shown, sizePt)
  const width = columnPt === undefined ? right - left : room
  // Next to the edge, it has to begin before the place that was clicked.
  const start = Math.max(0, Math.min(left, acrossPage(shape, turns) - width))
  return { ...change, shown, box: [start, top, start + width, bottom] }
}

function acrossPage({ width, height }: PageShape, turns = 0): number {
  return turns % 2 === 0 ? width : height
}

function widthOf(line: string, sizePt: number): number {
  context ??= new OffscreenCanvas(1, 1).getContext('2d')!
  // Browsers round small sizes.
  context.font = `100px ${PAGE_FONT}`
  return context.measureText(line).width * (sizePt / 100)
}
