// Saves a workbook in a thread of its own: neither the windows nor the reading of other tabs wait for it.

import { answerWorkerCalls } from '../../../files'
import { changesOfRequest } from './changes-of-request'
import { unpackEdits, type PackedRequest } from './packed-request'
import { planWorkbook, writeWorkbook, type WorkbookSaveOrder } from './write-workbook'

export interface RequestedSaveOrder extends Omit<WorkbookSaveOrder, 'changes'> {
  request: PackedRequest
  /** By the ids that the request has. */
  sheetNames: ReadonlyMap<string, string>
  shortDateFormat: string
}

const jobs = {
  writeWorkbook,
  writeRequested: (order: RequestedSaveOrder) => writeWorkbook(withChanges(order)),
  async tryRequested(order: Omit<RequestedSaveOrder, 'targetPath'>): Promise<void> {
    await planWorkbook(withChanges(order))
  },
}

function withChanges<Order extends Omit<RequestedSaveOrder, 'targetPath'>>({ request, sheetNames, shortDateFormat, ...order }: Order) {
  const { editTexts, ...others } = request
  return { ...order, changes: changesOfRequest({ ...others, ...unpackEdits(editTexts) }, sheetNames, shortDateFormat) }
}

export type WorkbookSaveJobs = typeof jobs

answerWorkerCalls(jobs)
