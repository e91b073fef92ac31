// Reads the letters on the picture of a page.

import { answerWorkerCall, reportProgress } from '../../files'
import type { OcrResult } from '../ocr'
import { readPicture } from './tesseract'

const jobs = { readPicture: (png: Uint8Array): Promise<OcrResult> => readPicture(png, reportProgress) }

export type PageReaderJobs = typeof jobs

answerWorkerCall(jobs)
