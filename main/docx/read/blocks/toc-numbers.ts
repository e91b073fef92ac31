// Numbers of table-of-contents lines that are numbered as list items: they count together with the lists of the document.

import { computeListMarkers, type ListMarkerItem } from '../../../office-graphics/lists'
import { firstElement, firstTag, intAttr, rawAttr } from '../../../office-graphics/markup'
import type { DocBlock, NumberingDefinition } from '../../model'

/** A line with a bullet keeps the number that its text gave. */
const BULLETS = ['•', '◦', '▪', '➢', '❖', '✓']

export function applyTocEntryNumbers(blocks: readonly DocBlock[], numbering: ReadonlyMap<string, NumberingDefinition>): void {
  const items: ListMarkerItem[] = []
  const lines: { display: { num?: string }; item: number }[] = []
  for (const block of blocks) {
    if (block.type === 'listItem' && block.list?.numId) items.push(block.list)
    if (block.type !== 'passthrough' || block.fieldDisplay?.kind !== 'tocLine') continue
    const numPr = firstElement(block.originalXml, 'w:numPr')
    const numId = rawAttr(firstTag(numPr ?? '', 'w:numId'), 'w:val')
    if (numId === undefined) continue
    lines.push({ display: block.fieldDisplay, item: items.length })
    items.push({ numId, ilvl: intAttr(firstTag(numPr!, 'w:ilvl'), 'w:val') ?? 0 })
  }
  if (lines.length === 0 || numbering.size === 0) return

  const markers = computeListMarkers(items, numbering)
  for (const { display, item } of lines) {
    const marker = markers[item]
    if (marker && !BULLETS.includes(marker)) display.num = marker
  }
}
