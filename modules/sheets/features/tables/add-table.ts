// New tables. A save names their columns after the header cells, so these get a text of their own each first.

import { LONGEST_COLUMN_NAME, type CellArea } from '../../../../main/xlsx/contract'
import { isValidName } from '../../../../main/xlsx/features/names'
import { formatValue } from '../../../../main/xlsx/number-format'
import { builtInLook, overlaps } from '../../../../main/xlsx/package'
import type { Cell } from '../../book/book'
import { readRows } from '../../book/read-cells'
import { themeColorAt } from '../../book/theme'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { editCells, type CellEdit } from '../../model/edits/cells'
import { withFeature } from '../../model/edits/features'
import { freeName } from '../free-names'
import { definedNames } from '../../formula/defined-names'
import type { SheetTable } from '../../model/features/tables'

export interface NewTable {
  area: CellArea
  name: string
  style: string
  bandedRows: boolean
}

/**
 * The dialog uses these as keys of its strings, so a new one needs a text there too.
 */
export type TableFault = 'tableNeedsRows' | 'tableOverlaps' | 'nameInvalid' | 'nameDefined'

/**
 * Looks at the cells before the name and tells only the first fault it meets.
 */
export function tableFault(editor: SheetsEditor, { area, name }: Pick<NewTable, 'area' | 'name'>): TableFault | undefined {
  const { book, sheet } = editor
  // The header needs at least one row below it: A1:C1 is refused, A1:C2 will do.
  if (area.endRow <= area.startRow) return 'tableNeedsRows'
  const filter = book.feature(sheet, 'filter')
  const taken = [
    ...book.feature(sheet, 'tables').map(({ range }) => range),
    ...book.feature(sheet, 'merges'),
    ...(filter ? [filter.range] : []),
  ]
  if (taken.some(one => overlaps(one, area))) return 'tableOverlaps'
  if (!isValidName(name)) return 'nameInvalid'
  // `namesInUse` holds lower case, so `work` is refused where there is a `Work`.
  return namesInUse(editor).has(name.toLowerCase()) ? 'nameDefined' : undefined
}

export function freeTableName(editor: SheetsEditor, word: string): string {
  const names = namesInUse(editor)
  // The word comes from the translations and may have spaces or signs. Letters and digits of any
  // script stay.
  const base = word.replaceAll(/[^\p{L}\p{N}_]/gu, '')
  // Ends at the first number that is free: with `Table_1` and `Table_2` in use it gives `Table_3`.
  for (let number = 1; ; number++) if (!names.has(`${base}_${number}`.toLowerCase())) return `${base}_${number}`
}

/** `word` names columns without a header. */
export async function addTable(editor: SheetsEditor, { area, name, style, bandedRows }: NewTable, word: string): Promise<void> {
  // Kept before the wait, so the table goes to the sheet it was meant for even if another one is
  // shown by then.
  const { sheetId } = editor.snapshot
  const { columns, edits } = await headers(editor, area, word)
  const table: SheetTable = {
    range: area,
    headerRowCount: 1,
    showRowStripes: bandedRows,
    showColumnStripes: false,
    name,
    columns,
    hasFilter: true,
    styleName: style,
    ...builtInLook(style, themeColorAt(editor.book)),
    added: { name, columnNames: columns, style, bandedRows },
  }
  // Read after the wait, so that tables added meanwhile stay in the list.
  const tables = [...editor.book.feature(editor.book.sheet(sheetId), 'tables'), table]
  // Header texts and table go in with one edit, so neither is ever there without the other.
  editor.edit(workbook => withFeature(editCells(workbook, sheetId, edits), sheetId, 'tables', tables))
}

/** No two columns have the same name, and none is without. */
async function headers(editor: SheetsEditor, area: CellArea, word: string): Promise<{ columns: string[]; edits: CellEdit[] }> {
  const { sheet, format } = editor
  // By column, because a header without a cell would shift the others if they were taken in order.
  const cells = new Map<number, Cell>()
  for await (const { cells: ofRow } of readRows(editor, sheet, { ...area, endRow: area.startRow })) {
    for (const { column, cell } of ofRow) cells.set(column, cell)
  }
  const taken = new Set<string>()
  const edits: CellEdit[] = []
  const columns = Array.from({ length: area.endColumn - area.startColumn + 1 }, (_, at) => {
    const place = { row: area.startRow, column: area.startColumn + at }
    const { value = null, style } = cells.get(place.column) ?? {}
    // The name is what the cell shows, so a date is called by its formatted text.
    const shown = formatValue(value, style?.numberFormat, format).trim()
    // An empty third header gets `word` with a 3 behind it.
    const name = freeName(shortened(shown) || `${word} ${at + 1}`, taken)
    // Compares without conversion: a number 2026 is rewritten as the text "2026", while a text
    // that is its own name needs no edit.
    if (value !== name) edits.push({ ...place, content: { value: name } })
    return name
  })
  return { columns, edits }
}

/** The header cell says what the column is called, so it gets shorter as well. There is room for a number behind it. */
function shortened(name: string): string {
  // Cutting 8 and adding the ellipsis leaves 7 characters below the limit.
  return name.length > LONGEST_COLUMN_NAME ? `${name.slice(0, LONGEST_COLUMN_NAME - 8)}…` : name
}

/**
 * Tables of all sheets and defined names go into one set, as formulas refer to both by bare name
 * across the workbook.
 */
function namesInUse({ book }: SheetsEditor): Set<string> {
  const tables = book.workbook.sheets.flatMap(sheet => book.feature(sheet, 'tables').map(({ name = '' }) => name.toLowerCase()))
  return new Set([...tables, ...definedNames(book).map(({ name }) => name.toLowerCase())])
}
