// Sheets as a whole: new ones, copies, and which of them is shown.

import type { SheetsEditor } from '../editor/sheets-editor'
import { addSheet, blankSheet, duplicateSheet, freeSheetName, hideSheet, ownFollower, removeSheet } from '../model/edits/sheets'
import { sheetOf, type Sheet } from '../model/workbook'
import { definedNames } from '../formula/defined-names'
import { FIRST_CELL } from '../model/selection'
import { withoutSheetNamed } from './rewritten-formulas'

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
export function copySheet(editor: SheetsEditor, original: Sheet, nameOf: NameOf): void {
  const { id } = original
  const copy = { id: newId(), name: freeSheetName(editor.snapshot.workbook, nameOf, 2), tables: copiedTableNames(editor, id) }
  const names = definedNames(editor.book)
  const { formula } = ownFollower(original, copy)
  const own = names.flatMap(name => (name.sheetId === id ? { ...name, sheetId: copy.id, formula: formula(name.formula) } : []))
  editor.edit(workbook => ({ ...duplicateSheet(workbook, id, copy), ...(own.length > 0 && { names: [...names, ...own] }) }), {
    sheetId: copy.id,
    selection: FIRST_CELL,
  })
}

/** Formulas know tables by their names, which no two in a workbook may share. */
function copiedTableNames({ book }: SheetsEditor, sheetId: string): Map<string, string> {
  const namesOn = (sheet: Sheet): string[] => book.feature(sheet, 'tables').flatMap(({ name }) => name ?? [])
  const { sheets } = book.workbook
  const taken = new Set([...sheets.flatMap(namesOn), ...definedNames(book).map(({ name }) => name)].map(name => name.toLowerCase()))
  return new Map(
    namesOn(sheetOf(book.workbook, sheetId)).map(old => {
      const base = old.replace(/_\d+$/, '').slice(0, 240)
      let number = 2
      while (taken.has(`${base}_${number}`.toLowerCase())) number++
      taken.add(`${base}_${number}`.toLowerCase())
      return [old, `${base}_${number}`]
    }),
  )
}

/** The file's part is copied, and some parts cannot be. With a table that has left the sheet, its formulas would come to read the copy's. */
export function canCopySheet({ book }: SheetsEditor, sheet: Sheet): boolean {
  const { pivotTables = [], tables = [] } = book.fileSheet(sheet)?.record ?? {}
  return (
    pivotTables.length === 0 && (sheet.features.tables === undefined || tables.every(({ name }) => name === undefined || isOn(sheet, name)))
  )
}

function isOn({ id, features: { tables = [] }, tableNames }: Sheet, nameInFile: string): boolean {
  const own = tableNames?.[nameInFile] ?? nameInFile
  return tables.some(({ name, moved }) => name === own && (!moved || moved.homeId === id))
}

export async function deleteSheet(editor: SheetsEditor, sheet: Sheet): Promise<void> {
  const unnamed = await withoutSheetNamed(editor, sheet)
  editor.edit(workbook => removeSheet(unnamed(workbook), sheet.id), viewWithout(editor, sheet))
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
