// Pens, brushes and fonts, as the records of both kinds of metafiles make them and select them.

import type { Bytes } from '../bytes'
import type { Dib } from './bitmaps'

export interface Pen {
  kind: 'pen'
  /** Nothing for one that draws nothing. */
  colour: string | undefined
  /** In logical units; 0 for the thinnest line there is. */
  width: number
  /** Dashes and gaps in widths of the pen. */
  dashes: readonly number[]
  cap: CanvasLineCap
  join: CanvasLineJoin
}

export interface Brush {
  kind: 'brush'
  /** Nothing for one that paints nothing. */
  colour: string | undefined
  /** The colour is that of the lines. */
  hatch?: number
  /** A bitmap that is repeated. */
  pattern?: Dib
}

export interface Font {
  kind: 'font'
  family: string
  /** In logical units: of the letters when negative, else of the line. */
  height: number
  weight: number
  isItalic: boolean
  isUnderlined: boolean
  isStruck: boolean
  /** The angle of the line of text, against the clock. */
  angleDegrees: number
  /** Says what the bytes of a text mean. */
  charset: number
}

export type GdiObject = Pen | Brush | Font

/** Lengths of dashes and gaps, by the number of the style. */
export const DASHES: readonly (readonly number[])[] = [[], [3, 1], [1, 1], [3, 1, 1, 1], [3, 1, 1, 1, 1, 1]]
const NO_PEN = 5
const CAPS: readonly CanvasLineCap[] = ['round', 'square', 'butt']
const JOINS: readonly CanvasLineJoin[] = ['round', 'bevel', 'miter']

const NO_BRUSH = 1
const HATCHED = 2

/** The numbers hold the style in their lowest digit, the cap in the third and the join in the fourth. */
export function makePen(style: number, width: number, colour: string, ownDashes: readonly number[] = []): Pen {
  const kind = style & 0xf
  return {
    kind: 'pen',
    colour: kind === NO_PEN ? undefined : colour,
    width: Math.abs(width),
    dashes: kind === 7 ? ownDashes : (DASHES[kind] ?? []),
    cap: CAPS[(style >> 8) & 0xf] ?? 'round',
    join: JOINS[(style >> 12) & 0xf] ?? 'round',
  }
}

/** The colour stands for a bitmap that cannot be read. */
export function patternBrush(pattern: Dib): Brush {
  return { kind: 'brush', colour: '#808080', pattern }
}

export function makeBrush(style: number, colour: string, hatch: number): Brush {
  return { kind: 'brush', colour: style === NO_BRUSH ? undefined : colour, ...(style === HATCHED && { hatch }) }
}

/** Three bytes: red, green, blue. */
export function readColour(bytes: Bytes, at: number): string {
  return colourText(bytes.uint8(at), bytes.uint8(at + 1), bytes.uint8(at + 2))
}

export function colourText(red: number, green: number, blue: number): string {
  return `#${((red << 16) | (green << 8) | blue).toString(16).padStart(6, '0')}`
}

const PLAIN_FONT: Font = {
  kind: 'font',
  family: 'sans-serif',
  height: -12,
  weight: 400,
  isItalic: false,
  isUnderlined: false,
  isStruck: false,
  angleDegrees: 0,
  charset: 1,
}

/** Those that every device has, by their numbers. */
const STOCK: ReadonlyMap<number, GdiObject> = new Map<number, GdiObject>([
  [0, makeBrush(0, '#ffffff', 0)],
  [1, makeBrush(0, '#c0c0c0', 0)],
  [2, makeBrush(0, '#808080', 0)],
  [3, makeBrush(0, '#404040', 0)],
  [4, makeBrush(0, '#000000', 0)],
  [5, makeBrush(NO_BRUSH, '#000000', 0)],
  [6, makePen(0, 0, '#ffffff')],
  [7, makePen(0, 0, '#000000')],
  [8, makePen(NO_PEN, 0, '#000000')],
  ...[10, 11, 16].map((number): [number, Font] => [number, { ...PLAIN_FONT, family: 'monospace' }]),
  ...[12, 13, 14, 17].map((number): [number, Font] => [number, PLAIN_FONT]),
  [18, makeBrush(0, '#ffffff', 0)],
  [19, makePen(0, 0, '#000000')],
])

export function stockObject(number: number): GdiObject | undefined {
  return STOCK.get(number)
}

export const FIRST_PEN = STOCK.get(7) as Pen
export const FIRST_BRUSH = STOCK.get(0) as Brush
export const FIRST_FONT = PLAIN_FONT
