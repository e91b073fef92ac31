/*
 * Runs a table of cell changes, from copying and cutting to filling and inserting rows, and
 * compares where a conditional format and a list of allowed values end up. Every case opens a new
 * editor on a small workbook with the sheets List and Other, and both rules are added by an edit
 * before the change runs. Afterwards the rules of all sheets are written out as short texts of
 * name, ranges and formulas. One desk, opened before the first case and disposed of after the
 * last, serves them all.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DataValidationRecord } from '../../../main/xlsx/contract'
import { parseA1Area } from '../../../main/xlsx/package'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import type { SheetsEditor } from '../editor/sheets-editor'
import { areasText } from '../formula/cell-ranges'
import { withFeature } from '../model/edits/features'
import { insertLines } from '../model/edits/lines'
import type { FormatRule } from '../model/features/rules/format-rule'
import { copyCells, pasteCopied } from './clipboard'
import { fillArea, fillFromEdge } from './fill'
import { insertIntoLists } from './rows-columns'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

/**
 * The formula is told for C2, the first cell of the range. Its column is fixed and its row is
 * free, so for C4 it reads $B4. A row copied above the list makes C1 the first cell, and the same
 * rule then reads $B1.
 */
const overdue: FormatRule = {
  ranges: [parseA1Area('C2:C4')!],
  ruleType: 'expression',
  formulas: ['$B2<$F$1'],
  priority: 1,
  percent: false,
  bottom: false,
  cfvos: [],
  colors: [],
  iconReverse: false,
  showValue: true,
  look: { fillColor: '#ffc7ce' },
}
/**
 * Both ends of the offered cells are absolute, so the formula reads the same from every row. On
 * another sheet it needs the name of its own: List!$H$1:$H$3.
 */
const lawyers: DataValidationRecord = {
  ranges: [parseA1Area('A2:A4')!],
  ruleType: 'list',
  formulas: ['$H$1:$H$3'],
  allowBlank: true,
  suppressDropdown: false,
  showInputMessage: true,
  showErrorMessage: true,
}

function select(editor: SheetsEditor, reference: string): void {
  const area = parseA1Area(reference)!
  editor.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
}

/**
 * Formats come before allowed values, and List before Other: the expected texts rely on this
 * order. A sheet without rules adds nothing.
 */
function rulesOf({ book, snapshot }: SheetsEditor): string[] {
  return snapshot.workbook.sheets.flatMap(sheet =>
    [...book.feature(sheet, 'conditionalFormats'), ...book.feature(sheet, 'validation')].map(
      ({ ranges, formulas }) => `${sheet.name} ${areasText(ranges)}: ${formulas.join()}`,
    ),
  )
}

/**
 * Gives back a function, because the table of cases is built before there is an editor.
 */
const paste =
  (from: string, to: string, isCut = false) =>
  async (editor: SheetsEditor): Promise<void> => {
    select(editor, from)
    const { copied } = (await copyCells(editor, isCut))!
    select(editor, to)
    await pasteCopied(editor, copied)
  }

// The moved list shows what follows and what stays: A1:C4 goes ten rows down and eleven columns
// across, so $B2 becomes $M12, but $F$1 lies outside the moved cells and is kept.
test.each<[string, (editor: SheetsEditor) => Promise<void>, string[]]>([
  ['a row copied below its list', paste('A3:C3', 'A5'), ['List C2:C5: $B2<$F$1', 'List A2:A5: $H$1:$H$3']],
  ['a row copied onto another one', paste('A3:C3', 'A4'), ['List C2:C4: $B2<$F$1', 'List A2:A4: $H$1:$H$3']],
  ['a row copied into several, elsewhere', paste('A3:C3', 'A7:A8'), ['List C2:C4, C7:C8: $B2<$F$1', 'List A2:A4, A7:A8: $H$1:$H$3']],
  ['cells without rules copied into a list', paste('D2:F2', 'A3'), ['List C2:C4: $B2<$F$1', 'List A2:A4: $H$1:$H$3']],
  ['a row copied above its list', paste('A3:C3', 'A1'), ['List C1, C2:C4: $B1<$F$1', 'List A1, A2:A4: $H$1:$H$3']],
  [
    'a row that another one was inserted above meanwhile',
    async editor => {
      select(editor, 'A4:C4')
      const { copied } = (await copyCells(editor, false))!
      editor.edit(workbook => insertLines(workbook, editor.sheet.id, 'rows', 0, 1))
      select(editor, 'A6')
      await pasteCopied(editor, copied)
    },
    ['List C3:C6: $B3<$F$2', 'List A3:A6: $H$2:$H$4'],
  ],
  [
    'a list copied to another sheet',
    async editor => {
      select(editor, 'A1:C4')
      const { copied } = (await copyCells(editor, false))!
      editor.showSheet(editor.snapshot.workbook.sheets[1]!.id)
      select(editor, 'B1')
      await pasteCopied(editor, copied)
      // Pasting once more over the same cells must leave one rule of each kind there.
      select(editor, 'B1')
      await pasteCopied(editor, copied)
    },
    ['List C2:C4: $B2<$F$1', 'List A2:A4: $H$1:$H$3', 'Other D2:D4: $B2<$F$1', 'Other B2:B4: List!$H$1:$H$3'],
  ],
  ['a list that is moved', paste('A1:C4', 'L11', true), ['List N12:N14: $M12<$F$1', 'List L12:L14: $H$1:$H$3']],
  ['a row moved below its list', paste('A4:C4', 'A9', true), ['List C2:C3, C9: $B2<$F$1', 'List A2:A3, A9: $H$1:$H$3']],
  ['a row moved within its list', paste('A2:C2', 'A4', true), ['List C2:C4: $B2<$F$1', 'List A2:A4: $H$1:$H$3']],
  [
    'a row continued below',
    editor => fillArea(editor, parseA1Area('A4:C4')!, parseA1Area('A4:C6')!, false),
    ['List C2:C6: $B2<$F$1', 'List A2:A6: $H$1:$H$3'],
  ],
  [
    'a row inserted below its list',
    async editor => {
      select(editor, 'B5:B6')
      await insertIntoLists(editor, 'rows')
    },
    ['List C2:C6: $B2<$F$1', 'List A2:A6: $H$1:$H$3'],
  ],
  [
    'a cell filled from the one above',
    async editor => {
      // Column A alone is filled, so the allowed values reach A5 while the format still ends at
      // C4.
      select(editor, 'A5')
      await fillFromEdge(editor, 'row')
    },
    ['List C2:C4: $B2<$F$1', 'List A2:A5: $H$1:$H$3'],
  ],
])('conditional formats and allowed values go along with %s', async (_, change, expected) => {
  const row = (at: number): string => `<row r="${at}"><c r="A${at}"><v>1</v></c><c r="B${at}"><v>2</v></c><c r="C${at}"><v>3</v></c></row>`
  const path = desk.file('list.xlsx', await buildXlsx({ sheets: { List: [1, 2, 3, 4].map(row).join(''), Other: '' } }))
  const editor = await openSheetsEditor(desk, path)
  editor.edit(workbook => {
    // The second change builds on the result of the first; starting from `workbook` again would
    // lose the formats.
    const colored = withFeature(workbook, editor.sheet.id, 'conditionalFormats', [overdue])
    return withFeature(colored, editor.sheet.id, 'validation', [lawyers])
  })
  await change(editor)
  expect(rulesOf(editor)).toEqual(expected)
  editor.close()
})
