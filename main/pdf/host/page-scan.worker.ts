// Has pictures of pages read, one after the other, in a thread that may wait for them.

import { workerData } from 'node:worker_threads'
import type { Lang } from '../../../common'
import { answerWorkerCalls } from '../../files'
import { findOcrEngine } from '../recognition'
import type { ScanText } from './channels'
import { textOfScan } from './scan-text'

/** Where programs of our own lie. */
const ocrFolder = workerData as string
/** It takes a while to find out what is installed. */
const engines = new Map<Lang, ReturnType<typeof findOcrEngine>>()

const jobs = {
  readScan(picture: Uint8Array, lang: Lang): ScanText | undefined {
    if (!engines.has(lang)) engines.set(lang, findOcrEngine(ocrFolder, lang))
    const read = engines.get(lang)
    return read && textOfScan(read(picture, { index: 0, widthPt: 0, heightPt: 0 }) ?? { lines: [] })
  },
}

export type PageScanJobs = typeof jobs

answerWorkerCalls(jobs)
