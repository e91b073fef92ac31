// Reads a text as the preview does, which takes long for some.

import { answerWorkerCall } from '../../../files'
import { findImages } from '../sources'

const jobs = { findImages }

export type ShownImagesJobs = typeof jobs

answerWorkerCall(jobs)
