// A table of the file changed in the text of its element: rows, cells and paragraphs that nobody touched stay byte for byte, and so
// does what stands between them, such as content controls around rows.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { valued } from '../../markup/valued-elements'
import { tableOf, type BorderLines, type CellMargins, type RevisionInfo, type RevisionRecord, type TableCellModel } from '../../model'
import { changeAttributes, singleChanges, withParagraphMarkRevision } from '../../parts/paragraph-mark'
import { rawPPrOf } from '../../read/text/raw-properties'
import {
  appendChildren,
  childEntries,
  editChild,
  element,
  firstTag,
  listElements,
  openTag,
  rawAttr,
  setAttrs,
  startTagOf,
  startTags,
  type ElementEntry,
  type MarkupElement,
} from '../../../office-graphics/markup'
import { withNewWords } from '../paragraph/control-words'
import { TCPR_ORDER, TRPR_ORDER, spanAndFillProperties, withProperties } from './table'
import { TABLE_SIDES, TBLPR_ORDER, borderLineXml, cellMarginsXml, lengthXml } from './table-properties'

/** The parts of a table are its rows, of a row its cells, of a cell its paragraphs and tables; also those inside content controls. */
const PARTS = tableOf({ 'w:tbl': ['w:tr'], 'w:tr': ['w:tc'], 'w:tc': ['w:p', 'w:tbl'] })

const PROPERTIES = new Set(['w:tblPr', 'w:tblGrid', 'w:tblPrEx', 'w:trPr', 'w:tcPr'])

const CELL_ORDER = ['w:tcPr', 'w:p', 'w:tbl', 'w:sdt']
const TABLE_ORDER = ['w:tblPr', 'w:tblGrid', 'w:tr', 'w:sdt']
const BORDER_ORDER = [...TABLE_SIDES, 'tl2br', 'tr2bl'].map(side => `w:${side}`)
const ROW_ORDER = ['w:tblPrEx', 'w:trPr', 'w:tc', 'w:sdt']
const CELL_RECORDS = { ins: 'w:cellIns', del: 'w:cellDel' }

/** One part as it is to be. */
export interface TablePart {
  /** The place among the parts that are there; without one, the part is new or comes from elsewhere. */
  place?: number
  xml: string
}

export interface CellEdit extends Pick<TableCellModel, 'colSpan' | 'vMerge' | 'fill'> {
  widthTwips?: number
  /** These two stay as they are when they are absent. */
  vAlign?: NonNullable<TableCellModel['vAlign']>
  borders?: BorderLines
}

/** What is absent stays as it is. */
export interface RowEdit {
  isHeader?: boolean
  /** 0 is as high as the text. */
  heightTwips?: number
  /** The row stays on one page. */
  isWhole?: boolean
}

export interface TableEdit {
  align?: 'left' | 'center' | 'right'
  borders?: BorderLines
  indentTwips?: number
  cellMarTwips?: CellMargins
}

interface Control {
  element: ElementEntry
  content: ElementEntry
  /** The first of its parts, and the one after its last. */
  first: number
  end: number
}

/** The parts of a table, a row or a cell. */
export function tablePartsOf(xml: string): MarkupElement[] {
  return partsAndControls(xml).parts
}

/** The outer controls come first. */
function partsAndControls(xml: string): { name: string; parts: ElementEntry[]; controls: Control[] } {
  const entries = listElements(xml)
  const root = entries[0]
  const names = PARTS[root?.name ?? ''] ?? []
  const parts: ElementEntry[] = []
  const controls: Control[] = []
  const read = (parent: ElementEntry): void => {
    for (const child of childEntries(entries, parent)) {
      if (names.includes(child.name)) parts.push(child)
      else if (child.name === 'w:sdt') {
        const content = childEntries(entries, child).find(({ name }) => name === 'w:sdtContent')
        if (!content) continue
        const control = { element: child, content, first: parts.length, end: parts.length }
        controls.push(control)
        read(content)
        control.end = parts.length
      }
    }
  }
  if (root) read(root)
  return { name: root?.name ?? '', parts, controls: controls.filter(({ first, end }) => end > first) }
}

