// Sheets as a whole: new ones, copies, and which of them is shown.

import type { SheetsEditor } from '../editor/sheets-editor'
import { addSheet, blankSheet, duplicateSheet, freeSheetName, hideSheet, removeSheet } from '../model/edits/sheets'
import type { Sheet } from '../model/workbook'
import { definedNames } from '../formula/defined-names'
import { followerOf } from '../model/steps'
import { FIRST_CELL } from '../model/selection'
import { formulasWithout, withFormulas } from './rewritten-formulas'

type NameOf = (number: number) => string

export function isStructureLocked({ snapshot, file }: SheetsEditor): boolean {
  return snapshot.workbook.lockStructure ?? file.record.workbookProtection?.lockStructure ?? false
}

export function shownSheets({ snapshot }: SheetsEditor): Sheet[] {
  return snapshot.workbook.sheets.filter(({ isHidden }) => !isHidden)
}

/** Behind the one that is shown. */
export function insertSheet(editor: SheetsEditor, nameOf: NameOf): void {
  const { workbook, sheetId } = editor.snapshot
  const id = newId()
  const name = freeSheetName(workbook, nameOf, workbook.sheets.length + 1)
  const at = workbook.sheets.findIndex(sheet => sheet.id === sheetId) + 1
  editor.edit(now => addSheet(now, blankSheet(id, name), at), { sheetId: id, selection: FIRST_CELL })
}

/** With the names that only its formulas know. */
export function copySheet(editor: SheetsEditor, { id, name: original }: Sheet, nameOf: NameOf): void {
  const copyId = newId()
  const name = freeSheetName(editor.snapshot.workbook, nameOf, 2)
  const names = definedNames(editor.book)
  const { formula: renamed } = followerOf([{ kind: 'rename', from: original, to: name }], '')
  const own = names.flatMap(one => (one.sheetId === id ? { ...one, sheetId: copyId, formula: renamed(one.formula) } : []))
  editor.edit(workbook => ({ ...duplicateSheet(workbook, id, copyId, name), ...(own.length > 0 && { names: [...names, ...own] }) }), {
    sheetId: copyId,
    selection: FIRST_CELL,
  })
}

/** The file's part is copied, and some parts cannot be. */
export function canCopySheet({ book }: SheetsEditor, sheet: Sheet): boolean {
  const inFile = book.fileSheet(sheet)
  if (!inFile) return true
  const { tables, pivotTables } = inFile.record
  return tables.length + pivotTables.length === 0
}

export async function deleteSheet(editor: SheetsEditor, sheet: Sheet): Promise<void> {
  const orphans = await formulasWithout(editor, sheet, () => true)
  editor.edit(workbook => removeSheet(withFormulas(workbook, orphans), sheet.id), viewWithout(editor, sheet))
}

export function setSheetHidden(editor: SheetsEditor, sheet: Sheet, isHidden: boolean): void {
  const view = isHidden ? viewWithout(editor, sheet) : { sheetId: sheet.id, selection: FIRST_CELL }
  editor.edit(workbook => hideSheet(workbook, sheet.id, isHidden), view)
}

export function showNeighbour(editor: SheetsEditor, step: 1 | -1): void {
  const sheets = shownSheets(editor)
  const next = sheets[sheets.findIndex(({ id }) => id === editor.snapshot.sheetId) + step]
  if (next) editor.showSheet(next.id)
}

/** When the sheet that is shown goes, the one behind it is shown, or the last. */
function viewWithout(editor: SheetsEditor, { id }: Sheet): { sheetId?: string; selection?: typeof FIRST_CELL } {
  if (id !== editor.snapshot.sheetId) return {}
  const sheets = shownSheets(editor)
  const at = sheets.findIndex(sheet => sheet.id === id)
  return { sheetId: (sheets[at + 1] ?? sheets[at - 1])!.id, selection: FIRST_CELL }
}

function newId(): string {
  return `new-${crypto.randomUUID()}`
}
