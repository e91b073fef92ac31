// A table of the model written as `w:tbl`, with the tables inside its cells.

import type { CellParagraph, TableCellModel, TableModel } from '../../model'
import { editChild, element, readRoot } from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'
import { cellMarkRevision, withParagraphMarkRevision } from '../../parts/paragraph-mark'
import { sum } from '../../read/tables/column-grid'
import { mergePPrFormat } from '../paragraph/merge-format'
import { listReferenceXml, shadingXml } from '../paragraph/paragraph-format'
import { runsXml, type HyperlinkAllocator } from '../paragraph/runs'
import { SIDES, TEXT_WIDTH, borderLineXml, lengthXml, tablePropertiesXml } from './table-properties'

export const TCPR_ORDER = [
  'w:cnfStyle',
  'w:tcW',
  'w:gridSpan',
  'w:hMerge',
  'w:vMerge',
  'w:tcBorders',
  'w:shd',
  'w:noWrap',
  'w:tcMar',
  'w:textDirection',
  'w:tcFitText',
  'w:vAlign',
  'w:hideMark',
  'w:headers',
  'w:cellIns',
  'w:cellDel',
  'w:cellMerge',
  'w:tcPrChange',
]

/** Row properties may stand in any order, but changes come last. */
export const TRPR_ORDER = ['w:cantSplit', 'w:tblHeader', 'w:trHeight', 'w:ins', 'w:del', 'w:trPrChange']

/** Row and cell properties that the file had are kept where the model says nothing else. */
export function generateTableModelXml(table: TableModel, allocateHyperlinkRel?: HyperlinkAllocator): string {
  const widths = columnWidths(table)
  const grid = widths.map(width => element('w:gridCol', { 'w:w': width })).join('')
  const rows = table.rows.map((_, index) => rowXml(table, index, widths, allocateHyperlinkRel))
  return `<w:tbl>${tablePropertiesXml(table, sum(widths))}${element('w:tblGrid', {}, grid)}${rows.join('')}</w:tbl>`
}

/** In twips. Widths that do not fit the columns give way to shares, and shares to equal ones. */
function columnWidths({ rows, colWidthsTwips, colWidthsPct }: TableModel): number[] {
  const count = rows.reduce((most, row) => Math.max(most, sum(row.map(spanOf))), Math.max(1, colWidthsPct?.length ?? 0))
  if (colWidthsTwips?.length === count) return colWidthsTwips.map(width => Math.max(1, Math.round(width)))
  const shares = colWidthsPct?.length === count ? colWidthsPct : Array.from({ length: count }, () => 100 / count)
  const total = sum(shares) || 100
  return shares.map(share => Math.max(1, Math.round((share / total) * TEXT_WIDTH)))
}

function rowXml(table: TableModel, index: number, widths: readonly number[], allocateHyperlinkRel?: HyperlinkAllocator): string {
  const skipped = { before: [] as number[], after: [] as number[] }
  const cells: string[] = []
  let column = 0
  for (const cell of table.rows[index]!) {
    const spanned = widths.slice(column, (column += spanOf(cell)))
    if (cell.gridGap) skipped[cells.length === 0 ? 'before' : 'after'].push(...spanned)
    else cells.push(tableCellXml(cell, sum(spanned), allocateHyperlinkRel))
  }
  const kept = table.rawTrPrs?.[index]
  const trPr = kept?.endsWith('</w:trPr>') ? kept : gridGapsXml(skipped.before, skipped.after)
  return `<w:tr>${rowPropertiesXml(table, index, trPr)}${cells.join('')}</w:tr>`
}

function gridGapsXml(before: readonly number[], after: readonly number[]): string {
  const counts = (before.length ? valued('w:gridBefore', before.length) : '') + (after.length ? valued('w:gridAfter', after.length) : '')
  const lengths = (before.length ? lengthXml('w:wBefore', sum(before)) : '') + (after.length ? lengthXml('w:wAfter', sum(after)) : '')
  return element('w:trPr', {}, counts + lengths)
}

function rowPropertiesXml(table: TableModel, index: number, trPr: string): string {
  const repeats = table.repeatHeaderRows?.[index] ?? undefined
  const height = table.rowHeightsTwips?.[index] ?? 0
  const rule = table.rowHeightRules?.[index] === 'exact' ? 'exact' : 'atLeast'
  const heightXml = height > 0 ? element('w:trHeight', { 'w:val': Math.round(height), 'w:hRule': rule }) : undefined
  let xml = editChild(trPr, TRPR_ORDER, 'w:trHeight', () => heightXml)
  if (repeats !== undefined) xml = editChild(xml, TRPR_ORDER, 'w:tblHeader', () => (repeats ? '<w:tblHeader/>' : undefined))
  return readRoot(xml)?.children.length === 0 ? '' : xml
}

