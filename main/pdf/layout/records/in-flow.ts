import type { IrBlock } from './ir-document'

/** What follows it stands below it. Pictures may float, and stamps and word art lie across the text. */
export function isInFlow(block: IrBlock): boolean {
  if (block.kind === 'text') return !block.turn && !block.isOverlaid
  return block.kind !== 'image' || !block.float
}
