// Saves a workbook in a thread of its own: neither the windows nor the reading of other tabs wait for it.

import { answerWorkerCalls } from '../../../files'
import { changesOfRequest } from './changes-of-request'
import { unpackEdits, type PackedRequest } from './packed-request'
import { writeWorkbook, type WorkbookSaveOrder } from './write-workbook'

export interface RequestedSaveOrder extends Omit<WorkbookSaveOrder, 'changes'> {
  request: PackedRequest
  /** By the ids that the request has. */
  sheetNames: ReadonlyMap<string, string>
  shortDateFormat: string
}

const jobs = {
  writeWorkbook,
  writeRequested: ({ request, sheetNames, shortDateFormat, ...order }: RequestedSaveOrder) => {
    const { editTexts, ...others } = request
    const changes = changesOfRequest({ ...others, ...unpackEdits(editTexts) }, sheetNames, shortDateFormat)
    return writeWorkbook({ ...order, changes })
  },
}

export type WorkbookSaveJobs = typeof jobs

answerWorkerCalls(jobs)
