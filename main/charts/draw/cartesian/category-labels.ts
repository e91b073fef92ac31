// Category labels wrap where they do not fit beside each other, and are turned where wrapping does not help.

import type { ChartModel } from '../../model'
import { wrapToWidth, type ChartPen } from '../pen'

export interface CategoryLabels {
  /** Of each category. */
  lines: readonly (readonly string[])[]
  angleDeg: number
  /** What they take below the plot. */
  height: number
}

const LINE = 1.2
const MOST_LINES = 3
/** Labels may touch their neighbours a little. */
const TOLERANCE = 1.05
const WRAPPED = 0.95
const CROWDED = 1.3
const SLANT_DEG = -45
const MOST_HEIGHT = 0.35

export function labelSkip({ catAxis }: ChartModel): number {
  return Math.max(catAxis?.tickLblSkip ?? 1, 1)
}

/** `room` is what each label has of the width. */
export function fitCategoryLabels({ categories, catAxis }: ChartModel, pen: ChartPen, room: number): CategoryLabels {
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
    height: angleDeg === 0 ? size * (0.9 + LINE * mostLines(lines)) : turnedHeight(angleDeg, widest, size, pen.node.box.h),
  }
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
