// Changes PDF files in a thread of its own: large ones take seconds.

import { answerWorkerCall } from '../../files'
import { applySaveRequest } from '../edit'

const jobs = { apply: applySaveRequest }

export type PdfEditJobs = typeof jobs

answerWorkerCall(jobs)