function tableCellXml(cell: TableCellModel, widthTwips: number, allocateHyperlinkRel?: HyperlinkAllocator): string {
  const paragraphs = cellParagraphs(cell)
  const anchors = (cell.nestedTables ?? []).map((_, index) => cell.nestedTableAnchors?.[index] ?? paragraphs.length)
  const tablesAt = (isHere: (anchor: number) => boolean): string =>
    (cell.nestedTables ?? [])
      .map((table, index) => (isHere(anchors[index]!) ? generateTableModelXml(table, allocateHyperlinkRel) : ''))
      .join('')
  const content = paragraphs.map(
    (paragraph, index) =>
      tablesAt(anchor => anchor === index) + cellParagraphXml(paragraph, index === paragraphs.length - 1, allocateHyperlinkRel),
  )
  const lastTables = tablesAt(anchor => anchor >= paragraphs.length)
  // A cell always ends with a paragraph.
  return `<w:tc>${cellPropertiesXml(cell, widthTwips)}${content.join('')}${lastTables && `${lastTables}<w:p/>`}</w:tc>`
}

type CellProperty = [name: string, xml: string | undefined]

/** Children of a `w:tcPr`; one without text goes. */
export function spanAndFillProperties(cell: Pick<TableCellModel, 'colSpan' | 'vMerge' | 'fill'>): CellProperty[] {
  const { vMerge, fill } = cell
  return [
    ['w:gridSpan', spanOf(cell) > 1 ? valued('w:gridSpan', spanOf(cell)) : undefined],
    ['w:vMerge', vMerge && (vMerge === 'restart' ? valued('w:vMerge', vMerge) : '<w:vMerge/>')],
    ['w:shd', fill ? shadingXml(fill) : undefined],
  ]
}

function cellPropertiesXml(cell: TableCellModel, widthTwips: number): string {
  const { rawTcPr, borders, vAlign } = cell
  const properties: CellProperty[] = [
    ['w:tcW', lengthXml('w:tcW', widthTwips)],
    ...spanAndFillProperties(cell),
    ['w:vAlign', vAlign && vAlign !== 'top' ? valued('w:vAlign', vAlign) : undefined],
  ]
  if (borders) properties.push(['w:tcBorders', cellBordersXml(borders)])
  return withProperties(rawTcPr?.endsWith('</w:tcPr>') ? rawTcPr : '<w:tcPr/>', TCPR_ORDER, properties)
}

/** Each in the place of the one of its name; undefined takes that away. */
export function withProperties(
  xml: string,
  order: readonly string[],
  properties: readonly (readonly [name: string, property: string | undefined])[],
): string {
  return properties.reduce((edited, [name, property]) => editChild(edited, order, name, () => property), xml)
}

function cellBordersXml(borders: NonNullable<TableCellModel['borders']>): string {
  const lines = SIDES.map(side => {
    const line = borders[side]
    if (!line) return ''
    const isNone = line.style === 'none' || line.style === 'nil'
    return isNone ? valued(`w:${side}`, line.style) : borderLineXml(side, { ...line, szEighths: line.szEighths ?? 4 })
  })
  return element('w:tcBorders', {}, lines.join(''))
}

/** Cells made without formats have one for all of their texts. */
function cellParagraphs({ richParas, paras, align, bold, color }: TableCellModel): CellParagraph[] {
  if (richParas?.length) return richParas
  return (paras.length > 0 ? paras : ['']).map(text => ({ align, runs: text ? [{ text, bold, color }] : [] }))
}

function cellParagraphXml(paragraph: CellParagraph, isLast: boolean, allocateHyperlinkRel?: HyperlinkAllocator): string {
  const { list, blockRevision, markRevision = blockRevision, runs } = paragraph
  const pPr = mergePPrFormat(element('w:pPr', {}, list && listReferenceXml(list.numId, list.ilvl)), paragraph)
  return `<w:p>${withParagraphMarkRevision(pPr, cellMarkRevision(markRevision, isLast))}${runsXml(runs, { allocateHyperlinkRel })}</w:p>`
}

function spanOf(cell: Pick<TableCellModel, 'colSpan'>): number {
  return Math.max(1, cell.colSpan ?? 1)
}
