// Opening hundreds of font files would hold up whatever waits for the main process.

import { answerWorkerCall } from '../../files'
import { scanFonts } from './scan'

const jobs = { scanFonts }
export type ScanJobs = typeof jobs

answerWorkerCall(jobs)
