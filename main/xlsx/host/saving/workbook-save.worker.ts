// Saves a workbook in a thread of its own: neither the windows nor the reading of other tabs wait for it.

import { answerWorkerCall } from '../../../files'
import { writeWorkbook } from './write-workbook'

const jobs = { writeWorkbook }

export type WorkbookSaveJobs = typeof jobs

answerWorkerCall(jobs)
