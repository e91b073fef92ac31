// The table of contents is a field, so that it can be brought up to date once headings or pages have changed.

import type { FinalBlock } from '../../docx'

const END = mark('end')

/** Around the first entries that follow each other. Without headings an update would empty it. Changes the blocks. */
export function addContentsField(blocks: readonly FinalBlock[], headingLevels: number): void {
  const first = blocks.findIndex(isEntry)
  if (first < 0 || headingLevels === 0) return
  const after = blocks.findIndex((block, at) => at > first && !isEntry(block) && !isSpacer(block))
  const last = blocks.slice(0, after < 0 ? undefined : after).findLastIndex(isEntry)
  const instruction = `<w:r><w:instrText xml:space="preserve"> TOC \\o "1-${headingLevels}" \\h \\z \\u </w:instrText></w:r>`
  const [begun, ended] = [blocks[first]!, blocks[last]!]
  if (begun.kind === 'generated') begun.block.runs.unshift({ text: '', rangeMarkXml: mark('begin') + instruction + mark('separate') })
  if (ended.kind === 'generated') ended.block.runs.push({ text: '', rangeMarkXml: END })
}

function mark(type: 'begin' | 'separate' | 'end'): string {
  return `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
}

function isEntry(block: FinalBlock): boolean {
  return block.kind === 'generated' && /^TOC\d$/.test(block.block.styleId ?? '')
}

/** Between pages. */
function isSpacer(block: FinalBlock): boolean {
  return block.kind === 'generated' && block.block.runs.length === 0
}
