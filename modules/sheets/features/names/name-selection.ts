/*
 * Turns the last selected range into a fixed reference and appends it to the workbook's names,
 * without a sheetId, so that it holds everywhere.
 */
import { isValidName } from '../../../../main/xlsx/features/names'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { fixedReference } from '../../formula/cell-ranges'
import { definedNames, nameNow } from '../../formula/defined-names'
import { lastRange } from '../../model/selection'

/** Gives the selected cells a name. False when it is none, or taken. */
export function nameSelection(editor: SheetsEditor, name: string): boolean {
  const { book, snapshot } = editor
  const { sheetId, selection } = snapshot
  // nameNow looks from the current sheet; a name it finds there refuses the new one.
  if (!isValidName(name) || nameNow(book, name, sheetId)) return false
  const formula = fixedReference(book, { sheetId, area: lastRange(selection) })
  editor.edit(workbook => ({ ...workbook, names: [...definedNames(book), { name, formula }] }))
  return true
}
