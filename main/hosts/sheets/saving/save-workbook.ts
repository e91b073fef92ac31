import { KeptWorker } from '../../../files'
import type { RequestedSaveOrder, WorkbookSaveJobs } from './workbook-save.worker'
import type { WorkbookSaveOrder, WorkbookSaveOutcome } from './write-workbook'

/**
 * Changing a sheet of 100 MB takes seconds, so it happens beside the event loop. Each inserted row is tried here, and starting a thread
 * for it would take most of the time.
 */
const thread = new KeptWorker<WorkbookSaveJobs>(import.meta.url, 'workbook-save', { idleMs: 30_000 })

/** A failure leaves the target as it was. */
export function saveWorkbook(order: WorkbookSaveOrder): Promise<WorkbookSaveOutcome> {
  return thread.call('writeWorkbook', order)
}

/** The same, with the changes as a page asks for them. */
export function saveRequestedWorkbook(order: RequestedSaveOrder): Promise<WorkbookSaveOutcome> {
  return thread.call('writeRequested', order)
}

/** Fails as the save would. Nothing is written. */
export function tryRequestedWorkbook(order: Omit<RequestedSaveOrder, 'targetPath'>): Promise<void> {
  return thread.call('tryRequested', order)
}
