// Has the picture of a page read, in a thread that may wait for it.

import type { Lang } from '../../../common'
import { answerWorkerCall } from '../../files'
import { findOcrEngine } from '../recognition'
import type { ScanText } from './channels'
import { textOfScan } from './scan-text'

const jobs = {
  /** `ocrFolder` is where programs of our own lie. */
  readScan(picture: Uint8Array, ocrFolder: string, lang: Lang): ScanText | undefined {
    const read = findOcrEngine(ocrFolder, lang)
    return read && textOfScan(read(picture, { widthPt: 0, heightPt: 0 }) ?? { lines: [] })
  },
}

export type PageScanJobs = typeof jobs

answerWorkerCall(jobs)
