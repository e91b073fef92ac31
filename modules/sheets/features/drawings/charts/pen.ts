// What all parts of a chart are drawn with.

import type { ChartInfo, ChartSeries } from '../../../../../main/xlsx/contract'
import { showValue, type FormatSettings } from '../../../../../main/xlsx/number-format'
import type { Box } from '../../../grid/layout'

/**
 * Sizes given to `write` and `widthOf` are at full zoom and get multiplied by `zoom` on the way,
 * while positions and `room` are canvas pixels already, so callers scale those themselves.
 */
export interface Pen {
  context: CanvasRenderingContext2D
  zoom: number
  format: FormatSettings
  /** Of series without a colour of their own. */
  colors: readonly string[]
  ink: string
  line: string
  fontFamily: string
}

export type Align = 'start' | 'center' | 'end'

/**
 * Puts the text's middle at `y`. Alignment and baseline go back to the canvas defaults afterwards,
 * but font and fill colour stay changed.
 */
export function write(
  pen: Pen,
  text: string,
  x: number,
  y: number,
  { align = 'start', size = 12, isBold = false, color = pen.ink, room = Infinity }: WriteOptions = {},
): void {
  const { context } = pen
  // The font has to be set before `shortened` measures the text with it.
  context.font = fontOf(pen, size, isBold)
  context.fillStyle = color
  context.textAlign = align
  context.textBaseline = 'middle'
  context.fillText(shortened(context, text, room), x, y)
  context.textAlign = 'start'
  context.textBaseline = 'alphabetic'
}

interface WriteOptions {
  align?: Align
  size?: number
  isBold?: boolean
  color?: string
  /** In pixels; what is longer ends in an ellipsis. */
  room?: number
}

/**
 * Changes the context's font. The width fits what `write` draws only for the same size and weight.
 */
export function widthOf(pen: Pen, text: string, size = 12, isBold = false): number {
  pen.context.font = fontOf(pen, size, isBold)
  return pen.context.measureText(text).width
}

export function colorOf(series: Partial<ChartSeries>, index: number, { colors }: Pen): string {
  // A line colour of 'none' is no colour to draw with, so it counts as missing here.
  const own = series.color ?? (series.lineColor === 'none' ? undefined : series.lineColor)
  // The palette starts again when it runs out: with six colours, the series at index 6 gets the
  // first.
  return own ?? colors[index % colors.length]!
}

export function shownNumber(value: number, code: string | undefined, { format }: Pen): string {
  // Twelve digits drop the noise of binary fractions, so 0.1 + 0.2 is shown as 0.3.
  return showValue(Number(value.toPrecision(12)), code, format).text.trim()
}

export function categoryText(text: string, code: string | undefined, pen: Pen): string {
  // Number('') is 0, so without the check for empty text a blank category would be shown as a
  // number.
  return code && text !== '' && Number.isFinite(Number(text)) ? shownNumber(Number(text), code, pen) : text
}

/** The series' values, or their shares of what stands in the same place. */
export function shares({ series }: Pick<ChartInfo, 'series'>): number[][] {
  const totals: number[] = []
  for (const { values } of series) for (const [at, value] of values.entries()) totals[at] = (totals[at] ?? 0) + Math.abs(value)
  // Values 3 and -1 in the same place have a total of 4 and become 0.75 and -0.25. Where all are
  // zero, dividing by 1 keeps the shares at 0.
  return series.map(({ values }) => values.map((value, at) => value / (totals[at] || 1)))
}

export function inset({ x, y, width, height }: Box, top: number, right: number, bottom: number, left: number): Box {
  return { x: x + left, y: y + top, width: Math.max(1, width - left - right), height: Math.max(1, height - top - bottom) }
}

function fontOf({ zoom, fontFamily }: Pen, size: number, isBold: boolean): string {
  return `${isBold ? '600 ' : ''}${size * zoom}px ${fontFamily}`
}

function shortened(context: CanvasRenderingContext2D, text: string, room: number): string {
  if (room === Infinity || context.measureText(text).width <= room) return text
  let length = text.length
  // At least one letter stays before the ellipsis, so in very little room the result can still be
  // too wide.
  while (length > 1 && context.measureText(`${text.slice(0, length)}…`).width > room) length--
  return `${text.slice(0, length)}…`
}
