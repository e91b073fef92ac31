// Saves a workbook in a thread of its own, with a helper of its own: neither the windows nor the reading of other tabs wait for it.

import { answerWorkerCall } from '../../files'
import { XlsxSidecarClient } from './sidecar-client'
import { writeWorkbook, type WorkbookSaveOrder, type WorkbookSaveOutcome } from './write-workbook'

const jobs = {
  async save(sidecarPath: string, order: WorkbookSaveOrder): Promise<WorkbookSaveOutcome> {
    const client = new XlsxSidecarClient(sidecarPath)
    try {
      return await writeWorkbook(client, order)
    } finally {
      client.stop()
    }
  },
}

export type WorkbookSaveJobs = typeof jobs

answerWorkerCall(jobs)