/** Parts that are not named go, and content controls with the last of theirs. Parts in another order than before are written anew at their place. */
export function withTableParts(xml: string, wanted: readonly TablePart[]): string {
  const { name, parts, controls } = partsAndControls(xml)
  if (parts.length === 0) return appendChildren(xml, wanted.map(part => part.xml).join(''))
  // A control around a cell is that cell's own: its neighbours stand beside it.
  const around = name === 'w:tr' ? controls : []
  const splices: Splice[] = []
  const kept = new Set<number>()
  const rewritten = new Set<number>()
  let next = 0
  let at = (around.find(({ first }) => first === 0)?.element ?? parts[0]!).from
  const removeUntil = (place: number): void => {
    for (const part of parts.slice(next, place)) splices.push({ from: part.from, to: part.to, insert: '' })
  }
  for (const { place, xml: partXml } of wanted) {
    const old = place !== undefined && place >= next ? parts[place] : undefined
    if (!old) {
      splices.push({ from: at, to: at, insert: partXml })
      continue
    }
    removeUntil(place!)
    const oldXml = xml.slice(old.from, old.to)
    if (oldXml !== partXml) splices.push({ from: old.from, to: old.to, insert: partXml })
    if (oldXml !== partXml && wordsIn(oldXml) !== wordsIn(partXml)) rewritten.add(place!)
    at = (around.find(({ end }) => end === place! + 1)?.element ?? old).to
    next = place! + 1
    kept.add(place!)
  }
  removeUntil(parts.length)
  for (const { element: control, content, first, end } of controls) {
    const isFilled =
      parts.slice(first, end).some((_, index) => kept.has(first + index)) ||
      splices.some(({ from, insert }) => insert && from >= content.contentFrom && from <= content.contentTo)
    const isInLine = wanted.some(
      ({ place = -1, xml: partXml }) =>
        first === place && end === first + 1 && hasControl(partXml, xml.slice(control.contentFrom, content.from)),
    )
    // What else stands in it, such as the end of a bookmark, has its other half elsewhere.
    if (!isFilled || isInLine)
      splices.push({ from: control.from, to: content.contentFrom, insert: '' }, { from: content.contentTo, to: control.to, insert: '' })
    else if (parts.slice(first, end).some((_, index) => rewritten.has(first + index)))
      splices.push({ from: control.contentFrom, to: content.from, insert: withNewWords(xml.slice(control.contentFrom, content.from)) })
  }
  return applySplices(xml, splices)
}

/** The reader gives what is filled in to the text of its paragraph. */
function hasControl(xml: string, properties: string): boolean {
  const id = rawAttr(firstTag(properties, 'w:id'), 'w:val')
  return id !== undefined && startTags(xml, 'w:id').some(tag => rawAttr(tag, 'w:val') === id)
}

function wordsIn(xml: string): string {
  return xml.replaceAll(/<[^<>]*>|\s+/g, '')
}

/** A table, row or cell without content for a new one that is to look like it. What names the old one alone stays there: ids, bookmarks, controls. */
export function emptyCopy(xml: string): string {
  const entries = listElements(xml)
  const root = entries[0]!
  const properties = childEntries(entries, root).filter(({ name }) => PROPERTIES.has(name))
  const tag = setAttrs(openTag(startTagOf(xml)), { 'w14:paraId': null, 'w14:textId': null })
  return `${tag}${properties.map(({ from, to }) => xml.slice(from, to)).join('')}</${root.name}>`
}

/** A `w:tc` with other properties; what the record does not name goes, what it does not know stays. */
export function editCell(cellXml: string, { widthTwips, vAlign, borders, ...cell }: CellEdit): string {
  const properties: [string, string | undefined][] = [...spanAndFillProperties(cell)]
  if (vAlign) properties.push(['w:vAlign', valued('w:vAlign', vAlign)])
  if (widthTwips !== undefined) properties.push(['w:tcW', lengthXml('w:tcW', widthTwips)])
  return editChild(cellXml, CELL_ORDER, 'w:tcPr', (tcPr = '<w:tcPr/>') =>
    withLines(withProperties(tcPr, TCPR_ORDER, properties), TCPR_ORDER, 'w:tcBorders', borders),
  )
}

