// A table takes in a heading beside it, and what is entered, pasted or filled directly below it, with all that its rows have: looks, formulas
// and allowed values. Whoever reads whole columns of it, such as a sum, a chart or a list of choices, reads the new row too.

import type { CellArea, CellScalar } from '../../../../main/xlsx/contract'
import { columnNamesFor, isArrayFormula, overlaps, parseA1Area } from '../../../../main/xlsx/package'
import type { Book } from '../../book/book'
import { readEntered, type EnteredCell } from '../../book/read-cells'
import { isDateFormat, styleEditOf } from '../../book/styles'
import { copiedContent } from '../../editing/fill'
import { COLUMN_TOTAL } from '../../editing/selected-cells'
import { loadSources, rewrittenFormulas, withFormulas, withRewrittenSources } from '../../editing/rewritten-formulas'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { withReferences } from '../../formula/references'
import { editCells, type CellEdit } from '../../model/edits/cells'
import { withFeature } from '../../model/edits/features'
import type { Place } from '../../model/steps'
import type { Sheet, Workbook } from '../../model/workbook'
import { areaOf, contains } from '../../model/selection'
import type { FormatRule } from '../../model/features/rules/format-rule'
import type { SheetTable } from '../../model/features/tables'

/** What people write before the sum of a list. */
const TOTAL = /^(?:sub-?)?(?:tota(?:l|ls|le|al)|sum|soma|suma|summe|somme|gesamt)\s*:?$/i

/** Rows of a column. To write more would take too long for one entry. */
const MOST_FILLED = 100_000

/** One after the other: people enter the next row before the table has taken in the last one. */
const growing = new WeakMap<SheetsEditor, Promise<void>>()

/** After an entry. A step of its own, so that it can be taken back alone. */
export function growTable(editor: SheetsEditor, { row, column, content }: CellEdit): Promise<void> {
  const { book, sheet } = editor
  if (content?.formula) return fillColumn(editor, sheet.id, { row, column })
  if (!content || content.value === null || TOTAL.test(String(content.value).trim())) return Promise.resolve()
  if (typeof content.value === 'string') widenTable(editor, { row, column }, content.value)
  const table = book
    .feature(sheet, 'tables')
    .find(({ range }) => column >= range.startColumn && column <= range.endColumn && row > range.endRow)
  // What comes into the other cells later belongs to the same row.
  const isFirst = table && !columnsOf(table.range).some(one => one !== column && isFilled(book.cell(sheet, { row, column: one })))
  return isFirst ? growInTurn(editor, areaOf({ row, column }, { row, column }), false) : Promise.resolve()
}

/** The first formula in an empty column of a table counts for all rows. One that adds up a column, or has several results, stands alone. */
async function fillColumn(editor: SheetsEditor, sheetId: string, place: Place): Promise<void> {
  const { book } = editor
  for (;;) {
    const { workbook } = book
    const sheet = workbook.sheets.find(({ id }) => id === sheetId)
    const table = sheet && book.feature(sheet, 'tables').find(({ name, range }) => name !== undefined && contains(range, place))
    if (!table || book.feature(sheet, 'isProtected')) return
    const { range, headerRowCount, totalsRowCount = 0 } = table
    const [startRow, endRow] = [range.startRow + headerRowCount, range.endRow - totalsRowCount]
    const rows = { startRow, endRow, startColumn: place.column, endColumn: place.column }
    if (!contains(rows, place) || endRow - startRow > MOST_FILLED) return
    const filled: EnteredCell[] = []
    for await (const { cells } of readEntered(book, sheet, rows)) filled.push(...cells.flatMap(({ cell }) => (isFilled(cell) ? cell : [])))
    // Who has gone on typing keeps that.
    if (book.workbook !== workbook) continue
    const [own, ...others] = filled
    if (!own?.formula || others.length > 0 || !book.cell(sheet, place).formula) return
    const formula = book.formula(sheet, own.formula)
    if (COLUMN_TOTAL.test(formula) || isArrayFormula(formula)) return
    const { numberFormat } = own.style
    const edits = Array.from({ length: endRow - startRow + 1 }, (_, at) => ({ row: startRow + at, column: place.column }))
      .filter(({ row }) => row !== place.row)
      .map((next): CellEdit => {
        const content = copiedContent(workbook, sheetId, own, place, next)
        return { ...next, content, ...(numberFormat && { style: { numberFormat } }) }
      })
    return editor.edit(now => editCells(now, sheetId, edits))
  }
}

