// Where a typed address or name leads.

import { WEB_AND_MAIL } from '../../../common'
import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { cellsOfName } from '../formula/defined-names'
import { showMessage } from '../../../page/ui'
import { openLink } from '../../editor'
import { linkAt, linkFormulaAt, wholeAddress } from '../formula/links'
import type { Place } from '../model/steps'
import { namedCells } from '../formula/references'
import { readRanges, type SheetCells } from '../formula/cell-ranges'
import { formulaTokens } from '../formula/tokens'
import { withMergedCells, type Selection } from '../model/selection'
import type { Desk } from '../desk/desk'

/** "B5", "B5:C9", "Sheet!A1", a defined name, a table, or several ranges. False when there is nothing of the kind. */
export function goToName({ editor }: Pick<Desk, 'editor'>, typed: string): boolean {
  // Names are tried first; only text that is no name is read as ranges.
  const { book, snapshot } = editor
  const cells = cellsOfName(book, typed, snapshot.sheetId)
  if (cells) return select(editor, cells.sheetId, cells.area)
  // The range written last becomes the main one and gets the active cell. For A, B, C the turned
  // list gives C as first and B, A as others, and turning those back restores A, B.
  const [first, ...others] = readRanges(book, snapshot.sheetId, typed)?.toReversed() ?? []
  // A selection lies on one sheet, so ranges on several sheets are refused as a whole.
  if (!first || others.some(({ sheetId }) => sheetId !== first.sheetId)) return false
  const areas = others.map(({ area }) => area).toReversed()
  return select(editor, first.sheetId, first.area, areas)
}

/** Selects what the formula of the active cell reads, on the sheet of the first cells that it names. */
export function goToSources({ editor, t }: Pick<Desk, 'editor' | 't'>): void {
  const { book, sheet, snapshot } = editor
  const { formula } = book.cell(sheet, snapshot.selection.active)
  const text = formula ? `=${book.formula(sheet, formula)}` : ''
  const cells = namedCells(text).flatMap(({ sheetName = sheet.name, area }): SheetCells[] => {
    // The first sheet is meant by "Jan:Dec".
    const name = sheetName.split(':')[0]!.toLowerCase()
    // A sheet that the workbook does not have drops out here, together with its cells.
    const home = book.workbook.sheets.find(one => one.name.toLowerCase() === name)
    return home ? [{ sheetId: home.id, area }] : []
  })
  // Defined names count only when the formula names no cells directly. In that case areas below is
  // empty, and just the cells of the first name are selected.
  const names = formulaTokens(text).flatMap(({ from, to }) => cellsOfName(book, text.slice(from, to), sheet.id) ?? [])
  const [first] = cells.length > 0 ? cells : names
  if (!first) return showMessage(t('notFound'))
  const areas = cells.flatMap(({ sheetId, area }) => (sheetId === first.sheetId ? [area] : []))
  // The first area is passed on its own, so it is cut from the others. For =A1+B2+C3 the ranges
  // become B2, C3, A1, with A1 active.
  select(editor, first.sheetId, first.area, areas.slice(1))
}

/** False for a cell that leads nowhere. */
export function followLink(desk: Desk, place: Place): boolean {
  const { book, sheet } = desk.editor
  // A link kept for the cell goes before one that a formula makes. The formula's address is
  // calculated later, so true says that there is a link, not that its target was found.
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
  // Only a target that begins with a character other than # goes out of the workbook. The rest is
  // looked up as a place inside it, without its first character.
  if (/^[^#]/.test(target)) openLink(wholeAddress(target) ?? target, desk.t, WEB_AND_MAIL)
  else if (!goToName(desk, target.slice(1))) showMessage(desk.t('notFound'))
}

function select(editor: Desk['editor'], sheetId: string, area: CellArea, others: readonly CellArea[] = []): boolean {
  // An area may begin beyond the last row or column, and the active cell must still be on the
  // sheet. The main area comes last in the ranges, where lastRange and the pointer expect it.
  const selection: Selection = {
    active: { row: Math.min(area.startRow, LAST_ROW), column: Math.min(area.startColumn, LAST_COLUMN) },
    ranges: [...others, withMergedCells(area, editor.book.feature(editor.book.sheet(sheetId), 'merges'))],
  }
  if (sheetId !== editor.snapshot.sheetId) editor.showSheet(sheetId, selection)
  editor.select(selection)
  return true
}
