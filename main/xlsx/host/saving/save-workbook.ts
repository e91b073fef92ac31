import { workerCaller } from '../../../files'
import type { RequestedSaveOrder, WorkbookSaveJobs } from './workbook-save.worker'
import type { WorkbookSaveOrder, WorkbookSaveOutcome } from './write-workbook'

const inWorker = workerCaller<WorkbookSaveJobs>(import.meta.url, 'workbook-save')

/** Changing a sheet of 100 MB takes seconds, so it happens beside the event loop. A failure leaves the target as it was. */
export function saveWorkbook(order: WorkbookSaveOrder): Promise<WorkbookSaveOutcome> {
  return inWorker('writeWorkbook', order)
}

/** The same, with the changes as a page asks for them. */
export function saveRequestedWorkbook(order: RequestedSaveOrder): Promise<WorkbookSaveOutcome> {
  return inWorker('writeRequested', order)
}
