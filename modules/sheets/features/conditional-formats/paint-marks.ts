// Data bars and icons in cells.

import type { Box } from '../../grid/layout'
import { withAlpha } from '../../grid/palette'

export interface Bar {
  /** From 0 to 1, along the cell. */
  from: number
  /**
   * Smaller than `from` for a bar that runs to the left.
   */
  to: number
  color: string
  hasGradient: boolean
}

/**
 * Paints between the two shares whichever is larger, leaving a margin at each side of the cell.
 */
export function paintBar(context: CanvasRenderingContext2D, { x, y, width, height }: Box, { from, to, color, hasGradient }: Bar): void {
  // Two pixels stay free at the left and three at the right. In a cell 105 wide, a bar from 0.2 to
  // 0.5 runs from 22 to 52.
  const room = width - 5
  const [left, right] = [x + 2 + Math.min(from, to) * room, x + 2 + Math.max(from, to) * room]
  // Nothing is painted for less than a pixel, as for a value at the point where bars start.
  if (right - left < 1) return
  if (hasGradient) {
    // Runs from `from` to `to`, so the full colour is at the start of the bar and it fades towards
    // its value, also when it runs left.
    const gradient = context.createLinearGradient(from <= to ? left : right, 0, from <= to ? right : left, 0)
    gradient.addColorStop(0, color)
    gradient.addColorStop(1, withAlpha(color, 0.15))
    context.fillStyle = gradient
  } else context.fillStyle = color
  context.fillRect(left, y + 2, right - left, height - 5)
}

/**
 * Paints around the origin, within about half of `size` to each side. The fill colour is already
 * set, but a glyph may set its own.
 */
type Glyph = (context: CanvasRenderingContext2D, size: number, level: number, count: number) => void

const [RED, AMBER, GREEN, GREY, DARK] = ['#d2372c', '#e8a90c', '#3f9b43', '#7f7f7f', '#4a4a4a']
/**
 * Looked up by the number of icons in the set, then by level from the lowest.
 */
const TRAFFIC = { 3: [RED, AMBER, GREEN], 4: [RED, '#e27a1a', AMBER, GREEN], 5: [RED, '#e27a1a', AMBER, '#8db33a', GREEN] } as const

/** `level` counts from the lowest. */
export function paintIcon(context: CanvasRenderingContext2D, { x, y, height }: Box, set: string, level: number, count: number): void {
  // At most 14 pixels, less in low rows: a height of 12 leaves 8.
  const size = Math.min(14, height - 4)
  // Glyphs turn the context and change its colours; `restore` takes all of that back before the
  // next cell is painted.
  context.save()
  context.translate(x + 3 + size / 2, y + (height - 1) / 2)
  context.fillStyle = colorOf(set, level, count)
  glyphOf(set)(context, size, level, count)
  context.restore()
}

/** The room that an icon takes from the text. */
export const ICON_ROOM = 18

/**
 * The first test that fits decides, so a grey set of arrows never gets to the traffic colours. A
 * level or count without an entry falls back to a colour instead of `undefined`.
 */
function colorOf(set: string, level: number, count: number): string {
  if (/Gray/.test(set)) return GREY
  if (/Rating|Quarters|Boxes/.test(set)) return DARK
  if (/RedToBlack/.test(set)) return ['#2b2b2b', '#9a9a9a', '#e3a3a0', RED][level] ?? RED
  if (set === '4TrafficLights') return ['#2b2b2b', RED, AMBER, GREEN][level] ?? GREEN
  return TRAFFIC[count as 3]?.[level as 0] ?? GREEN
}

/**
 * Matches parts of the name, so sets of three, four or five arrows share one glyph. Names that
 * match nothing, such as `3TrafficLights1`, get the disc.
 */
function glyphOf(set: string): Glyph {
  if (set.includes('Arrows')) return arrow
  if (set.includes('Triangles')) return triangle
  if (set.includes('Flags')) return flag
  if (set.includes('Signs')) return sign
  if (set.includes('Symbols')) return symbol
  if (set.includes('Rating')) return rating
  if (set.includes('Quarters')) return quarter
  if (set.includes('Stars')) return star
  if (set.includes('Boxes')) return boxes
  return disc
}

const disc: Glyph = (context, size) => {
  context.beginPath()
  context.arc(0, 0, size / 2, 0, 2 * Math.PI)
  context.fill()
}

/** Up for the highest, down for the lowest, and in between as it falls. */
const arrow: Glyph = (context, size, level, count) => {
  // Turns clockwise from pointing up. With three icons, levels 2, 1 and 0 turn by 0, 90 and 180
  // degrees; with five, each level down adds 45.
  context.rotate((Math.PI * (count - 1 - level)) / (count - 1))
  polygon(context, size, [
    [0, -0.5],
    [0.5, 0],
    [0.2, 0],
    [0.2, 0.5],
    [-0.2, 0.5],
    [-0.2, 0],
    [-0.5, 0],
  ])
}

