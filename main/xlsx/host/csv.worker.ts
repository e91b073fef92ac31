// Turns text files into workbooks, and back, beside the event loop: some have a million rows.

import { answerWorkerCall } from '../../files'
import { csvToXlsxBuffer, decodeCsvBuffer, sheetCsvToXlsxBuffer, updateCsv, type CsvChanges } from '../csv'
import { unpackEdits } from './saving/packed-request'

/** The cells are those that the edits of a save request write into this sheet. */
interface RequestedCsvChanges extends Omit<CsvChanges, 'cells'> {
  editTexts: readonly string[]
  sheetId: string
}

const jobs = {
  toWorkbook: (file: Uint8Array, charset: string | undefined, shortDate: string) =>
    csvToXlsxBuffer(decodeCsvBuffer(file, charset).text, undefined, shortDate),
  sheetCsvToXlsxBuffer,
  updateCsv(file: Uint8Array, sheet: string, { editTexts, sheetId, ...changes }: RequestedCsvChanges, charset: string | undefined) {
    const { edits, valueRows } = unpackEdits(editTexts)
    const cells = edits
      .filter(edit => edit.sheetId === sheetId && edit.writeValue)
      .map(({ row, column, value, formula }) => ({ row, column, isText: typeof value === 'string' && formula === undefined }))
    for (const { sheetId: id, row, column, values } of valueRows) {
      if (id === sheetId) cells.push(...values.map((value, at) => ({ row, column: column + at, isText: typeof value === 'string' })))
    }
    return updateCsv(file, sheet, { ...changes, cells }, charset)
  },
}

export type CsvJobs = typeof jobs

answerWorkerCall(jobs)
