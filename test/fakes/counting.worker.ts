// Keeps what it was told, until it ends.

import { answerWorkerCalls } from '../../main/files'

let sum = 0

const jobs = {
  add: (number: number): number => (sum += number),
  end: (): never => process.exit(),
}

export type CountingJobs = typeof jobs

answerWorkerCalls(jobs)
