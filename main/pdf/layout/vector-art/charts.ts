// Charts have lines like tables, and bars are rectangles as shaded cells are. But bars and curves cross the lines, and cells never do.

import { approxEq, holdsCenterOf, rectCenterX, rectCenterY, rectHeight, rectUnionAll, rectWidth, type Rect } from '../measures'
import type { ExtractedChar } from '../records'

const MIN_LINES = 3
const LINE_MAX_WIDTH_PT = 2
const LINE_MIN_LENGTH_PT = 60
const SAME_END_PT = 2
const MIN_CROSSING = 2
/** A share of a line's length. */
const BAR_MAX_SHARE = 0.35
const CURVE_MIN_SHARE = 0.5
/** The length of a bar on either side of a line that crosses it. */
const CROSSED_MIN_PT = 2
/** From the lines to their numbers, and to the names under the bars. */
const LABEL_REACH_PT = 40
const NAMES_REACH_PT = 20
const KEY_MAX_PT = 12
const KEY_TEXT_GAP_EMS = 1.5

const NUMBERS = /^[\d.,%$€£\s()+\-–−]+$/

export interface DrawnShape {
  box: Rect
  /** A colour, or another word for what fills it. Absent for what is only stroked. */
  fill?: string
  /** Slanted or curved. */
  isArt?: boolean
}

/** The places of charts with their numbers, names and keys. `chars` are those that the page shows. */
export function findCharts(shapes: readonly DrawnShape[], chars: readonly ExtractedChar[]): Rect[] {
  return [false, true].flatMap(isLying => {
    const turn = isLying ? turned : (box: Rect) => box
    const upright = shapes.map(shape => ({ ...shape, box: turn(shape.box) }))
    const text = chars.map(char => ({ text: char.text, box: turn(char.box) }))
    return gridsOf(upright).flatMap(lines => {
      const plot = rectUnionAll(lines)
      const bars = barsIn(plot, upright, text)
      const curves = upright.filter(
        ({ box, isArt }) => isArt && holdsCenterOf(plot, box) && rectWidth(box) >= CURVE_MIN_SHARE * rectWidth(plot),
      )
      const crossing = [...bars, ...curves].filter(({ box }) => lines.some(line => isCrossed(box, rectCenterY(line))))
      if (crossing.length < MIN_CROSSING) return []
      const colors = new Set(bars.map(bar => bar.fill))
      const keys = shapes.filter(({ box, fill }) => colors.has(fill) && Math.max(rectWidth(box), rectHeight(box)) <= KEY_MAX_PT)
      const whole = turn(rectUnionAll([plot, ...bars.map(bar => bar.box)]))
      return rectUnionAll([whole, ...labelsAround(whole, chars), ...keys.flatMap(({ box }) => [box, ...textOfKey(box, chars)])])
    })
  })
}

function turned({ x0, y0, x1, y1 }: Rect): Rect {
  return { x0: y0, y0: x0, x1: y1, y1: x1 }
}

/** Horizontal lines of one length, one above the other. */
function gridsOf(shapes: readonly DrawnShape[]): Rect[][] {
  const grids: Rect[][] = []
  for (const { box } of shapes) {
    if (rectHeight(box) > LINE_MAX_WIDTH_PT || rectWidth(box) < LINE_MIN_LENGTH_PT) continue
    const grid = grids.find(([line]) => approxEq(line!.x0, box.x0, SAME_END_PT) && approxEq(line!.x1, box.x1, SAME_END_PT))
    if (grid) grid.push(box)
    else grids.push([box])
  }
  return grids.filter(({ length }) => length >= MIN_LINES)
}

/** Coloured rectangles that hold no text. */
function barsIn(plot: Rect, shapes: readonly DrawnShape[], text: readonly { box: Rect }[]): DrawnShape[] {
  return shapes.filter(
    ({ box, fill }) =>
      fill !== undefined &&
      Math.min(rectWidth(box), rectHeight(box)) > LINE_MAX_WIDTH_PT &&
      rectWidth(box) <= BAR_MAX_SHARE * rectWidth(plot) &&
      holdsCenterOf(plot, box) &&
      !text.some(char => holdsCenterOf(box, char.box)),
  )
}

function isCrossed({ y0, y1 }: Rect, y: number): boolean {
  return y - y0 >= CROSSED_MIN_PT && y1 - y >= CROSSED_MIN_PT
}

/** Numbers beside the plot, and what stands just below it if it is not as wide as text. */
function labelsAround(plot: Rect, chars: readonly ExtractedChar[]): Rect[] {
  const { x0, x1, y0, y1 } = plot
  const within = (area: Rect) => chars.filter(char => holdsCenterOf(area, char.box))
  const beside = within({ x0: x0 - LABEL_REACH_PT, y0: y0 - CROSSED_MIN_PT, x1: x0, y1: y1 + NAMES_REACH_PT / 2 })
  const below = within({ x0: x0 - LABEL_REACH_PT, y0: y0 - NAMES_REACH_PT, x1: x1 + LABEL_REACH_PT, y1: y0 })
  const isText = below.some(({ box }) => !approxEq(rectCenterX(box), rectCenterX(plot), rectWidth(plot) / 2 + KEY_MAX_PT))
  const isNumbers = NUMBERS.test(beside.map(char => char.text).join(''))
  return [...(isNumbers ? beside : []), ...(isText ? [] : below)].map(char => char.box)
}

/** What a coloured key stands for, to its right. */
function textOfKey(key: Rect, chars: readonly ExtractedChar[]): Rect[] {
  const row = chars.filter(({ box }) => box.x0 >= key.x1 && rectCenterY(key) >= box.y0 && rectCenterY(key) <= box.y1)
  const text: Rect[] = []
  let end = key.x1
  for (const { box, fontSize } of row.toSorted((a, b) => a.box.x0 - b.box.x0)) {
    if (box.x0 - end > KEY_TEXT_GAP_EMS * fontSize) break
    text.push(box)
    end = box.x1
  }
  return text
}
