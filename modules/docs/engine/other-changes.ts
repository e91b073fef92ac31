// Tracked changes that nobody can decide one by one: how tables and pages look, what fields show. They are decided with all others,
// and count before a document is sent.

import type { DocBlock, ParsedDocx } from '../../../main/docx'

const CHANGE = /<w:(?:ins|del|moveFrom|moveTo|\w+Change)[\s>]/
const OF_TABLE = /<w:(?:tbl\w+Change|t[rc]PrChange|cellMerge)[\s>]/
const OF_PAGE = /<w:sectPrChange[\s>]/
/** It is edited like any text. */
const TEXT_OF_BOX = /<w:txbxContent[\s>][^]*?<\/w:txbxContent>/g

/** In how many tables, paragraphs and sections there are some. */
export function countOtherChanges({ blocks, stories }: ParsedDocx): number {
  return [blocks, ...stories.values()].flat().filter(hasOthers).length
}

function hasOthers(block: DocBlock): boolean {
  const { originalXml: xml, type, blockRevision } = block
  if (blockRevision) return false
  if (type === 'table') return OF_TABLE.test(xml)
  return OF_PAGE.test(xml) || (!hasOwn(block) && CHANGE.test(xml.replaceAll(TEXT_OF_BOX, '')))
}

/** Such as those that stand in the text of a paragraph. */
function hasOwn(block: DocBlock): boolean {
  if (!('runs' in block)) return false
  return (
    block.pPrChangeInfo !== undefined ||
    block.paraMarkDel !== undefined ||
    /<w:(?:ins|del)[\s/]/.test(block.rawPPr ?? '') ||
    block.runs.some(({ ins, del, rPrChange }) => ins ?? del ?? rPrChange)
  )
}
