// Rows and columns that come and go, in the XML of a table's frame.

import {
  editFirst,
  element,
  findElements,
  firstElement,
  hasTag,
  intAttr,
  rawAttr,
  readRoot,
  startTags,
  setAttrs,
  withoutElements,
  type MarkupElement,
} from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'
import { SPANS, readTable, withFrameSize } from './table-markup'

export const STRUCTURE_EDITS = ['insert-row', 'delete-row', 'insert-col', 'delete-col'] as const

export interface StructureEdit {
  kind: (typeof STRUCTURE_EDITS)[number]
  /** The row or column that goes, or that the new one stands beside and looks like. */
  index: number
  before: boolean
}

/** Nothing for a table with merged cells, for a place outside of it, and for its last row or column. */
export function withStructure(xml: string, edit: StructureEdit, slideWidth: number): string | undefined {
  const table = readTable(xml)
  const isMerged = startTags(xml, 'a:tc').some(tag => SPANS.some(name => rawAttr(tag, name) !== undefined))
  const isRow = edit.kind.endsWith('-row')
  const lines = isRow ? table.rows : table.columns
  const line = lines[edit.index]
  const isDeleted = edit.kind.startsWith('delete')
  if (isMerged || !line || (isDeleted && lines.length === 1)) return undefined
  const cells = isRow ? [] : table.rows.flatMap(row => row.cells[edit.index] ?? [])
  if (!isRow && cells.length < table.rows.length) return undefined
  const copyOf = (part: MarkupElement): string => {
    if (part.name === 'a:gridCol') return element('a:gridCol', { w: intAttr(xml.slice(part.from, part.contentFrom), 'w') ?? 0 })
    const copy = xml.slice(part.from, part.to)
    return withTexts(isRow ? withNewRowId(copy, xml) : copy, withoutWords)
  }
  const splices = [line, ...cells].map((part): Splice => {
    if (isDeleted) return { from: part.from, to: part.to, insert: '' }
    const at = edit.before ? part.from : part.to
    return { from: at, to: at, insert: copyOf(part) }
  })
  return withFrameSize(withinSlide(xml, applySplices(xml, splices), slideWidth))
}

/** A new column that would run off the slide shares the width of the others. */
function withinSlide(old: string, xml: string, slideWidth: number): string {
  const [before, now] = [old, xml].map(text => startTags(text, 'a:gridCol').reduce((sum, tag) => sum + (intAttr(tag, 'w') ?? 0), 0)) as [
    number,
    number,
  ]
  const left = intAttr(startTags(xml, 'a:off')[0] ?? '', 'x') ?? 0
  if (left + now <= slideWidth || left + before > slideWidth) return xml
  const columns = findElements(xml, 'a:gridCol').map(({ from, to }): Splice => {
    const column = xml.slice(from, to)
    return { from, to, insert: setAttrs(column, { w: Math.round(((intAttr(column, 'w') ?? 0) * before) / now) }) }
  })
  return applySplices(xml, columns)
}

/** The look of the cells stays, but not that of their texts. */
export function withoutText(xml: string): string {
  return withTexts(xml, () => '<a:lstStyle/><a:p/>')
}

function withTexts(xml: string, content: (text: string) => string): string {
  return applySplices(
    xml,
    findElements(xml, 'a:txBody').map(({ from, to }) => ({
      from,
      to,
      insert: element('a:txBody', {}, `<a:bodyPr/>${content(xml.slice(from, to))}`),
    })),
  )
}

/** An empty paragraph in which one writes on as in the first one of this text. */
function withoutWords(text: string): string {
  const first = firstElement(text, 'a:p') ?? ''
  const look = firstElement(first, 'a:rPr') ?? firstElement(first, 'a:endParaRPr') ?? ''
  const end = withoutElements(look, ['a:hlinkClick', 'a:hlinkMouseOver']).replace(/^<a:rPr\b|a:rPr>$/g, tag =>
    tag.replace('rPr', 'endParaRPr'),
  )
  const properties = readRoot(first)?.children.find(({ name }) => name === 'a:pPr')
  const style = firstElement(text, 'a:lstStyle') ?? '<a:lstStyle/>'
  return style + element('a:p', {}, (properties ? first.slice(properties.from, properties.to) : '') + end)
}

/** Newer programs tell rows apart by numbers. */
function withNewRowId(row: string, xml: string): string {
  if (!hasTag(row, 'a16:rowId')) return row
  const taken = new Set(startTags(xml, 'a16:rowId').map(tag => intAttr(tag, 'val')))
  let val = taken.size
  while (taken.has(val)) val++
  return editFirst(row, 'a16:rowId', id => setAttrs(id, { val }))
}
