// Work as a hostile file makes it: without an end, or without a bound.

import { answerWorkerCall, reportProgress } from '../../main/files'

const jobs = {
  spin(): never {
    reportProgress('spinning')
    for (;;);
  },
  fill(): number {
    const all: number[][] = []
    while (all.length < 1e9) all.push(Array.from({ length: 1000 }, (_, index) => index + all.length))
    return all.length
  },
  /** Outside of the heap, where no limit for threads counts. */
  fillOutside(): number {
    const all: Uint8Array[] = []
    while (all.length < 1e6) all.push(new Uint8Array(1e6).fill(1))
    return all.length
  },
  crash: (): boolean => process.kill(process.pid, 'SIGKILL'),
}

export type HostileJobs = typeof jobs

answerWorkerCall(jobs)
