// What follows from a change of cells, whoever has made it. Formulas name sheets and tables as files do. Columns of tables are called what their
// headers say, in all formulas too, and each header is a text of its own.

import { formatValue, type FormatSettings } from '../../../main/xlsx/number-format'
import { columnNamesFor } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { writingInFile } from '../formula/written-formula'
import { CellMap } from '../model/cell-map'
import { editCells, type CellEdit } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import { withStep } from '../model/edits/lines'
import { contains } from '../model/selection'
import type { Sheet, Workbook } from '../model/workbook'

/** `book` has the workbook after the change. */
export function withSettledFormulas(book: Book, before: Workbook, format: FormatSettings): Workbook {
  let next = book.workbook
  const inFile = writingInFile(book)
  for (const sheet of book.workbook.sheets) {
    const old = before.sheets.find(({ id }) => id === sheet.id)?.cells ?? CellMap.EMPTY
    if (old === sheet.cells) continue
    const tables = book.feature(sheet, 'tables')
    const headerRows = new Set(tables.map(({ range }) => sheet.rows.idAt(range.startRow)))
    const [formulas, changedHeaders]: [CellEdit[], Set<string>] = [[], new Set()]
    for (const { row: rowId, column: columnId, value, old: was } of sheet.cells.changesSince(old)) {
      const content = value?.content
      if (content === was?.content) continue
      if (headerRows.has(rowId)) changedHeaders.add(`${rowId},${columnId}`)
      // Others are as they were written before something was renamed.
      if (content?.formula?.steps !== book.workbook.steps.length) continue
      const [row, column] = [sheet.rows.placeOf(rowId), sheet.columns.placeOf(columnId)]
      if (row === undefined || column === undefined) continue
      const text = inFile(content.formula.text, sheet, { row, column })
      if (text !== content.formula.text) formulas.push({ row, column, content: { ...content, formula: { ...content.formula, text } } })
    }
    if (formulas.length > 0) next = editCells(next, sheet.id, formulas)
    if (changedHeaders.size > 0) next = withHeaders(book, next, sheet, changedHeaders, format)
  }
  return next
}

function withHeaders(book: Book, workbook: Workbook, sheet: Sheet, changed: ReadonlySet<string>, format: FormatSettings): Workbook {
  let next = workbook
  const tables = book.feature(sheet, 'tables')
  const named = tables.map(table => {
    const { name, columns, range, headerRowCount, added } = table
    if (name === undefined || !columns || headerRowCount === 0) return table
    const rowId = sheet.rows.idAt(range.startRow)
    const ids = columns.map((_, at) => sheet.columns.idAt(range.startColumn + at))
    if (!ids.some(id => changed.has(`${rowId},${id}`))) return table
    const contents = ids.map(id => (changed.has(`${rowId},${id}`) ? sheet.cells.get(rowId, id)?.content : undefined))
    const headers = contents.map((content, at) => {
      // Nobody knows yet what a formula will say.
      if (columns[at] && (!content || content.formula)) return columns[at]
      const { value, style } = book.cellOf(sheet, rowId, ids[at]!)
      return typeof value === 'string' ? value : formatValue(value, style.numberFormat, format).trim()
    })
    const names = columnNamesFor(headers, columns)
    const edits = names.flatMap((value, at): CellEdit[] => {
      const isThere = contents[at] ? contents[at].value === value || contents[at].formula !== undefined : value === headers[at]
      return isThere ? [] : [{ row: range.startRow, column: range.startColumn + at, content: { value } }]
    })
    if (edits.length > 0) next = editCells(next, sheet.id, edits)
    const stored = added ? [] : (book.fileSheet(sheet)?.record.tables ?? [])
    for (const isInFile of [true, false]) {
      // New columns have no old name in the file, by which a save could find them in formulas.
      const isOf = (at: number): boolean => stored.some(one => contains(one.range, { row: rowId, column: ids[at]! })) === isInFile
      const renamed = columns.flatMap((old, at) => (old === '' || old === names[at] || !isOf(at) ? [] : [[old, names[at]!] as const]))
      if (renamed.length > 0) next = withStep(next, { kind: 'columns', table: name, names: renamed, isInFile })
    }
    if (added) return { ...table, columns: names, added: { ...added, columnNames: names } }
    const hasNewColumns = columns.some((old, at) => old === '' && names[at] !== '')
    return { ...table, columns: names, ...(hasNewColumns && { hasNewRange: true as const }) }
  })
  return named.every((table, at) => table === tables[at]) ? next : withFeature(next, sheet.id, 'tables', named)
}
