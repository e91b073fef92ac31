// Where a typed address or name leads.

import { WEB_AND_MAIL } from '../../../common'
import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { cellsOfName } from '../features/names/defined-names'
import { showMessage } from '../../../page/ui'
import { openLink } from '../../shared'
import { linkAt, linkFormulaAt, wholeAddress } from '../features/links/links'
import type { Place } from '../model/steps'
import { withMergedCells, type Selection } from '../selection/selection'
import type { Desk } from './desk'

/** "B5", "B5:C9", "Sheet!A1", a defined name or a table. False when there is nothing of the kind. */
export function goToName({ editor }: Pick<Desk, 'editor'>, typed: string): boolean {
  const cells = cellsOfName(editor.book, typed, editor.snapshot.sheetId)
  return cells !== undefined && select(editor, cells.sheetId, cells.area)
}

/** False for a cell that leads nowhere. */
export function followLink(desk: Desk, place: Place): boolean {
  const { book, sheet } = desk.editor
  const target = linkAt(book, sheet, place)
  const formula = target === undefined ? linkFormulaAt(book, sheet, place) : undefined
  if (target !== undefined) openTarget(desk, target)
  else if (formula !== undefined) {
    const asked = desk.editor.calculation.ask({ sheetId: sheet.id, row: place.row, formula })
    void asked.then(address => openTarget(desk, String(address ?? '')))
  }
  return target !== undefined || formula !== undefined
}

function openTarget(desk: Desk, target: string): void {
  if (/^[^#]/.test(target)) openLink(wholeAddress(target) ?? target, desk.t, WEB_AND_MAIL)
  else if (!goToName(desk, target.slice(1))) showMessage(desk.t('notFound'))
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
