/*
 * Checks that typed cells gain their sheet's name and dollar signs, using a bare workbook of two
 * sheets.
 */
import { expect, test } from 'vitest'
import type { Book } from '../book/book'
import { blankSheet } from '../model/edits/sheets'
import { withFixedCells } from './cell-ranges'

test('typed cells are held fast, and whatever else was typed stays as it is', () => {
  const sheets = [blankSheet('1', 'Jan'), blankSheet('2', 'My lists')]
  const book = { workbook: { sheets, steps: [] }, sheet: (id: string) => sheets.find(sheet => sheet.id === id)! } as unknown as Book
  // "=b2, C:C" names no sheet, so both get Jan, the home sheet. One dollar sign anywhere leaves
  // the whole text untouched.
  for (const [typed, expected] of [
    ["'My lists'!A1:A3", "'My lists'!$A$1:$A$3"],
    ['=b2, C:C', 'Jan!$B$2,Jan!$C:$C'],
    ["'My lists'!A$1:A$3", "'My lists'!A$1:A$3"],
    ['Rates', 'Rates'],
    ['INDIRECT(A1)', 'INDIRECT(A1)'],
    ['', ''],
  ] as const)
    expect(withFixedCells(book, '1', typed), typed).toBe(expected)
})
