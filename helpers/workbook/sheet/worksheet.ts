// The text of a worksheet and where its rows stand in it. Cells are read from the text when they are asked for: as records, those of
// a large sheet would take ten times the memory.

import { ElementFinder, rawAttr, type MarkupElement } from '../../../main/office-graphics/markup'
import { withDefaultNamespace } from '../../../main/office-graphics/package'
import { SharedFormulas, areasOfArrays, countBelow, withExplicitPositions } from '../../../main/xlsx/package'
import { LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { readElement, type Element } from '../package'
import { readWhatIfTables } from './what-if'

export interface Worksheet {
  xml: string
  finder: ElementFinder
  /** The worksheet without its rows. */
  frame: Element | undefined
  rows: readonly SheetRow[]
  sharedFormulas: SharedFormulas
  /** Cells that show several results of one formula, and what-if tables. */
  arrays: readonly (CellArea & { isFixed?: true })[]
}

export interface SheetRow {
  row: number
  element: MarkupElement
}

export function readWorksheet(text: string): Worksheet {
  const xml = withExplicitPositions(withDefaultNamespace(text))
  const finder = new ElementFinder(xml)
  const data = finder.next('sheetData')
  const frame = readElement(data ? xml.slice(0, data.from) + xml.slice(data.to) : xml)
  const rows = data ? readRows(xml, finder, data) : []
  return { xml, finder, frame, rows, sharedFormulas: new SharedFormulas(xml), arrays: readArrays(xml) }
}

/** The rows from one to another, ends included. */
export function rowsBetween({ rows }: Worksheet, first: number, last: number): readonly SheetRow[] {
  const place = ({ row }: SheetRow): number => row
  return rows.slice(countBelow(rows, first, place), countBelow(rows, last + 1, place))
}

function readArrays(xml: string): Worksheet['arrays'] {
  const several = areasOfArrays(xml).filter(({ area }) => area.startRow < area.endRow || area.startColumn < area.endColumn)
  const tables = readWhatIfTables(xml).map(({ area }) => ({ area, spills: false }))
  return [...several, ...tables].map(({ area, spills }) => ({ ...area, ...(!spills && { isFixed: true }) }))
}

function readRows(xml: string, finder: ElementFinder, data: MarkupElement): SheetRow[] {
  const rows: SheetRow[] = []
  let isSorted = true
  let count = 0
  for (const element of finder.all('row', data.contentFrom, data.contentTo)) {
    if (count++ > LAST_ROW) break
    const row = Number(rawAttr(xml.slice(element.from, element.contentFrom), 'r')) - 1
    if (!Number.isInteger(row) || row < 0 || row > LAST_ROW) continue
    isSorted &&= row > (rows.at(-1)?.row ?? -1)
    rows.push({ row, element })
  }
  return isSorted ? rows : rows.toSorted((a, b) => a.row - b.row)
}
