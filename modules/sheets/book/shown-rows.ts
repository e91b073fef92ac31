// Which rows were hidden and shown since the file was opened, as a save would write them: some totals count only rows that are shown.

import type { WorkbookShownRows } from '../../../main/xlsx/contract'
import { rowVisibility } from '../model/save-request'
import type { Sheet, Workbook } from '../model/workbook'
import type { Book } from './book'

type Span = WorkbookShownRows['rows'][number]

/** Spans that are told again with each request. */
const MOST_SPANS = 5_000

/** Whether one sheet shows the same rows as before. */
export function showsAlike(old: Sheet | undefined, { rowLooks, features }: Sheet): boolean {
  return old?.rowLooks === rowLooks && old.features.filter === features.filter && old.features.tables === features.tables
}

/** Undefined where only a draft can tell. */
export function rowsShownSince(inFile: Workbook, book: Book): WorkbookShownRows[] | undefined {
  const { workbook } = book
  const changed = workbook.sheets.filter(
    sheet =>
      !showsAlike(
        inFile.sheets.find(({ id }) => id === sheet.id),
        sheet,
      ),
  )
  const shown = changed.map(sheet => shownRowsOf(sheet, book))
  const count = shown.reduce((sum, one) => sum + (one?.rows.length ?? 0), 0)
  return count > MOST_SPANS || shown.includes(undefined) ? undefined : (shown as WorkbookShownRows[])
}

function shownRowsOf(sheet: Sheet, book: Book): WorkbookShownRows | undefined {
  const isFiltered = isFilteredNow(sheet, book)
  if (isFiltered === undefined) return undefined
  const { structuralOps, filterStates } = rowVisibility(sheet, book.workbook, book.file)
  const rows = structuralOps.flatMap((op): Span[] =>
    op.kind === 'set-rows-hidden' ? [{ start: op.start, end: op.end, isHidden: op.hidden }] : [],
  )
  for (const { visibilityRange, hiddenRows } of filterStates) {
    // The first row holds the headers.
    if (visibilityRange.endRow > visibilityRange.startRow)
      rows.push({ start: visibilityRange.startRow + 1, end: visibilityRange.endRow, isHidden: false })
    for (const row of hiddenRows) {
      const last = rows.at(-1)
      if (row <= visibilityRange.startRow) continue
      if (last?.isHidden && last.end === row - 1) last.end = row
      else rows.push({ start: row, end: row, isHidden: true })
    }
  }
  return { sheetId: sheet.id, rows, isFiltered }
}

/** Whether any filter has conditions. Of that of a sheet in the file nobody here knows it. */
function isFilteredNow(sheet: Sheet, book: Book): boolean | undefined {
  const own = book.feature(sheet, 'filter')
  const ofTables = book
    .feature(sheet, 'tables')
    .some(({ hasFilter, conditions, isFiltered }) =>
      conditions ? hasFilter === true && conditions.columns.length > 0 : isFiltered === true,
    )
  if (ofTables || !own) return ofTables
  return own.conditions && own.conditions.columns.length > 0
}
