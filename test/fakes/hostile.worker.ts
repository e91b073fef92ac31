// Work as a hostile file makes it: without an end, or without a bound.

import { writeFileSync } from 'node:fs'
import { answerWorkerCall, processCaller, reportProgress } from '../../main/files'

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
  /** The file tells that it goes on. */
  write(path: string): never {
    for (;;) writeFileSync(path, 'on')
  },
  writeApart: (path: string): Promise<never> =>
    processCaller<HostileJobs>(import.meta.url, 'hostile', { timeoutMs: 60_000, megabytes: 600 })('write', path),
  crash: (): boolean => process.kill(process.pid, 'SIGKILL'),
}

export type HostileJobs = typeof jobs

answerWorkerCall(jobs)
