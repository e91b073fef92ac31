// A table of the file changed in the text of its element: rows, cells and paragraphs that nobody touched stay byte for byte, and so
// does what stands between them, such as content controls around rows.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { tableOf, type RevisionRecord, type TableCellModel } from '../../model'
import { changeAttributes } from '../../parts/paragraph-mark'
import { childEntries, editChild, element, listElements, type ElementEntry, type MarkupElement } from '../../../office-graphics/markup'
import { TCPR_ORDER, TRPR_ORDER, spanAndFillProperties } from './table'
import { lengthXml } from './table-properties'

/** Of a table its rows, of a row its cells, of a cell its paragraphs and tables; also those inside content controls. */
const PARTS = tableOf({ 'w:tbl': ['w:tr'], 'w:tr': ['w:tc'], 'w:tc': ['w:p', 'w:tbl'] })

const CELL_ORDER = ['w:tcPr', 'w:p', 'w:tbl', 'w:sdt']
const ROW_ORDER = ['w:tblPrEx', 'w:trPr', 'w:tc', 'w:sdt']

/** One part as it is to be. */
export interface TablePart {
  /** The place among the parts that are there; without one, the part is new or comes from elsewhere. */
  place?: number
  xml: string
}

export interface CellEdit extends Pick<TableCellModel, 'colSpan' | 'vMerge' | 'fill'> {
  widthTwips?: number
}

/** The parts of a table, a row or a cell. */
export function tablePartsOf(xml: string): MarkupElement[] {
  const entries = listElements(xml)
  const root = entries[0]
  const names = PARTS[root?.name ?? ''] ?? []
  const partsIn = (parent: ElementEntry): ElementEntry[] =>
    childEntries(entries, parent).flatMap(child => {
      if (names.includes(child.name)) return [child]
      return child.name === 'w:sdt' || child.name === 'w:sdtContent' ? partsIn(child) : []
    })
  return root ? partsIn(root) : []
}

/** Parts that are not named go. Parts in another order than before are written anew at their place. */
export function withTableParts(xml: string, wanted: readonly TablePart[]): string {
  const parts = tablePartsOf(xml)
  const splices: Splice[] = []
  let next = 0
  let at = parts[0]?.from ?? xml.lastIndexOf('</')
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
    if (xml.slice(old.from, old.to) !== partXml) splices.push({ from: old.from, to: old.to, insert: partXml })
    at = old.to
    next = place! + 1
  }
  removeUntil(parts.length)
  return applySplices(xml, splices)
}

/** A `w:tc` with other properties; what the record does not name goes, what it does not know stays. */
export function editCell(cellXml: string, { widthTwips, ...cell }: CellEdit): string {
  const properties = spanAndFillProperties(cell)
  if (widthTwips !== undefined) properties.push(['w:tcW', lengthXml('w:tcW', widthTwips)])
  return editChild(cellXml, CELL_ORDER, 'w:tcPr', (tcPr = '<w:tcPr/>') =>
    properties.reduce((xml, [name, property]) => editChild(xml, TCPR_ORDER, name, () => property), tcPr),
  )
}

/** A `w:tr` that is repeated on every page, or not. */
export function editRowHeader(rowXml: string, isHeader: boolean): string {
  return editChild(rowXml, ROW_ORDER, 'w:trPr', (trPr = '<w:trPr/>') =>
    editChild(trPr, TRPR_ORDER, 'w:tblHeader', () => (isHeader ? '<w:tblHeader/>' : undefined)),
  )
}

/** A `w:tr` that was inserted or deleted under change tracking; with null neither. */
export function editRowChange(rowXml: string, change: RevisionRecord | null): string {
  return editChild(rowXml, ROW_ORDER, 'w:trPr', (trPr = '<w:trPr/>') =>
    (['ins', 'del'] as const).reduce(
      (xml, kind) =>
        editChild(xml, TRPR_ORDER, `w:${kind}`, () =>
          change?.kind === kind ? element(`w:${kind}`, changeAttributes(change, '0')) : undefined,
        ),
      trPr,
    ),
  )
}

export function editTableColumns(tableXml: string, widthsTwips: readonly number[]): string {
  const columns = widthsTwips.map(width => element('w:gridCol', { 'w:w': Math.max(1, Math.round(width)) }))
  return editChild(tableXml, ['w:tblPr', 'w:tblGrid', 'w:tr', 'w:sdt'], 'w:tblGrid', () => element('w:tblGrid', {}, columns.join('')))
}
