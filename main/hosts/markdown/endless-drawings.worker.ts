// A drawing has to be read whole before it is known what it would take to show it.

import { readFileSync, statSync } from 'node:fs'
import { answerWorkerCalls } from '../../files'
import { isEndless } from '../../office-graphics/pictures'

/** Nobody would see the end of a larger one. */
const MOST_BYTES = 50 * 1024 * 1024

const jobs = {
  isEndlessDrawing: (path: string) => statSync(path).size > MOST_BYTES || isEndless(readFileSync(path), 'image/svg+xml'),
}

export type EndlessDrawingsJobs = typeof jobs

answerWorkerCalls(jobs)
