// Reads the letters on the picture of a page.

import { answerWorkerCall } from '../../files'
import { readPicture } from './tesseract'

const jobs = { readPicture }

export type PageReaderJobs = typeof jobs

answerWorkerCall(jobs)
