// Category labels wrap where they do not fit beside each other, and are turned where wrapping does not help.

import type { ChartModel } from '../../model'
import { wrapToWidth, type ChartPen, type LabelLook } from '../pen'

export interface CategoryLabels {
  /** Of each category. */
  lines: readonly (readonly string[])[]
  angleDeg: number
  /** One of so many is shown. */
  skip: number
  /** What they take below the plot. */
  height: number
}

const LINE = 1.2
const TURNED_LINE = 1.4
const MOST_LINES = 3
/** Labels may touch their neighbours a little. */
const TOLERANCE = 1.05
const WRAPPED = 0.95
const CROWDED = 1.3
const SLANT_DEG = -45
const MOST_HEIGHT = 0.35

/** `slot` is the width of a category. */
export function fitCategoryLabels({ categories, catAxis }: ChartModel, pen: ChartPen, slot: number): CategoryLabels {
  const statedSkip = Math.max(catAxis?.tickLblSkip ?? 1, 1)
  const room = slot * statedSkip
  const size = pen.catLabelSize
  const widest = Math.max(pen.widest(categories, size), 1)
  const stated = catAxis?.labelRotDeg
  const wrapped = stated === undefined ? wrap(categories, pen, widest, room) : undefined
  const isCrowded = categories.length > 1 && widest > room * (catAxis?.isDate ? 1 : CROWDED)
  const angleDeg = stated ?? (wrapped || !isCrowded ? 0 : SLANT_DEG)
  const lines = wrapped ?? categories.map(category => [category])
  return {
    lines,
    angleDeg,
    // Turned texts need no more than their height, but many categories leave not even that.
    skip: angleDeg === 0 || catAxis?.tickLblSkip !== undefined ? statedSkip : Math.max(1, Math.ceil((size * TURNED_LINE) / slot)),
    height: angleDeg === 0 ? size * (0.9 + LINE * mostLines(lines)) : turnedHeight(angleDeg, widest, size, pen.node.box.h),
  }
}

/** Below the middle of its category, so many sizes from the plot. */
export function drawCategoryLabel(
  pen: ChartPen,
  { lines, angleDeg }: CategoryLabels,
  index: number,
  { x, y, gap }: { x: number; y: number; gap: number },
  look: LabelLook,
): void {
  const { size } = look
  const own = lines[index] ?? []
  if (angleDeg === 0) {
    for (const [line, text] of own.entries()) pen.label(text, x, y + (gap + line * LINE) * size, { ...look, align: 'center' })
    return
  }
  const text = own.join(' ')
  const width = pen.width(text, size)
  const angle = (Math.abs(angleDeg) * Math.PI) / 180
  // A text that rises ends at its category, one that falls begins there.
  const [dx, dy] = angleDeg < 0 ? [width * Math.cos(angle), width * Math.sin(angle)] : [0, 0]
  pen.label(text, x - dx - size * 0.5, y + size * 0.15 + dy, { ...look, rotationDeg: angleDeg })
}

function wrap(categories: readonly string[], pen: ChartPen, widest: number, room: number): string[][] | undefined {
  if (categories.length < 2 || widest <= room * TOLERANCE) return undefined
  const measure = (text: string): number => pen.width(text, pen.catLabelSize)
  const lines = categories.map(category => wrapToWidth(category, room * WRAPPED, measure))
  const count = mostLines(lines)
  const fits = count > 1 && count <= MOST_LINES && lines.every(own => own.every(line => measure(line) <= room * TOLERANCE))
  return fits ? lines : undefined
}

function mostLines(lines: readonly (readonly string[])[]): number {
  return lines.reduce((count, own) => Math.max(count, own.length), 1)
}

function turnedHeight(angleDeg: number, widest: number, size: number, boxHeight: number): number {
  const angle = (Math.abs(angleDeg) * Math.PI) / 180
  return Math.min(widest * Math.sin(angle) + size * Math.cos(angle), boxHeight * MOST_HEIGHT) + size * 0.2
}
