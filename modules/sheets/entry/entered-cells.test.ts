/*
 * Checks which cells an entry for the whole selection reaches and what each of them receives. The
 * sheet has a single filled cell, B2, so its used part is A1 to B2, and selections of whole
 * columns must shrink to that.
 */
import { expect, test } from 'vitest'
import { openSheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import { valueWriting } from '../../../main/xlsx/number-format'
import { toA1Address } from '../../../main/xlsx/package'
import { enteredCells } from './entered-cells'

test('an entry goes into all selected cells, counts from each of them, and of whole columns takes those that are used', async () => {
  const desk = await openSheetsDesk()
  try {
    const editor = await openSheetsEditor(
      desk,
      desk.file('a.xlsx', await buildXlsx({ sheets: { A: '<row r="2"><c r="B2"><v>1</v></c></row>' } })),
    )
    const { book, sheet } = editor
    // The edits come back as "address content", with the formula's text where there is one and the
    // value otherwise, so that one comparison covers places, order and content.
    const enter = (text: string, column: number, range: { startColumn: number; endColumn: number; endRow: number }): string[] => {
      const selection = { active: { row: 0, column }, ranges: [{ startRow: 0, ...range }] }
      const edits = enteredCells(
        book,
        { sheetId: sheet.id, selection },
        { text, runs: undefined, rules: valueWriting('en'), isForAll: true },
      )
      return edits.map(({ content, ...place }) => `${toA1Address(place.row, place.column)} ${content?.formula?.text ?? content?.value}`)
    }
    // Selected from the right: the first cell has no neighbour on that side.
    expect(enter('=B5*2', 2, { startColumn: 0, endColumn: 2, endRow: 0 })).toEqual(['A1 #REF!', 'B1 A5*2', 'C1 B5*2'])
    // Column A is empty itself, but B2 stretches the used part to row 2, hence A1 and A2.
    expect(enter('7', 0, { startColumn: 0, endColumn: 0, endRow: LAST_ROW })).toEqual(['A1 7', 'A2 7'])
    expect(enter('7', 0, { startColumn: 0, endColumn: LAST_COLUMN, endRow: LAST_ROW })).toEqual(['A1 7', 'B1 7', 'A2 7', 'B2 7'])
  } finally {
    // Runs after a failed expectation too, so the desk does not stay open.
    await desk.dispose()
  }
})
