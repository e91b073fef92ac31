import { randomUUID } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { SHEETS } from '../../../main/hosts/sheets/channels'
import type { WorkbookFile, WorkbookRangeResult } from '../../../main/xlsx/contract'
import { saveOf } from '../../../test/fakes/save-request'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { type Desk, documentsOf } from '../desk'
import { NEW, OLD, type Writer } from './writer'

const MANY_ROWS = 9_000

export const WORKBOOK_WRITERS: readonly Writer[] = [
  {
    name: 'a workbook',
    async begin(desk) {
      const { save } = await openTable(desk, 'fees.xlsx')
      return () => save(NEW)
    },
    find: findTables,
  },
  {
    // They come ahead of the save.
    name: 'a workbook with many changes',
    async begin(desk) {
      const { saveMany } = await openTable(desk, 'fees.xlsx')
      return () => saveMany(NEW)
    },
    find: findTables,
  },
  {
    name: 'unsaved work in a workbook',
    async begin(desk) {
      const { keep } = await openTable(desk, 'fees.xlsx')
      await keep(OLD)
      return () => keep(NEW)
    },
    find: findTables,
  },
  {
    name: 'a text file that is shown as a sheet',
    async begin(desk) {
      const { save } = await openTable(desk, 'fees.csv')
      return () => save(NEW)
    },
    find: findTables,
  },
]

async function openTable(desk: Desk, name: string) {
  const path = desk.path(name)
  const cell = `<c r="A1" t="inlineStr"><is><t>${OLD}</t></is></c>`
  writeFileSync(path, name.endsWith('.csv') ? `${OLD}\n` : await buildXlsx({ sheets: { Fees: `<row r="1">${cell}</row>` } }))
  const page = await desk.open('sheets', path)
  const { openWorkbook, save, writeRecoveryCopy, beginSaveEdits, addSaveEdits } = SHEETS.requests
  const file = (await desk.runtime.ask(page, openWorkbook)) as WorkbookFile
  const request = (value: string) => {
    const edits = [{ sheetId: file.sheets[0]!.id, row: 0, column: 0, writeValue: true, value }]
    return saveOf(file, { edits, ...(file.csvPath && { csvContent: value }) })
  }
  const { sessionId, sheets } = file
  return {
    keep: (value: string) => desk.runtime.ask(page, writeRecoveryCopy, request(value)),
    save: async (value: string) => Boolean(await desk.runtime.ask(page, save, request(value))),
    saveMany: async (value: string) => {
      const transfer = { sessionId, transferId: randomUUID() }
      const valueRows = Array.from({ length: MANY_ROWS }, (_, row) => ({ sheetId: sheets[0]!.id, row, column: 0, values: [value, row] }))
      await desk.runtime.ask(page, beginSaveEdits, { ...transfer, total: MANY_ROWS })
      await desk.runtime.ask(page, addSaveEdits, { ...transfer, seq: 0 }, Buffer.from(JSON.stringify({ valueRows })))
      return Boolean(await desk.runtime.ask(page, save, saveOf(file, { editsTransferId: transfer.transferId })))
    },
  }
}

async function findTables(desk: Desk): Promise<unknown> {
  const found = Object.keys(await documentsOf(desk)).map(async name => {
    const page = await desk.open('sheets', desk.path(name))
    page.answers.set(SHEETS.questions.restoreWork, () => 'restore')
    const { sessionId, sheets, restoredFromRecovery } = (await desk.runtime.ask(page, SHEETS.requests.openWorkbook)) as WorkbookFile
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }
    const request = { sessionId, sheetId: sheets[0]!.id, range }
    const { cells } = (await desk.runtime.ask(page, SHEETS.requests.readRange, request)) as WorkbookRangeResult
    return [name, cells[0]?.value, restoredFromRecovery]
  })
  return Promise.all(found)
}
