// The header of a new table. Its cells and the names of the table's columns must say the same text, or readers report a damaged file.

import { LANGS } from '../../../../common'
import type { PackageEditor } from '../../../office-graphics/package'
import { LONGEST_COLUMN_NAME, type CellArea } from '../../contract'
import { formatValue } from '../../number-format'
import {
  WORKBOOK_PATH,
  columnNamesFor,
  countsFrom1904,
  readNumberFormats,
  readStoredCells,
  stylesheetPath,
  writeCellValues,
  type NumberFormat,
  type StoredCell,
} from '../../package'

/**
 * Answers the names of the columns. `asked` are the texts that the header showed when the table was made: the cells may have changed
 * since. Numbers and formulas become texts, and empty cells get a name.
 */
export async function settleHeaderRow(
  editor: PackageEditor,
  worksheetPath: string,
  area: CellArea,
  asked: readonly string[],
  shortDate?: string,
): Promise<string[]> {
  const cells = await headerCells(editor, worksheetPath, area)
  const names = columnNamesFor(await textsOf(editor, cells, asked, shortDate), asked)
  const changed = names.flatMap((text, index) => {
    const cell = cells[index]
    return cell?.isText && cell.value === text ? [] : [{ row: area.startRow, column: area.startColumn + index, value: text }]
  })
  await editor.change(worksheetPath, xml => writeCellValues(xml, changed))
  return names
}

/** What the header shows now, empty cells and doubles included. */
export async function shownHeaders(
  editor: PackageEditor,
  worksheetPath: string,
  area: CellArea,
  asked: readonly string[],
): Promise<string[]> {
  return textsOf(editor, await headerCells(editor, worksheetPath, area), asked)
}

async function headerCells(editor: PackageEditor, worksheetPath: string, area: CellArea): Promise<readonly (StoredCell | null)[]> {
  return (await readStoredCells(editor, worksheetPath, { ...area, endRow: area.startRow }))[0] ?? []
}

async function textsOf(
  editor: PackageEditor,
  cells: readonly (StoredCell | null)[],
  asked: readonly string[],
  shortDate?: string,
): Promise<string[]> {
  const shownText = await numberReader(editor, cells, shortDate)
  return asked.map((text, index) => textOf(cells[index] ?? null, text, shownText).slice(0, LONGEST_COLUMN_NAME))
}

type ShownText = (cell: StoredCell, value: number, asked: string) => string

function textOf(cell: StoredCell | null, asked: string, shownText: ShownText): string {
  if (!cell) return ''
  const { value, hasFormula } = cell
  // A new formula may not have a result yet.
  if (value === null) return hasFormula ? asked : ''
  return typeof value === 'number' ? shownText(cell, value, asked) : formatValue(value)
}

/** Months are shown in the language of the user, which nothing here tells but the text that was shown. */
async function numberReader(editor: PackageEditor, cells: readonly (StoredCell | null)[], shortDate?: string): Promise<ShownText> {
  if (!cells.some(cell => typeof cell?.value === 'number')) return (_, value) => String(value)
  const styles = await stylesheetPath(editor)
  const formats: NumberFormat[] = editor.has(styles) ? readNumberFormats(await editor.readText(styles), shortDate) : []
  const date1904 = countsFrom1904(await editor.readText(WORKBOOK_PATH))
  return ({ style }, value, asked) => {
    const textIn = (locale: string): string => formatValue(value, formats[style]?.(locale), { locale, date1904 })
    return LANGS.some(lang => textIn(lang) === asked) ? asked : textIn('en')
  }
}
