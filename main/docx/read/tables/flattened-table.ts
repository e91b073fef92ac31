// A table nested too deeply to be shown as one: a single cell with the texts of its paragraphs.

import { childrenOf, type XNode } from '../../../office-graphics/xml'
import type { TableModel } from '../../model'

/** Paragraphs inside others join them. Tables may nest 100,000 levels deep, so nothing here calls itself. */
export function flattenedTableModel(table: XNode): TableModel | undefined {
  const paras: string[] = []
  // An entry that is no node ends the paragraph that is open.
  const waiting: (XNode | undefined)[] = [table]
  let isInParagraph = false
  while (waiting.length > 0) {
    const node = waiting.pop()
    if (!node) {
      isInParagraph = false
      continue
    }
    if (node['#text'] !== undefined) {
      if (isInParagraph) paras[paras.length - 1] += node['#text']
      continue
    }
    if ('w:p' in node && !isInParagraph) {
      isInParagraph = true
      paras.push('')
      waiting.push(undefined)
    }
    for (const child of childrenOf(node).toReversed()) waiting.push(child)
  }
  if (paras.length === 0) return undefined
  return { rows: [[{ paras, richParas: paras.map(text => ({ runs: text ? [{ text }] : [] })) }]], isTextAlone: true, autoLayout: true }
}
