// The letters of a scan are known only when its page has been analysed, and all pages have to be known to tell what runs through them. So
// these lines go from what was found, not from the characters.

import { holdsCenterOf, rectUnionAll, type Rect } from '../measures'
import type { IrBlock, IrPage } from '../records'
import type { RunningLine } from './running-lines'

export function removeFromScan(page: IrPage, running: readonly RunningLine[]): void {
  const gone = new Set<IrBlock>()
  for (const repeated of running) {
    const places = repeated.lines.filter(line => line.page === page.index).map(({ chars }) => rectUnionAll(chars.map(({ box }) => box)))
    const blocks = page.blocks.filter(block => places.length > 0 && loseLines(block, places))
    if (blocks.length > 0) repeated.seen++
    for (const block of blocks) if (block.kind === 'text' && block.lines.length === 0) gone.add(block)
  }
  const isLeft = (block: IrBlock): boolean => !gone.has(block)
  page.blocks = page.blocks.filter(isLeft)
  for (const column of (page.sections ?? []).flatMap(({ columns }) => columns)) column.blocks = column.blocks.filter(isLeft)
}

/** Whether it had any of them. */
function loseLines(block: IrBlock, places: readonly Rect[]): boolean {
  if (block.kind !== 'text') return false
  const lines = block.lines.filter(({ box }) => !places.some(place => holdsCenterOf(place, box)))
  if (lines.length === block.lines.length) return false
  block.lines = lines
  if (lines.length > 0) block.box = rectUnionAll(lines.map(({ box }) => box))
  return true
}
