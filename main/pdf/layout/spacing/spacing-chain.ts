// How far each block stands below the one above it.

import { isInFlow, type IrBlock, type IrSection, type IrTextBlock } from '../records'

/** Smaller gaps are those between lines. */
const EMIT_MIN_PT = 2
const OVERLAP_TOL_PT = 1
const MICRO_TEXT_MAX_PT = 2.5

/** Sets `spacingBeforePt`, and gives a warning for each pair of blocks that overlap. */
export function applySpacingChain(sections: readonly IrSection[]): string[] {
  const warnings: string[] = []
  for (const [place, section] of sections.entries()) {
    for (const [index, column] of section.columns.entries()) {
      // Only a section's first column stands below the section before.
      let above = index === 0 ? sections[place - 1]?.box.y0 : undefined
      for (const block of column.blocks.filter(takesRoom)) {
        const gap = above === undefined ? 0 : above - block.box.y1
        if (gap < -OVERLAP_TOL_PT) warnings.push(`overlapping blocks: negative gap ${gap.toFixed(1)}pt clamped to 0`)
        if (gap >= EMIT_MIN_PT) block.spacingBeforePt = gap
        above = block.box.y0
      }
    }
  }
  return warnings
}

/** The same for the texts of one cell. */
export function spaceTexts(blocks: readonly IrTextBlock[]): void {
  for (const [index, block] of blocks.entries()) {
    const gap = index === 0 ? 0 : blocks[index - 1]!.box.y0 - block.box.y1
    if (gap >= EMIT_MIN_PT) block.spacingBeforePt = gap
  }
}

function takesRoom(block: IrBlock): boolean {
  if (!isInFlow(block)) return false
  const isMicroText =
    block.kind === 'text' &&
    block.lines.length > 0 &&
    block.lines.every(line => line.spans.every(span => span.fontSize < MICRO_TEXT_MAX_PT))
  return !isMicroText
}