const triangle: Glyph = (context, size, level) => {
  // The middle level is a flat bar. The others share one triangle, which is turned over for the
  // lowest.
  if (level === 1)
    return polygon(context, size, [
      [-0.5, -0.12],
      [0.5, -0.12],
      [0.5, 0.12],
      [-0.5, 0.12],
    ])
  if (level === 0) context.rotate(Math.PI)
  polygon(context, size, [
    [0, -0.4],
    [0.5, 0.4],
    [-0.5, 0.4],
  ])
}

const flag: Glyph = (context, size) => {
  polygon(context, size, [
    [-0.25, -0.5],
    [0.5, -0.2],
    [-0.25, 0.1],
  ])
  // Set after the cloth has been filled, which needs the colour of the level.
  context.fillStyle = DARK
  context.fillRect(-0.35 * size, -0.5 * size, 0.1 * size, size)
}

/**
 * A disc for level 2, a triangle for level 1 and a diamond below.
 */
const sign: Glyph = (context, size, level, count) => {
  if (level === 2) return disc(context, size, level, count)
  if (level === 1)
    return polygon(context, size, [
      [0, -0.5],
      [0.5, 0.45],
      [-0.5, 0.45],
    ])
  polygon(context, size, [
    [0, -0.5],
    [0.5, 0],
    [0, 0.5],
    [-0.5, 0],
  ])
}

/** A tick, an exclamation mark or a cross, alone or on a disc. */
const symbol: Glyph = (context, size, level, count) => {
  disc(context, size, level, count)
  context.strokeStyle = '#ffffff'
  context.lineWidth = Math.max(1.5, size / 8)
  context.beginPath()
  // By level: cross, exclamation mark, tick. Each entry is one stroke from the first point to the
  // second, in shares of `size`.
  const lines = [
    [
      [-0.2, -0.2, 0.2, 0.2],
      [-0.2, 0.2, 0.2, -0.2],
    ],
    [
      [0, -0.28, 0, 0.08],
      [0, 0.2, 0, 0.28],
    ],
    [
      [-0.24, 0, -0.06, 0.2],
      [-0.06, 0.2, 0.24, -0.2],
    ],
  ]
  for (const [x1, y1, x2, y2] of lines[level] ?? []) {
    context.moveTo(x1! * size, y1! * size)
    context.lineTo(x2! * size, y2! * size)
  }
  context.stroke()
}

const rating: Glyph = (context, size, level, count) => {
  // Sets of three, four and five icons all get four bars.
  const bars = Math.max(4, count - 1)
  for (let bar = 0; bar < bars; bar++) {
    // With four icons, levels 0 to 3 fill one to four bars. With five, levels 0 to 4 fill none to
    // four.
    context.fillStyle = bar < level + (count === 4 ? 1 : 0) ? '#2f6db5' : '#c9ced4'
    const height = (size * (bar + 1)) / bars
    context.fillRect(-size / 2 + (bar * size) / bars, size / 2 - height, size / bars - 1, height)
  }
}

const quarter: Glyph = (context, size, level) => {
  context.strokeStyle = DARK
  context.beginPath()
  context.arc(0, 0, size / 2 - 0.5, 0, 2 * Math.PI)
  context.stroke()
  context.beginPath()
  context.moveTo(0, 0)
  // Starts at the top and goes clockwise over the quarters still missing: level 1 fills three of
  // them, level 3 one. At level 4 start and end are the same, so only the outline stays.
  context.arc(0, 0, size / 2 - 0.5, -Math.PI / 2, -Math.PI / 2 + (Math.PI / 2) * (4 - level))
  if (level < 4) context.fill()
}

const star: Glyph = (context, size, level) => {
  // Ten points, 36 degrees apart and beginning at the top, lie in turn on an outer and an inner
  // circle.
  const points = Array.from({ length: 10 }, (_, at): [number, number] => {
    const radius = at % 2 === 0 ? 0.5 : 0.2
    return [radius * Math.sin((at * Math.PI) / 5), -radius * Math.cos((at * Math.PI) / 5)]
  })
  context.fillStyle = level === 0 ? '#c9ced4' : AMBER
  polygon(context, size, points)
}

const boxes: Glyph = (context, size, level) => {
  for (let box = 0; box < 4; box++) {
    context.fillStyle = box < level ? '#2f6db5' : '#c9ced4'
    // Boxes 0 and 1 form the lower row, 2 and 3 the upper one. The pixel taken off each side
    // leaves a gap between them.
    context.fillRect((box % 2) * (size / 2) - size / 2, box < 2 ? 0 : -size / 2, size / 2 - 1, size / 2 - 1)
  }
}

/**
 * Points are shares of `size` around the origin. On an empty path the first `lineTo` only sets the
 * starting point, so no `moveTo` is needed.
 */
function polygon(context: CanvasRenderingContext2D, size: number, points: readonly (readonly [number, number])[]): void {
  context.beginPath()
  for (const [x, y] of points) context.lineTo(x * size, y * size)
  context.closePath()
  context.fill()
}
