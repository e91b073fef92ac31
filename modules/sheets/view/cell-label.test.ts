/*
 * Drives the label a screen reader gets through four cells of a small workbook, on a fake desk and
 * editor. A3 takes Client from the top rather than Ana just above it, while B3 skips the number 10
 * and takes Fee. Row 4 is missing, and that gap leaves A5 without a heading.
 */
import { expect, test } from 'vitest'
import { openSheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import { cellLabel } from './cell-label'

test('a cell is heard with the heading of its column, and not with its neighbour', async () => {
  const desk = await openSheetsDesk()
  try {
    const text = (address: string, words: string): string => `<c r="${address}" t="inlineStr"><is><t>${words}</t></is></c>`
    const rows = [
      `<row r="1">${text('A1', 'Client')}${text('B1', 'Fee')}</row>`,
      `<row r="2">${text('A2', 'Ana')}<c r="B2"><v>10</v></c></row>`,
      `<row r="3">${text('A3', 'Rui')}<c r="B3"><v>20</v></c></row>`,
      `<row r="5">${text('A5', 'Paid')}</row>`,
    ]
    const editor = await openSheetsEditor(desk, desk.file('fees.xlsx', await buildXlsx({ sheets: { Fees: rows.join('') } })))
    for (const [address, label] of [
      ['A1', 'Client, A1'],
      ['A3', 'Rui, Client, A3'],
      ['B3', '20, Fee, B3'],
      ['A5', 'Paid, A5'],
    ] as const) {
      const area = parseA1Area(address)!
      editor.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
      // Cells not read yet count as no heading, so the label is polled: a try takes it first, then
      // requests cells for the next.
      const heard = (): string => {
        const told = cellLabel(editor, key => key)
        editor.file.cells.request()
        return told
      }
      await expect.poll(heard).toBe(label)
    }
  } finally {
    await desk.dispose()
  }
})
