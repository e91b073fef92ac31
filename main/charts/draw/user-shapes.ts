// What somebody has drawn onto a chart. Each shape is a drawing of its own, over all those before it.

import type { ChartSpot, ChartUserShape, ChartWriting } from '../model'
import type { DrawnChart } from './channels'
import { dashArray } from './looks'
import { ChartPen, type ChartInput, type LabelLook } from './pen'

type Point = [x: number, y: number]

const THINNEST = 0.75
const DEFAULT_PT = 18
const LINE = 1.2
/**
 * The number of corners of the polygon that stands for an ellipse.
 */
const ROUND = 48
/** In widths of the line. */
const ARROW = 3
const LEAST_ARROW_PX = 5

interface Word {
  text: string
  look: LabelLook
  width: number
}

/**
 * One drawing per shape keeps their order. In a shared one, all labels would come after all
 * outlines, and the text of a lower shape would show through a higher one.
 */
export function drawUserShapes(chart: ChartInput): DrawnChart[] {
  return (chart.model.userShapes ?? []).map(shape => drawn(shape, chart))
}

function drawn(shape: ChartUserShape, chart: ChartInput): DrawnChart {
  const pen = new ChartPen(chart)
  const { kind, from, to, flipX, flipY, turnDeg = 0, fill = 'none', line, picture, text } = shape
  // A spot is a share of the chart's width and height plus an offset in EMU: x = 0.5 in a box 400
  // wide gives 200 plus the offset.
  const place = ({ x, y, dx = 0, dy = 0 }: ChartSpot): Point => [x * chart.box.w + pen.emuPx(dx), y * chart.box.h + pen.emuPx(dy)]
  const [[x1, y1], [x2, y2]] = [place(from), place(to)]
  const [middleX, middleY] = [(x1 + x2) / 2, (y1 + y2) / 2]
  const angle = (turnDeg * Math.PI) / 180
  // Turns a point about the middle of the shape, clockwise for positive angles as y grows
  // downwards.
  const turned = ([x, y]: Point): Point => {
    const [right, down] = [x - middleX, y - middleY]
    return [middleX + right * Math.cos(angle) - down * Math.sin(angle), middleY + right * Math.sin(angle) + down * Math.cos(angle)]
  }
  const widthPx = line ? Math.max(pen.emuPx(line.widthEmu), THINNEST) : 0
  const stroke = { color: line?.color ?? 'none', widthPx, ...(line?.dash && { dash: dashArray(line.dash, widthPx) }) }
  // The pen's own lists: what is pushed here is part of the `pen.node` returned at the end.
  const { polylines, bars } = pen.node
  if (picture) {
    // Pictures keep their unturned corners and hand angle and flips on, whereas lines and outlines
    // have their points turned here.
    const place = { x: x1, y: y1, w: x2 - x1, h: y2 - y1, rotationDeg: turnDeg, flipX, flipY }
    bars.push({ ...place, color: 'none', ...pen.look({ fill: picture }) })
  }
  if (kind === 'line') {
    // Flips swap the ends before the turn. From (0,0) to (10,5), `flipX` makes the line run from
    // (10,0) to (0,5), and the arrows follow their ends.
    const start = turned([flipX ? x2 : x1, flipY ? y2 : y1])
    const end = turned([flipX ? x1 : x2, flipY ? y1 : y2])
    polylines.push({ points: [...start, ...end], ...stroke })
    const arrow = (tip: Point, tail: Point): void =>
      void polylines.push({ points: arrowPoints(tip, tail, widthPx), color: stroke.color, widthPx: 0, closed: true, fill: stroke.color })
    if (line?.startsWithArrow) arrow(start, end)
    if (line?.endsWithArrow) arrow(end, start)
  } else {
    const corners: Point[] = [
      [x1, y1],
      [x2, y1],
      [x2, y2],
      [x1, y2],
    ]
    const around = Array.from({ length: ROUND }, (_, at): Point => {
      const way = (at / ROUND) * 2 * Math.PI
      return [middleX + (Math.cos(way) * (x2 - x1)) / 2, middleY + (Math.sin(way) * (y2 - y1)) / 2]
    })
    // With neither line nor fill there is no outline, though a picture or text may still be drawn.
    if (line || fill !== 'none')
      polylines.push({ points: (kind === 'ellipse' ? around : corners).flatMap(turned), ...stroke, closed: true, fill })
  }
  if (text) write(pen, text, { x: x1, y: y1, w: x2 - x1, h: y2 - y1 }, chart, (x, y) => ({ at: turned([x, y]), rotationDeg: turnDeg }))
  return pen.node
}

