import { workerCaller } from '../../../files'
import type { WorkbookSaveJobs } from './workbook-save.worker'
import type { WorkbookSaveOrder, WorkbookSaveOutcome } from './write-workbook'

const inWorker = workerCaller<WorkbookSaveJobs>(import.meta.url, 'workbook-save')

/** Changing a sheet of 100 MB takes seconds, so it happens beside the event loop. A failure leaves the target as it was. */
export function saveWorkbook(order: WorkbookSaveOrder): Promise<WorkbookSaveOutcome> {
  return inWorker('writeWorkbook', order)
}
