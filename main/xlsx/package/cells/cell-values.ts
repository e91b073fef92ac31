// What the cells of a sheet hold, for features that build on it: headers of tables, sources of pivot tables.

import { ElementFinder, findElements, indexAttr, rawAttr, type MarkupElement } from '../../../office-graphics/markup'
import { relationshipKind, resolveRelTarget, type PackageEditor } from '../../../office-graphics/package'
import { decodeXmlEntities, flagOf } from '../../../office-graphics/xml'
import type { CellArea, CellScalar } from '../../contract'
import { WORKBOOK_PATH } from '../workbook-parts'
import { decodeCellText } from './cell-text'
import { columnIndexOf, rowIndexOf, rowsFrom, withExplicitPositions } from './positions'
import { SharedItems } from './shared-items'

/** What else a cell tells of itself. */
export interface StoredCell {
  value: CellScalar
  hasFormula: boolean
  /** A text that stands there by itself, no result of a formula. */
  isText: boolean
  /** The index of its format. */
  style: number
}

/**
 * Row by row, as stored: formulas give their last results, dates numbers. One pass over the sheet, whatever the size of the area.
 * Rows below the last one that the sheet has are left out.
 */
export function readCellValues(editor: PackageEditor, worksheetPath: string, area: CellArea): Promise<CellScalar[][]> {
  return readArea(editor, worksheetPath, area, valueOf)
}

/** The same with null for cells that are not there. */
export function readStoredCells(editor: PackageEditor, worksheetPath: string, area: CellArea): Promise<(StoredCell | null)[][]> {
  return readArea(editor, worksheetPath, area, (xml, finder, cell, texts) => {
    const tag = xml.slice(cell.from, cell.contentFrom)
    const hasFormula = finder.next('f', cell.contentFrom, cell.contentTo) !== undefined
    const isText = !hasFormula && ['s', 'inlineStr', 'str'].includes(rawAttr(tag, 't') ?? '')
    return { value: valueOf(xml, finder, cell, texts), hasFormula, isText, style: indexAttr(tag, 's') ?? 0 }
  })
}

type CellReader<T> = (xml: string, finder: ElementFinder, cell: MarkupElement, texts: SharedItems<string>) => T

async function readArea<T>(editor: PackageEditor, worksheetPath: string, area: CellArea, read: CellReader<T>): Promise<(T | null)[][]> {
  const xml = withExplicitPositions(await editor.readText(worksheetPath))
  const texts = await readSharedTexts(editor)
  const rows: (T | null)[][] = []
  const width = area.endColumn - area.startColumn + 1
  const finder = new ElementFinder(xml)
  const data = finder.next('sheetData')
  if (!data) return rows
  for (const element of rowsFrom(xml, finder, data, area.startRow)) {
    const row = (rowIndexOf(xml, element) ?? -1) - area.startRow
    if (row > area.endRow - area.startRow) break
    if (row < 0) continue
    while (rows.length <= row) rows.push(Array<T | null>(width).fill(null))
    for (const cell of finder.all('c', element.contentFrom, element.contentTo)) {
      const column = (columnIndexOf(xml, cell) ?? -1) - area.startColumn
      if (column >= 0 && column < width) rows[row]![column] = read(xml, finder, cell, texts)
    }
  }
  return rows
}

function valueOf(xml: string, finder: ElementFinder, cell: MarkupElement, texts: SharedItems<string>): CellScalar {
  if (cell.contentFrom === cell.contentTo) return null
  const type = rawAttr(xml.slice(cell.from, cell.contentFrom), 't')
  if (type === 'inlineStr') {
    const inline = finder.next('is', cell.contentFrom, cell.contentTo)
    return inline ? plainText(xml.slice(inline.from, inline.to)) : null
  }
  const value = finder.next('v', cell.contentFrom, cell.contentTo)
  if (!value) return null
  const stored = decodeXmlEntities(xml.slice(value.contentFrom, value.contentTo))
  if (type === 's') return texts.get(Number(stored)) ?? null
  if (type === 'b') return flagOf(stored) ?? false
  const number = type === 'str' || type === 'e' || stored.trim() === '' ? Number.NaN : Number(stored)
  return Number.isFinite(number) ? number : decodeCellText(stored)
}

async function readSharedTexts(editor: PackageEditor): Promise<SharedItems<string>> {
  const relationship = (await editor.relationshipsOf(WORKBOOK_PATH)).find(({ type }) => relationshipKind(type) === 'sharedStrings')
  const path = relationship && resolveRelTarget(WORKBOOK_PATH, relationship.target)
  return new SharedItems(path && editor.has(path) ? await editor.readText(path) : '', plainText)
}

/** The text of an `si` or `is` element, without formats and phonetic guides. */
function plainText(item: string): string {
  const guides = findElements(item, 'rPh')
  const texts = findElements(item, 't').filter(text => !guides.some(guide => guide.from < text.from && text.to < guide.to))
  return decodeCellText(texts.map(({ contentFrom, contentTo }) => decodeXmlEntities(item.slice(contentFrom, contentTo))).join(''))
}
