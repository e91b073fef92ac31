import { expect, test } from 'vitest'
import { applyProtectedRanges, applySheetProtection, applyWorkbookProtection } from '.'

const sheet = (after: string): string => `<worksheet><sheetData/>${after}</worksheet>`
const book = (before: string): string => `<workbook>${before}<bookViews/><sheets/></workbook>`
/** Written by the program that most people have, before the protection. */
const PATH = '<mc:AlternateContent><mc:Choice Requires="x15"><x15ac:absPath url="C:"/></mc:Choice></mc:AlternateContent><xr:revisionPtr/>'
const NEW = '<sheetProtection sheet="1" objects="1" scenarios="1"/>'

test('a sheet is protected and opened again, with what its protection allows', () => {
  for (const [before, isProtected, after] of [
    ['<autoFilter/>', true, `${NEW}<autoFilter/>`],
    ['<sheetProtection sheet="0" sort="0"/>', true, '<sheetProtection sheet="1" sort="0"/>'],
    ['<sheetProtection sort="0"></sheetProtection>', true, '<sheetProtection sort="0" sheet="1"></sheetProtection>'],
    ['<sheetProtection sheet="true"/>', true, '<sheetProtection sheet="true"/>'],
    [NEW, false, ''],
    ['', false, ''],
  ] as const) {
    expect(applySheetProtection(sheet(before), isProtected)).toBe(sheet(after))
  }
})

test('the structure of a workbook is locked and unlocked beside other locks', () => {
  for (const [before, lock, after] of [
    ['', true, '<workbookProtection lockStructure="1"/>'],
    [`<workbookPr/>${PATH}`, true, `<workbookPr/>${PATH}<workbookProtection lockStructure="1"/>`],
    ['<workbookProtection lockWindows="1" lockStructure="0"/>', true, '<workbookProtection lockWindows="1" lockStructure="1"/>'],
    ['<workbookProtection lockWindows="1" lockStructure="1"/>', false, '<workbookProtection lockWindows="1"/>'],
    ['<workbookProtection lockStructure="1"/>', false, ''],
  ] as const) {
    expect(applyWorkbookProtection(book(before), lock)).toBe(book(after))
  }
})

test('ranges that stay open replace those before, behind the protection', () => {
  const ranges = [{ name: 'R & D', sqref: 'A1:B2 D4' }]
  const written = '<protectedRanges><protectedRange sqref="A1:B2 D4" name="R &amp; D"/></protectedRanges>'
  expect(applyProtectedRanges(sheet(`${NEW}<autoFilter/>`), ranges)).toBe(sheet(`${NEW}${written}<autoFilter/>`))
  expect(applyProtectedRanges(sheet(written), [])).toBe(sheet(''))
})

test('what a password guards stays closed', () => {
  const guarded = '<protectedRanges><protectedRange securityDescriptor="x"/></protectedRanges>'
  for (const [edit, message] of [
    [() => applySheetProtection(sheet('<sheetProtection sheet="1" hashValue="x"/>'), false), 'This sheet is protected with a password'],
    [() => applyWorkbookProtection(book('<workbookProtection workbookPassword="x"/>'), false), 'structure is protected with a password'],
    [() => applyProtectedRanges(sheet(guarded), []), 'password- or permission-protected edit ranges'],
  ] as const) {
    expect(edit).toThrow(message)
  }
})