/** A heading right beside a table is that of a new column, unless somebody else has the cells below it. */
function widenTable(editor: SheetsEditor, { row, column }: Place, heading: string): void {
  const { book, sheet } = editor
  const tables = book.feature(sheet, 'tables')
  const table = tables.find(
    ({ name, range, headerRowCount, columns }) =>
      name !== undefined && columns && headerRowCount !== 0 && range.startRow === row && range.endColumn === column - 1,
  )
  if (!table || isTaken(book, sheet, { ...table.range, startColumn: column, endColumn: column })) return
  const { range, columns = [], added } = table
  const names = columnNamesFor([...columns, heading], [...columns, ''])
  const wider: SheetTable = {
    ...table,
    range: { ...range, endColumn: column },
    columns: names,
    ...(added ? { added: { ...added, columnNames: names } } : { hasNewRange: true }),
  }
  const value = names.at(-1)!
  editor.edit(workbook => {
    const named = value === heading ? workbook : editCells(workbook, sheet.id, [{ row, column, content: { value } }])
    return withFeature(named, sheet.id, 'tables', tables.with(tables.indexOf(table), wider))
  })
}

/** After cells were pasted or filled over the end of a table or beside it. Rows without looks of their own get those of its rows. */
export function growTableOver(editor: SheetsEditor, filled: CellArea, hasLooks = true): Promise<void> {
  const { book, sheet } = editor
  const tables = book.feature(sheet, 'tables')
  for (const { range } of tables) {
    for (let column = range.endColumn + 1; contains(filled, { row: range.startRow, column }); column++) {
      const { value } = book.cell(sheet, { row: range.startRow, column })
      if (typeof value === 'string') widenTable(editor, { row: range.startRow, column }, value)
    }
  }
  return tables.length === 0 ? Promise.resolve() : growInTurn(editor, filled, hasLooks)
}

function growInTurn(editor: SheetsEditor, filled: CellArea, isWhole: boolean): Promise<void> {
  const { sheetId } = editor.snapshot
  const grown = (growing.get(editor) ?? Promise.resolve()).then(() => grow(editor, sheetId, filled, isWhole))
  growing.set(
    editor,
    grown.catch(() => undefined),
  )
  return grown
}

/** `isWhole`: the rows have come as they are, with looks of their own. */
async function grow(editor: SheetsEditor, sheetId: string, filled: CellArea, isWhole: boolean): Promise<void> {
  const { book } = editor
  for (;;) {
    const { workbook } = book
    const sheet = workbook.sheets.find(({ id }) => id === sheetId)
    const table = sheet && tableAbove(book, sheet, filled)
    if (!table) return
    const count = filled.endRow - table.range.endRow
    const rows = await lastRows(book, sheet, table.range, count)
    const [next] = rows.slice(2)
    if (!next || next.size === 0 || Array.from(next.values(), ({ value }) => String(value ?? '').trim()).some(text => TOTAL.test(text)))
      return
    const grown = (formula: string, home: Sheet): string => grownFormula(formula, home, sheet, table.range, count)
    const following = await rewrittenFormulas(editor, (formula, home, place) =>
      home === sheet && contains(table.range, place) ? formula : grown(formula, home),
    )
    await loadSources(book)
    // Who has gone on typing keeps that.
    if (book.workbook !== workbook) continue
    const edits = newCells(workbook, sheet, table.range, rows, isWhole)
    return editor.edit(now => {
      const entered = withFormulas(editCells(now, sheetId, edits), following)
      return withRewrittenSources(book, withGrownTable(book, entered, sheet, table, count), grown)
    })
  }
}

function columnsOf({ startColumn, endColumn }: CellArea): number[] {
  return Array.from({ length: endColumn - startColumn + 1 }, (_, at) => startColumn + at)
}

function isFilled({ value, formula }: { value?: CellScalar; formula?: unknown }): boolean {
  return (value ?? null) !== null || formula !== undefined
}

/** Undefined also where the next rows are somebody else's. */
function tableAbove(book: Book, sheet: Sheet, filled: CellArea): SheetTable | undefined {
  const tables = book.feature(sheet, 'tables')
  const table = tables.find(
    ({ name, range, totalsRowCount = 0 }) =>
      name !== undefined &&
      totalsRowCount === 0 &&
      filled.startRow <= range.endRow + 1 &&
      filled.endRow > range.endRow &&
      filled.startColumn >= range.startColumn &&
      filled.endColumn <= range.endColumn,
  )
  return table && !isTaken(book, sheet, { ...table.range, startRow: table.range.endRow + 1, endRow: filled.endRow }) ? table : undefined
}

/** By what no table may cover. */
function isTaken(book: Book, sheet: Sheet, next: CellArea): boolean {
  if (book.feature(sheet, 'isProtected')) return true
  const filter = book.feature(sheet, 'filter')
  const others = [
    ...book.feature(sheet, 'tables').map(({ range }) => range),
    ...book.feature(sheet, 'merges'),
    ...book.feature(sheet, 'pivotTables').flatMap(({ record }) => parseA1Area(record.outputRef) ?? []),
    ...(filter ? [filter.range] : []),
  ]
  return others.some(area => overlaps(area, next))
}

