// A table takes in what is entered directly below it, with all that its rows have: looks, formulas and allowed values. Whoever reads whole
// columns of it, such as a sum, a chart or a list of choices, reads the new row too.

import type { CellArea } from '../../../../main/xlsx/contract'
import { overlaps, parseA1Area } from '../../../../main/xlsx/package'
import type { Book } from '../../book/book'
import { readEntered, type EnteredCell } from '../../book/read-cells'
import { styleEditOf } from '../../book/styles'
import { copiedContent } from '../../editing/fill'
import { loadSources, rewrittenFormulas, withFormulas, withRewrittenSources } from '../../editing/rewritten-formulas'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { withReferences } from '../../formula/references'
import { editCells, type CellEdit } from '../../model/edits/cells'
import { withFeature } from '../../model/edits/features'
import type { Place } from '../../model/steps'
import type { Sheet, Workbook } from '../../model/workbook'
import { contains } from '../../model/selection'
import type { SheetTable } from '../../model/features/tables'

/** What people write before the sum of a list. */
const TOTAL = /^(?:sub-?)?(?:tota(?:l|ls|le|al)|sum|soma|suma|summe|somme|gesamt)\s*:?$/i

/** A step of its own, so that it can be taken back alone. */
export async function growTable(editor: SheetsEditor, { row, column, content }: CellEdit): Promise<void> {
  const { book } = editor
  const { sheetId } = editor.snapshot
  if (!content || content.value === null || content.formula || TOTAL.test(String(content.value).trim())) return
  for (let isFirst = true; ; isFirst = false) {
    const { workbook } = book
    const sheet = book.sheet(sheetId)
    const table = tableAbove(book, sheet, { row, column })
    if (!table) return
    const rows = await lastRows(book, sheet, table.range)
    // What comes into the other cells later belongs to the same row.
    if (isFirst && rows[2]!.size > 1) return
    const grown = (formula: string, home: Sheet): string => grownFormula(formula, home, sheet, table.range)
    const following = await rewrittenFormulas(editor, (formula, home, place) =>
      home === sheet && contains(table.range, place) ? formula : grown(formula, home),
    )
    await loadSources(book)
    // Who has gone on typing keeps that.
    if (book.workbook !== workbook) continue
    const edits = newCells(workbook, sheet, table.range, rows)
    return editor.edit(now => {
      const filled = withFormulas(editCells(now, sheetId, edits), following)
      return withRewrittenSources(book, withGrownTable(book, filled, sheet, table), grown)
    })
  }
}

/** Undefined also where the next row is somebody else's. */
function tableAbove(book: Book, sheet: Sheet, { row, column }: Place): SheetTable | undefined {
  const tables = book.feature(sheet, 'tables')
  const table = tables.find(
    ({ name, range, totalsRowCount = 0 }) =>
      name !== undefined && totalsRowCount === 0 && range.endRow + 1 === row && column >= range.startColumn && column <= range.endColumn,
  )
  if (!table || book.feature(sheet, 'isProtected')) return undefined
  const next = { ...table.range, startRow: row, endRow: row }
  const filter = book.feature(sheet, 'filter')
  const others = [
    ...tables.map(({ range }) => range),
    ...book.feature(sheet, 'merges'),
    ...book.feature(sheet, 'pivotTables').flatMap(({ record }) => parseA1Area(record.outputRef) ?? []),
    ...(filter ? [filter.range] : []),
  ]
  return others.some(area => overlaps(area, next)) ? undefined : table
}

/** The last two of the table and the one below, by their columns. Of the latter only cells that hold something. */
async function lastRows(book: Book, sheet: Sheet, range: CellArea): Promise<Map<number, EnteredCell>[]> {
  const rows = [new Map<number, EnteredCell>(), new Map<number, EnteredCell>(), new Map<number, EnteredCell>()]
  const first = range.endRow - 1
  for await (const { row, cells } of readEntered(book, sheet, { ...range, startRow: first, endRow: first + 2 })) {
    for (const { column, cell } of cells) {
      if (row < first + 2 || cell.value !== null || cell.formula) rows[row - first]!.set(column, cell)
    }
  }
  return rows
}

/** As the row above looks, with the formulas that a column has in its last two rows. */
function newCells(
  workbook: Workbook,
  { id }: Sheet,
  { startRow, endRow }: CellArea,
  [before, last, next]: readonly Map<number, EnteredCell>[],
): CellEdit[] {
  const copied = (cell: EnteredCell, from: Place, to: Place): CellEdit['content'] => copiedContent(workbook, id, cell, from, to)
  return Array.from(last!, ([column, cell]): CellEdit => {
    const [above, place] = [
      { row: endRow, column },
      { row: endRow + 1, column },
    ]
    const { numberFormat } = next!.get(column)?.style ?? {}
    const style = { ...styleEditOf(cell.style), ...(numberFormat && { numberFormat }) }
    const older = before!.get(column)
    const isSame =
      older?.formula && copied(older, { row: endRow - 1, column }, above)?.formula?.text === copied(cell, above, above)?.formula?.text
    const isFilled = cell.formula && !next!.has(column) && (isSame || endRow === startRow + 1)
    return { ...place, ...(Object.keys(style).length > 0 && { style }), ...(isFilled && { content: copied(cell, above, place) }) }
  })
}

function withGrownTable(book: Book, workbook: Workbook, sheet: Sheet, table: SheetTable): Workbook {
  const { range, added } = table
  const grow = (area: CellArea): CellArea => (coversRows(area, range) ? { ...area, endRow: area.endRow + 1 } : area)
  const tables = book.feature(sheet, 'tables')
  const grown: SheetTable = { ...table, range: grow(range), ...(!added && { hasNewRange: true }) }
  const next = withFeature(workbook, sheet.id, 'tables', tables.with(tables.indexOf(table), grown))
  const rules = book.feature(sheet, 'validation')
  const areCovered = rules.some(({ ranges }) => ranges.some(area => coversRows(area, range)))
  // Those of newer programs stay as the file has them.
  if (!areCovered || rules.some(({ isExtended }) => isExtended)) return next
  return withFeature(
    next,
    sheet.id,
    'validation',
    rules.map(rule => ({ ...rule, ranges: rule.ranges.map(grow) })),
  )
}

/** With or without the header. */
function coversRows({ startRow, endRow, startColumn, endColumn }: CellArea, table: CellArea): boolean {
  const isInside = startColumn >= table.startColumn && endColumn <= table.endColumn
  return isInside && endRow === table.endRow && (startRow === table.startRow || startRow === table.startRow + 1)
}

/** Sums of a whole column go on to be that. */
function grownFormula(formula: string, home: Sheet, sheet: Sheet, table: CellArea): string {
  const end = String(table.endRow + 1)
  return withReferences(formula, ({ sheetName = home.name, area }, written) => {
    const isColumn = sheetName.toLowerCase() === sheet.name.toLowerCase() && coversRows(area, table) && written.endsWith(end)
    return isColumn ? `${written.slice(0, -end.length)}${table.endRow + 2}` : written
  })
}
