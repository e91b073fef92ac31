// Finishing touches to pictures that only show once all blocks are there.

import { firstTag, tagAt } from '../../../office-graphics/markup'
import type { DocBlock, ImageBlock, PassthroughBlock } from '../../model'
import { DRAWING_HOSTS } from '../drawings/drawing-text'
import { hasPageBreak } from '../text/element-text'
import { isBlank, plainText } from '../text/visible-text'

/** Files with values beyond this count in steps of their own, which say nothing but the order. */
const MAX_PLAIN_Z_ORDER = 10_000

/** Numbers the layers from the lowest, which stands at the base and has none. */
export function normalizeImageZOrders(blocks: readonly DocBlock[]): void {
  const layered = blocks.filter(
    (block): block is ImageBlock | PassthroughBlock => 'imageZOrder' in block && block.imageZOrder !== undefined,
  )
  if (!layered.some(block => Math.abs(block.imageZOrder!) > MAX_PLAIN_Z_ORDER)) return
  layered
    .toSorted((a, b) => a.imageZOrder! - b.imageZOrder!)
    .forEach((block, order) => {
      if (order === 0) delete block.imageZOrder
      else block.imageZOrder = order
      block.imageZOrderNormalized = true
    })
}

/** A page break that stands before a picture, with no text before it, becomes one of the picture's block. */
export function applyProtectedLeadingBreaks(blocks: readonly DocBlock[]): void {
  for (const block of blocks) {
    if (block.type !== 'image' || block.format?.pageBreakBefore !== undefined) continue
    const head = headOf(block.originalXml)
    const at = breakAt(head)
    if (at >= 0 && isBlank(plainText(head.slice(0, at)))) block.format = { ...block.format, pageBreakBefore: true }
  }
}

function headOf(xml: string): string {
  const starts = DRAWING_HOSTS.map(name => tagAt(xml, name)).filter(at => at >= 0)
  return starts.length > 0 ? xml.slice(0, Math.min(...starts)) : xml
}

function breakAt(head: string): number {
  for (let at = tagAt(head, 'w:br'); at >= 0; at = tagAt(head, 'w:br', at + 1)) {
    if (hasPageBreak(firstTag(head.slice(at), 'w:br')!)) return at
  }
  return -1
}