/** The last two of the table and those below, by their columns. Of the latter only cells that hold something. */
async function lastRows(book: Book, sheet: Sheet, range: CellArea, count: number): Promise<Map<number, EnteredCell>[]> {
  const rows = Array.from({ length: count + 2 }, () => new Map<number, EnteredCell>())
  const first = range.endRow - 1
  for await (const { row, cells } of readEntered(book, sheet, { ...range, startRow: first, endRow: range.endRow + count })) {
    for (const { column, cell } of cells) if (row <= range.endRow || isFilled(cell)) rows[row - first]!.set(column, cell)
  }
  return rows
}

/** As the last row looks, with the formulas that a column has in its last two rows. What is there already stays. */
function newCells(
  workbook: Workbook,
  { id }: Sheet,
  { startRow, endRow }: CellArea,
  [before, last, ...next]: readonly Map<number, EnteredCell>[],
  isWhole: boolean,
): CellEdit[] {
  const copied = (cell: EnteredCell, from: Place, to: Place): CellEdit['content'] => copiedContent(workbook, id, cell, from, to)
  return Array.from(last!).flatMap(([column, cell]): CellEdit[] => {
    const above = { row: endRow, column }
    const older = before!.get(column)
    const isSame =
      older?.formula && copied(older, { row: endRow - 1, column }, above)?.formula?.text === copied(cell, above, above)?.formula?.text
    const hasFormula = cell.formula && (isSame || endRow === startRow + 1)
    return next.flatMap((row, at): CellEdit[] => {
      const found = row.get(column)
      if (found && isWhole) return []
      const place = { row: endRow + 1 + at, column }
      // A date looks as those above it: other countries would read "1/2/2027" below "30/12/2026" otherwise.
      const isDate = isDateFormat(found?.style.numberFormat) && isDateFormat(cell.style.numberFormat)
      const numberFormat = isDate ? undefined : found?.style.numberFormat
      const style = { ...styleEditOf(cell.style), ...(numberFormat && { numberFormat }) }
      const content = hasFormula && !found ? copied(cell, above, place) : undefined
      return [{ ...place, ...(Object.keys(style).length > 0 && { style }), ...(content && { content }) }]
    })
  })
}

function withGrownTable(book: Book, workbook: Workbook, sheet: Sheet, table: SheetTable, count: number): Workbook {
  const { range, added } = table
  const longer = (area: CellArea): CellArea => (coversRows(area, range) ? { ...area, endRow: area.endRow + count } : area)
  const tables = book.feature(sheet, 'tables')
  const grown: SheetTable = { ...table, range: longer(range), ...(!added && { hasNewRange: true }) }
  const isCovered = ({ ranges }: { ranges: readonly CellArea[] }): boolean => ranges.some(area => coversRows(area, range))
  const lengthened = <Rule extends { ranges: CellArea[] }>(rule: Rule): Rule => ({ ...rule, ranges: rule.ranges.map(longer) })
  let next = withFeature(workbook, sheet.id, 'tables', tables.with(tables.indexOf(table), grown))
  // Rules of newer programs stay as the file has them, and so do bars: most of them are such ones.
  const formats = book.feature(sheet, 'conditionalFormats')
  const isOwn = ({ ruleType }: FormatRule): boolean => ruleType !== 'dataBar'
  if (formats.some(rule => isOwn(rule) && isCovered(rule)))
    next = withFeature(
      next,
      sheet.id,
      'conditionalFormats',
      formats.map(rule => (isOwn(rule) ? lengthened(rule) : rule)),
    )
  const allowed = book.feature(sheet, 'validation')
  if (allowed.some(isCovered) && !allowed.some(({ isExtended }) => isExtended))
    next = withFeature(next, sheet.id, 'validation', allowed.map(lengthened))
  return next
}

/** With or without the header. */
function coversRows({ startRow, endRow, startColumn, endColumn }: CellArea, table: CellArea): boolean {
  const isInside = startColumn >= table.startColumn && endColumn <= table.endColumn
  return isInside && endRow === table.endRow && (startRow === table.startRow || startRow === table.startRow + 1)
}

/** Sums of a whole column go on to be that. */
function grownFormula(formula: string, home: Sheet, sheet: Sheet, table: CellArea, count: number): string {
  const end = String(table.endRow + 1)
  return withReferences(formula, ({ sheetName = home.name, area }, written) => {
    const isColumn = sheetName.toLowerCase() === sheet.name.toLowerCase() && coversRows(area, table) && written.endsWith(end)
    return isColumn ? `${written.slice(0, -end.length)}${table.endRow + 1 + count}` : written
  })
}
