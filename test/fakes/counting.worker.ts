// Keeps what it was told, until it ends.

import { workerData } from 'node:worker_threads'
import { answerWorkerCalls, ownerCaller } from '../../main/files'

export interface CountingOwner {
  /** Keeps the sum, should the thread end. */
  told: (sum: number) => number
}

const owner = ownerCaller<CountingOwner>()
let sum = (workerData as number | undefined) ?? 0

const jobs = {
  add: (number: number): number => (sum += number),
  end: (): never => process.exit(),
  tellOwner: (): Promise<number> => owner('told', sum),
  spin: (): never => {
    for (;;);
  },
  workFor: (ms: number): number => {
    const end = performance.now() + ms
    while (performance.now() < end);
    return sum
  },
}

export type CountingJobs = typeof jobs

answerWorkerCalls(jobs)