function arrowPoints([x, y]: Point, [fromX, fromY]: Point, widthPx: number): number[] {
  const length = Math.hypot(x - fromX, y - fromY) || 1
  const size = Math.max(widthPx * ARROW, LEAST_ARROW_PX)
  // A step of the arrow's size along the line towards the tip. The base lies one such step back,
  // with a corner half a step to each side: for a tip at (10,0), a tail at (0,0) and a size of 5,
  // these are (5,2.5) and (5,-2.5).
  const [right, down] = [((x - fromX) / length) * size, ((y - fromY) / length) * size]
  return [x, y, x - right - down / 2, y - down + right / 2, x - right + down / 2, y - down - right / 2]
}

/**
 * Lays the text out in the unturned box, and `placed` then turns the corner of each word, so that
 * wrapping and alignment need not know of the angle.
 */
function write(
  pen: ChartPen,
  { paragraphs, anchor, isOneLine, insetsEmu }: ChartWriting,
  box: { x: number; y: number; w: number; h: number },
  { model }: ChartInput,
  placed: (x: number, y: number) => { at: Point; rotationDeg: number },
): void {
  const [left, top, right, bottom] = insetsEmu.map(emu => pen.emuPx(emu)) as [number, number, number, number]
  const room = isOneLine ? Infinity : Math.max(box.w - left - right, 1)
  const lines = paragraphs.flatMap(({ runs, align }) => {
    const words = runs.flatMap(({ text, sizePt = DEFAULT_PT, color = model.textColor ?? '#000000', bold, italic }): Word[] => {
      const look = { size: pen.px(sizePt), color, bold, italic }
      return (text.match(/\n|[^\s]+\s*|\s+/g) ?? []).map(word => ({ text: word, look, width: pen.width(word, look.size, look) }))
    })
    // The largest size sets the height of a line. The 0 covers a line without words, for which
    // `Math.max` would give -Infinity.
    return linesOf(words, room).map(own => ({ words: own, align, height: LINE * Math.max(...own.map(({ look }) => look.size), 0) }))
  })
  const height = lines.reduce((sum, line) => sum + line.height, 0)
  // Negative where the text is taller than its box: centred text then sticks out at both ends, and
  // text at the bottom sticks out above.
  const free = box.h - top - bottom - height
  let y = box.y + top + (anchor === 'ctr' ? free / 2 : anchor === 'b' ? free : 0)
  for (const { words, align, height: own } of lines) {
    const width = words.reduce((sum, word) => sum + word.width, 0)
    const beside = box.w - left - right - width
    let x = box.x + left + (align === 'ctr' ? beside / 2 : align === 'r' ? beside : 0)
    for (const { text, look, width: wide } of words) {
      // Smaller words start lower, so that all in a line end at the same depth. Beside a size of
      // 20, the line is 24 high and a word of size 10 starts 12 down.
      const { at, rotationDeg } = placed(x, y + own - LINE * look.size)
      pen.label(text, ...at, { ...look, rotationDeg })
      x += wide
    }
    y += own
  }
}

function linesOf(words: readonly Word[], room: number): Word[][] {
  const lines: Word[][] = [[]]
  let width = 0
  for (const word of words) {
    const isBreak = word.text === '\n'
    // A word wider than the room stays whole on a line of its own, since a line with no width yet
    // never wraps. With room for 100, words of 60, 30 and 50 make two lines: 60 and 30, then 50.
    if (isBreak || (width > 0 && width + word.width > room)) {
      lines.push([])
      width = 0
    }
    if (isBreak) continue
    lines.at(-1)!.push(word)
    width += word.width
  }
  return lines
}