export function editRow(rowXml: string, { isHeader, heightTwips, isWhole }: RowEdit): string {
  const properties: [string, string | undefined][] = []
  if (isHeader !== undefined) properties.push(['w:tblHeader', isHeader ? '<w:tblHeader/>' : undefined])
  if (isWhole !== undefined) properties.push(['w:cantSplit', isWhole ? '<w:cantSplit/>' : undefined])
  if (heightTwips !== undefined)
    properties.push(['w:trHeight', heightTwips > 0 ? valued('w:trHeight', Math.round(heightTwips)) : undefined])
  return editChild(rowXml, ROW_ORDER, 'w:trPr', (trPr = '<w:trPr/>') => withProperties(trPr, TRPR_ORDER, properties))
}

/** How a `w:tbl` stands between the margins, and the lines of cells that name none. */
export function editTable(tableXml: string, { align, borders, indentTwips, cellMarTwips }: TableEdit): string {
  const properties: [string, string | undefined][] = []
  if (align) properties.push(['w:jc', align === 'left' ? undefined : valued('w:jc', align)])
  if (indentTwips !== undefined) properties.push(['w:tblInd', lengthXml('w:tblInd', indentTwips)])
  if (cellMarTwips) properties.push(['w:tblCellMar', cellMarginsXml(cellMarTwips)])
  return editChild(tableXml, TABLE_ORDER, 'w:tblPr', (tblPr = '<w:tblPr/>') =>
    withLines(withProperties(tblPr, TBLPR_ORDER, properties), TBLPR_ORDER, 'w:tblBorders', borders),
  )
}

/** Sides that are not named stay as they are. */
function withLines(properties: string, order: readonly string[], name: string, borders: BorderLines = {}): string {
  const lines = TABLE_SIDES.filter(side => borders[side]).map(side => [`w:${side}`, borderLineXml(side, borders[side]!)] as const)
  if (lines.length === 0) return properties
  return editChild(properties, order, name, (old = `<${name}/>`) => withProperties(old, BORDER_ORDER, lines))
}

/** A `w:tr` or `w:tc` that was inserted or deleted under change tracking; with null neither. */
export function editPartChange(xml: string, change: RevisionRecord | null): string {
  const isCell = /^<w:tc[\s/>]/.test(xml)
  const changes = change ? singleChanges(change).slice(isCell ? -1 : 0) : []
  const records = (['ins', 'del'] as const).map(kind => {
    const name = isCell ? CELL_RECORDS[kind] : `w:${kind}`
    const own = changes.find(one => one.kind === kind)
    return [name, own && element(name, changeAttributes(own, '0'))] as const
  })
  if (isCell) {
    const recorded = editChild(xml, CELL_ORDER, 'w:tcPr', (tcPr = '<w:tcPr/>') => withProperties(tcPr, TCPR_ORDER, records))
    return withInsertedEnd(recorded, change?.insertion)
  }
  return editChild(xml, ROW_ORDER, 'w:trPr', (trPr = '<w:trPr/>') => withProperties(trPr, TRPR_ORDER, records))
}

/** A cell has room for one record. Of one that was inserted and then deleted, the mark of its last paragraph tells the former. */
function withInsertedEnd(cellXml: string, insertion: RevisionInfo | undefined): string {
  const end = tablePartsOf(cellXml).at(-1)
  if (end?.name !== 'w:p') return cellXml
  const pPr = rawPPrOf(cellXml.slice(end.from, end.to)) ?? ''
  const marked = withParagraphMarkRevision(pPr, insertion ? { kind: 'ins', ...insertion } : { drop: 'ins' })
  if (marked === pPr) return cellXml
  if (end.contentTo === end.to) return applySplices(cellXml, [{ from: end.from, to: end.to, insert: `<w:p>${marked}</w:p>` }])
  const from = cellXml.indexOf(pPr, end.contentFrom)
  return applySplices(cellXml, [{ from, to: from + pPr.length, insert: marked }])
}

export function editTableColumns(tableXml: string, widthsTwips: readonly number[]): string {
  const columns = widthsTwips.map(width => element('w:gridCol', { 'w:w': Math.max(1, Math.round(width)) }))
  return editChild(tableXml, TABLE_ORDER, 'w:tblGrid', () => element('w:tblGrid', {}, columns.join('')))
}
