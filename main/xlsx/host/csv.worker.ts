// Turns text files into workbooks, and back, beside the event loop: some have a million rows.

import { answerWorkerCall } from '../../files'
import { csvToXlsxBuffer, decodeCsvBuffer, sheetCsvToXlsxBuffer, updateCsv } from '../csv'

const jobs = {
  toWorkbook: (file: Uint8Array, charset: string | undefined) => csvToXlsxBuffer(decodeCsvBuffer(file, charset).text),
  sheetCsvToXlsxBuffer,
  updateCsv,
}

export type CsvJobs = typeof jobs

answerWorkerCall(jobs)
