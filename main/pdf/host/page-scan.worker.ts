// Has pictures of pages read, one after the other, in a thread that may wait for them.

import { workerData } from 'node:worker_threads'
import { answerWorkerCalls } from '../../files'
import { findOcrEngine, isLegible } from '../recognition'
import type { ScanText } from './channels'
import { textOfScan } from './scan-text'

const read = findOcrEngine(workerData as string)

const jobs = {
  /** Nothing when it could not be read. */
  readScan(picture: Uint8Array): ScanText | undefined {
    const result = read(picture, { index: 0, widthPt: 0, heightPt: 0 })
    return result && { ...textOfScan(result), ...(!isLegible(result) && { isDoubtful: true }) }
  },
}

export type PageScanJobs = typeof jobs

answerWorkerCalls(jobs)
