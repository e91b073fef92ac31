// Where the rows and cells of a worksheet stand.

import { TextSplicer, type Splice } from '../../../office-graphics/xml'
import { LAST_ROW, type CellArea } from '../../contract'
import { ElementFinder, indexAttr, rawAttr, setAttrs, type MarkupElement } from '../../../office-graphics/markup'
import { parseA1, toA1Address } from '../references/a1'

const USUAL_CELL = '<c r="'
/** A row or cell that does not say where it stands. The usual ones are passed over with a glance, so a large sheet takes no time. */
const WITHOUT_POSITION = /<(?:c|row)(?=[\s>/])(?! r=)(?!(?:[^>"']|"[^"]*"|'[^']*')*?\sr=)/

/** Undefined for a row without a number. */
export function rowIndexOf(xml: string, row: Pick<MarkupElement, 'from' | 'contentFrom'>): number | undefined {
  const number = indexAttr(xml.slice(row.from, row.contentFrom), 'r')
  return number === undefined || number === 0 ? undefined : number - 1
}

/** The rows of a sheet in their order, from that one on; from the first where that one is missing or written in an unusual way. */
export function rowsFrom(xml: string, finder: ElementFinder, data: MarkupElement, row: number): Generator<MarkupElement> {
  const at = xml.indexOf(`<row r="${row + 1}"`, data.contentFrom)
  const isRow = at >= 0 && finder.next('row', at, data.contentTo)?.from === at
  return finder.all('row', isRow ? at : data.contentFrom, data.contentTo)
}

/** Undefined for a cell without an address. */
export function columnIndexOf(xml: string, cell: MarkupElement): number | undefined {
  if (!xml.startsWith(USUAL_CELL, cell.from)) return parseA1(rawAttr(xml.slice(cell.from, cell.contentFrom), 'r') ?? '')?.column
  // Millions of cells begin like this, so their letters are read where they stand.
  let column = 0
  for (let at = cell.from + USUAL_CELL.length; ; at++) {
    const letter = xml.charCodeAt(at) - 64
    if (letter < 1 || letter > 26) return column === 0 ? undefined : column - 1
    column = column * 26 + letter
  }
}

/** Gives a cell another address. */
export function addressSplice(xml: string, cell: MarkupElement, address: string): Splice {
  if (xml.startsWith(USUAL_CELL, cell.from)) {
    const from = cell.from + USUAL_CELL.length
    return { from, to: xml.indexOf('"', from), insert: address }
  }
  const tag = xml.slice(cell.from, cell.contentFrom)
  return { from: cell.from, to: cell.contentFrom, insert: setAttrs(tag, { r: address }) }
}

/**
 * Some programs leave out the numbers of rows and the addresses of cells, which then count on from the one before.
 * Written out, they stay right when something is inserted or removed between them.
 */
export function withExplicitPositions(xml: string): string {
  if (!WITHOUT_POSITION.test(xml)) return xml
  const finder = new ElementFinder(xml)
  const data = finder.next('sheetData')
  if (!data) return xml
  const splicer = new TextSplicer(xml)
  let row = -1
  for (const element of finder.all('row', data.contentFrom, data.contentTo)) {
    row = rowIndexOf(xml, element) ?? row + 1
    // Nothing beyond counts, and hostile sheets have many times as much of it.
    if (row > LAST_ROW) break
    splicer.replace(element.from, element.contentFrom, setAttrs(xml.slice(element.from, element.contentFrom), { r: row + 1 }))
    let column = -1
    for (const cell of finder.all('c', element.contentFrom, element.contentTo)) {
      column = columnIndexOf(xml, cell) ?? column + 1
      splicer.replace(cell.from, cell.contentFrom, setAttrs(xml.slice(cell.from, cell.contentFrom), { r: toA1Address(row, column) }))
    }
  }
  return splicer.finish()
}

/** The area that holds every cell of the sheet. Rows and cells ascend, so the ends of each row tell. */
export function usedArea(xml: string): CellArea | undefined {
  const finder = new ElementFinder(xml)
  const data = finder.next('sheetData')
  if (!data) return undefined
  let area: CellArea | undefined
  for (const element of finder.all('row', data.contentFrom, data.contentTo)) {
    const first = finder.next('c', element.contentFrom, element.contentTo)
    const row = rowIndexOf(xml, element)
    if (!first || row === undefined) continue
    const startColumn = columnIndexOf(xml, first) ?? 0
    const endColumn = lastColumnOf(xml, finder, element) ?? startColumn
    area = area
      ? {
          startRow: area.startRow,
          startColumn: Math.min(area.startColumn, startColumn),
          endRow: row,
          endColumn: Math.max(area.endColumn, endColumn),
        }
      : { startRow: row, startColumn, endRow: row, endColumn }
  }
  return area
}

/** The column of the last cell in a row. */
export function lastColumnOf(xml: string, finder: ElementFinder, row: MarkupElement): number | undefined {
  // Looked for first: from the end of an empty row, the way back to a cell may be long.
  if (!finder.next('c', row.contentFrom, row.contentTo)) return undefined
  const last = finder.next('c', lastCellBefore(xml, row.contentTo), row.contentTo)
  return columnIndexOf(xml, last ?? Array.from(finder.all('c', row.contentFrom, row.contentTo)).at(-1)!)
}

/** Where the last cell begins that begins before a place, or -1. */
export function lastCellBefore(xml: string, before: number): number {
  let at = xml.lastIndexOf('<c', before)
  while (at > 0 && !/[\s/>]/.test(xml[at + 2]!)) at = xml.lastIndexOf('<c', at - 1)
  return at
}
