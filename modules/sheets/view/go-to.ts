// Where a typed address or name leads.

import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { nameNow } from '../features/names/defined-names'
import { showMessage } from '../../../page/ui'
import { linkAt } from '../features/links/links'
import { namedCells } from '../formula/references'
import type { Place } from '../model/steps'
import { withMergedCells, type Selection } from '../selection/selection'
import type { Desk } from './desk'

/** "B5", "B5:C9", "Sheet!A1", a defined name or a table. False when there is nothing of the kind. */
export function goToName({ editor }: Pick<Desk, 'editor'>, typed: string): boolean {
  const { book } = editor
  const name = typed.trim()
  const defined = nameNow(book, name, editor.snapshot.sheetId)
  const table = book.workbook.sheets.flatMap(sheet =>
    book.feature(sheet, 'tables').flatMap(one => (one.name?.toLowerCase() === name.toLowerCase() ? { sheet, area: one.range } : [])),
  )[0]
  if (table) return select(editor, table.sheet.id, table.area)
  const [named, ...more] = namedCells(`=${defined?.formula ?? name}`)
  if (!named || more.length > 0 || (!defined && named.to !== name.length + 1)) return false
  const sheet =
    named.sheetName === undefined
      ? editor.sheet
      : book.workbook.sheets.find(one => one.name.toLowerCase() === named.sheetName!.toLowerCase())
  return sheet !== undefined && select(editor, sheet.id, named.area)
}

/** False for a cell that leads nowhere. */
export function followLink(desk: Desk, place: Place): boolean {
  const { book, sheet } = desk.editor
  const target = linkAt(book, sheet, place)
  if (target === undefined) return false
  // The program opens what is outside, and only what is safe.
  if (!target.startsWith('#')) window.open(target, '_blank', 'noopener')
  else if (!goToName(desk, target.slice(1))) showMessage(desk.t('notFound'))
  return true
}

function select(editor: Desk['editor'], sheetId: string, area: CellArea): boolean {
  const selection: Selection = {
    active: { row: Math.min(area.startRow, LAST_ROW), column: Math.min(area.startColumn, LAST_COLUMN) },
    ranges: [withMergedCells(area, editor.book.feature(editor.book.sheet(sheetId), 'merges'))],
  }
  if (sheetId !== editor.snapshot.sheetId) editor.showSheet(sheetId, selection)
  editor.select(selection)
  return true
}
