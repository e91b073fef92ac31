// Labels below a chart wrap where they do not fit beside each other, and are turned where wrapping does not help.

import type { ChartAxisModel } from '../../model'
import { cutToWidth, wrapToWidth, type ChartPen, type LabelLook } from '../pen'

export interface FittedLabels {
  /** The lines of each text. */
  lines: readonly (readonly string[])[]
  angleDeg: number
  /** One of so many is shown. */
  skip: number
  /** What they take above or below the plot. */
  height: number
}

const LINE = 1.2
const TURNED_LINE = 1.4
const MOST_LINES = 3
/** Labels may touch their neighbours a little. */
const TOLERANCE = 1.05
const WRAPPED = 0.95
const SLANT_DEG = -45
const MOST_HEIGHT = 0.35
/** A share of the height that turned ones want. */
const LEAST_SHARE = 0.6
/** What a level text takes with the room beside it, as a multiple of its width. */
const BESIDE_LEVEL = 1.2
/** Between a turned text and its place, in sizes of the text. */
const BESIDE = 0.5

/** `slot` is the room of each text. Turned ones end where their height does; beside a plot that has its place there is as much as `free`. */
export function fitLabels(
  texts: readonly string[],
  { labelRotDeg: stated, tickLblSkip }: ChartAxisModel = {},
  size: number,
  pen: ChartPen,
  slot: number,
  free?: number,
): FittedLabels {
  const statedSkip = Math.max(tickLblSkip ?? 1, 1)
  const room = slot * statedSkip
  const widest = Math.max(pen.widest(texts, size), 1)
  const wrapped = stated === undefined ? wrap(texts, (text: string) => pen.width(text, size), widest, room) : undefined
  const widths = widest > room ? texts.map(text => pen.width(text, size)) : []
  const isCrowded = widths.some((width, at) => at >= statedSkip && (width + widths[at - statedSkip]!) / 2 > room)
  // Too little would be left of turned ones: some of them whole say more.
  const isFlat = free !== undefined && free < LEAST_SHARE * turnedHeight(SLANT_DEG, widest, size)
  const angleDeg = stated ?? (wrapped || !isCrowded || isFlat ? 0 : SLANT_DEG)
  const isTurned = angleDeg !== 0
  const height = isTurned
    ? Math.min(turnedHeight(angleDeg, widest, size), pen.node.box.h * MOST_HEIGHT) + size * 0.2
    : size * (0.9 + LINE * mostLines(wrapped ?? []))
  const longest = isTurned && free === undefined ? (height - size * cosOf(angleDeg)) / sinOf(angleDeg) : Infinity
  const lines = wrapped ?? texts.map(text => [widest > longest ? cutToWidth(text, longest, part => pen.width(part, size)) : text])
  return {
    lines,
    angleDeg,
    // Turned texts need no more than their height, but many categories leave not even that.
    skip:
      (angleDeg === 0 && !(isCrowded && isFlat)) || tickLblSkip !== undefined
        ? statedSkip
        : Math.max(1, Math.ceil((isTurned ? size * TURNED_LINE : widest * BESIDE_LEVEL) / slot)),
    height,
  }
}

/** How far a turned one reaches to the left of its place. */
export function reachBefore(pen: ChartPen, { lines, angleDeg }: FittedLabels, index: number, size: number, isAbove: boolean): number {
  return endsAtPlace(angleDeg, isAbove) ? pen.width(lines[index]![0]!, size) * cosOf(angleDeg) + size * BESIDE : 0
}

/** Below or above the middle of its place, `gap` sizes from there. */
export function drawLabel(
  pen: ChartPen,
  { lines, angleDeg }: FittedLabels,
  index: number,
  { x, y, gap = 0.75, isAbove = false }: { x: number; y: number; gap?: number; isAbove?: boolean },
  look: LabelLook,
): void {
  const { size } = look
  const own = lines[index] ?? []
  if (angleDeg === 0) {
    const top = isAbove ? -gap - 1 - LINE * (own.length - 1) : gap
    for (const [line, text] of own.entries()) pen.label(text, x, y + (top + line * LINE) * size, { ...look, align: 'center' })
    return
  }
  const [cos, sin] = [cosOf(angleDeg), sinOf(angleDeg)]
  const { w, h } = pen.node.box
  const isEnd = endsAtPlace(angleDeg, isAbove)
  const [across, down] = [isEnd ? x - size * BESIDE : w - x, (isAbove ? y : h - y) - size * cos]
  const text = cutToWidth(own.join(' '), Math.min(across / cos, down / sin), part => pen.width(part, size))
  const width = pen.width(text, size)
  const [dx, dy] = isEnd ? [width * cos, width * sin] : [0, 0]
  const top = isAbove ? -size * 1.3 - dy : size * 0.15 + dy
  pen.label(text, x - dx - size * BESIDE, y + top, { ...look, rotationDeg: angleDeg })
}

/** A text that rises ends at its place below the plot, one that falls begins there; above it is the other way round. */
function endsAtPlace(angleDeg: number, isAbove: boolean): boolean {
  return angleDeg !== 0 && angleDeg < 0 !== isAbove
}

function cosOf(angleDeg: number): number {
  return Math.cos((angleDeg * Math.PI) / 180)
}

function sinOf(angleDeg: number): number {
  return Math.sin((Math.abs(angleDeg) * Math.PI) / 180)
}

function wrap(texts: readonly string[], measure: (text: string) => number, widest: number, room: number): string[][] | undefined {
  if (texts.length < 2 || widest <= room * TOLERANCE) return undefined
  const lines = texts.map(text => wrapToWidth(text, room * WRAPPED, measure))
  const count = mostLines(lines)
  const fits = count > 1 && count <= MOST_LINES && lines.every(own => own.every(line => measure(line) <= room * TOLERANCE))
  return fits ? lines : undefined
}

function mostLines(lines: readonly (readonly string[])[]): number {
  return lines.reduce((count, own) => Math.max(count, own.length), 1)
}

function turnedHeight(angleDeg: number, widest: number, size: number): number {
  return widest * sinOf(angleDeg) + size * cosOf(angleDeg)
}
