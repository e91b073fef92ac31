// Turns text files into workbooks beside the event loop: some have a million rows.

import { answerWorkerCall } from '../../files'
import { csvToXlsxBuffer, decodeCsvBuffer } from '../csv'

const jobs = {
  toWorkbook: (file: Uint8Array, charset: string | undefined) => csvToXlsxBuffer(decodeCsvBuffer(file, charset).text),
}

export type CsvJobs = typeof jobs

answerWorkerCall(jobs)
