// What becomes of documents that a printer has taken: where it is switched off, or lacks paper, they wait without a word.

import { setTimeout as rest } from 'node:timers/promises'
import { runProgram } from './run-program'

/** Why the print system keeps a job that nobody else is in the way of. */
const STUCK = /printer-stopped|resources-are-not-ready|job-stopped|job-hold|held-for-authentication/

/** Nothing where the system has no print program. */
export function askPrintSystem(...args: string[]): Promise<string> {
  return runProgram('lpstat', args, { env: { LC_ALL: 'C' }, timeoutMs: 10_000 }).catch(() => '')
}

/** What the print system calls the job, of which it says so in a sentence. */
export function jobIn(answer: string): string | undefined {
  return /\S+-\d+(?= )/.exec(answer)?.[0]
}

/** False when all have left the queue, or after the last look. */
export async function waitsForHelp(printer: string, jobs: readonly string[], looksAfterMs: readonly number[]): Promise<boolean> {
  for (const ms of looksAfterMs) {
    await rest(ms, undefined, { ref: false })
    // Each begins in the first column, and says more in those below.
    const queue = (await askPrintSystem('-l', '-o', printer)).split(/\n(?=\S)/)
    const waiting = queue.filter(entry => jobs.some(job => entry.startsWith(`${job} `)))
    if (waiting.length === 0) return false
    if (waiting.some(entry => STUCK.test(entry))) return true
  }
  return false
}
