// What the lines of a text tell, whatever it becomes.

import type { IrTextBlock } from '../layout'
import { TWIPS_PER_PT, twips } from './units'

/** The least that an exact line height may be. */
export const TIGHT_LINE_TWIPS = 20
/** Height of a line that nothing else tells, by its font size. */
export const LINE_LEADING = 1.16
const MIN_LINE_TWIPS = 40
const BELOW_BASELINE_RATIO = 0.2

/** Lines that came from the next page stand in the box of no page. */
export function countedLines({ lines, stitchedFromLine = Infinity }: IrTextBlock): number {
  return Math.min(lines.length, stitchedFromLine)
}

/** How far the lines of a text reach above and below its letters: in an exact line, a fifth of it lies under the baseline. */
export function leadingPt(block: IrTextBlock): { above: number; below: number } {
  const last = block.lines[countedLines(block) - 1]
  if (!last) return { above: 0, below: 0 }
  const pitch = linePitchTwips(block) / TWIPS_PER_PT
  return {
    above: block.lines[0]!.baseline + (1 - BELOW_BASELINE_RATIO) * pitch - block.box.y1,
    below: block.box.y0 - last.baseline + BELOW_BASELINE_RATIO * pitch,
  }
}

export function maxFontSizePt({ lines }: IrTextBlock): number {
  return lines.reduce((most, line) => line.spans.reduce((size, span) => Math.max(size, span.fontSize), most), 0)
}

export function linePitchTwips(block: IrTextBlock): number {
  if (block.border && block.lines.length === 0) return TIGHT_LINE_TWIPS
  return Math.max(MIN_LINE_TWIPS, twips(block.linePitchPt ?? Math.max(1, maxFontSizePt(block)) * LINE_LEADING))
}
