// Where cells lead to: a page outside, or cells of this workbook.

import type { Book } from '../../book/book'
import type { Place } from '../../model/steps'
import type { Sheet } from '../../model/workbook'
import { contains } from '../../selection/selection'

/** A target in this workbook begins with "#". */
export function linkAt(book: Book, sheet: Sheet, { row, column }: Place): string | undefined {
  const place = { row: sheet.rows.idAt(row), column: sheet.columns.idAt(column) }
  const changed = sheet.cells.get(place.row, place.column)?.link
  if (changed !== undefined) return changed ?? undefined
  return book.fileSheet(sheet)?.hyperlinks.find(({ range }) => contains(range, place))?.target
}
