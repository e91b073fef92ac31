// How far apart lines stand. A paragraph of several lines tells it; one of a single line goes by those set in the same size, so that it
// grows like them when somebody types on.

import { upperMedian } from '../measures'
import type { IrPage, IrTextBlock } from '../records'
import { medianFontSize } from '../text'

/** Measured ones that differ by less are one. */
const SAME_PITCH_RATIO = 0.04

/** Sets `linePitchPt` wherever something tells it. */
export function setLinePitches(pages: readonly IrPage[]): void {
  const texts = (blocks: IrPage['blocks']) => blocks.filter(block => block.kind === 'text')
  const cells = pages.flatMap(page => page.blocks.flatMap(block => (block.kind === 'table' ? block.rows.flat() : [])))
  // Text of a table or of notes is set tighter than the same size elsewhere.
  settle(pages.map(page => texts(page.blocks)))
  settle(cells.map(cell => cell.blocks))
  settle(pages.flatMap(page => (page.footnotes ?? []).map(note => note.blocks)))
}

/** Takes texts that stand below each other, together. */
function settle(groups: readonly (readonly IrTextBlock[])[]): void {
  const usual = usualPitches(groups.flat())
  for (const blocks of groups) {
    for (const [index, block] of blocks.entries()) {
      const measured = ownPitch(block)
      const common = usual.get(sizeOf(block))
      const isCommon = common !== undefined && (measured === undefined || Math.abs(measured - common) <= SAME_PITCH_RATIO * common)
      const pitch = isCommon ? Math.min(common, measured === undefined ? roomAbove(block, blocks[index - 1]) : Infinity) : measured
      if (pitch !== undefined) block.linePitchPt = pitch
    }
  }
}

/** By the size of the type. */
function usualPitches(blocks: readonly IrTextBlock[]): Map<number, number> {
  const bySize = new Map<number, number[]>()
  for (const block of blocks) {
    const pitch = ownPitch(block)
    if (pitch === undefined) continue
    const size = sizeOf(block)
    const known = bySize.get(size) ?? []
    bySize.set(size, known)
    // Every line counts.
    known.push(...block.lines.slice(1).map(() => pitch))
  }
  return new Map(Array.from(bySize, ([size, pitches]) => [size, upperMedian(pitches)]))
}

function ownPitch({ lines }: IrTextBlock): number | undefined {
  const pitch = lines.length < 2 ? 0 : (lines[0]!.baseline - lines.at(-1)!.baseline) / (lines.length - 1)
  return pitch > 0 ? pitch : undefined
}

function roomAbove(block: IrTextBlock, above: IrTextBlock | undefined): number {
  const [line] = block.lines
  const room = above?.lines.length && line ? above.lines.at(-1)!.baseline - line.baseline : 0
  return room >= sizeOf(block) ? room : Infinity
}

/** In half points. */
function sizeOf({ lines }: IrTextBlock): number {
  return Math.round(2 * medianFontSize(lines)) / 2
}
