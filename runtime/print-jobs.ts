// What becomes of documents that a printer has taken: where it is switched off, or lacks paper, they wait without a word. Others are given
// up, by a driver that fails or a printer that is gone.

import type { ExecFileException } from 'node:child_process'
import { request, type RequestOptions } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { setTimeout as rest } from 'node:timers/promises'
import { runProgram } from './run-program'

/** Why the print system keeps a job that nobody else is in the way of. */
const STUCK = /printer-stopped|resources-are-not-ready|job-stopped|job-completed-with-errors|job-hold|held-for-authentication/

/** What the print service calls the state of a job, and its number for one that it has given up. */
const STATE = 'job-state'
const ABORTED = 8
const PATIENCE_MS = 10_000

/** An empty text where the system has no print program, and nothing where it does not answer in time. */
export function askPrintSystem(...args: string[]): Promise<string | undefined> {
  const asked = runProgram('lpstat', args, { env: { LC_ALL: 'C' }, timeoutMs: PATIENCE_MS })
  return asked.catch(({ signal }: ExecFileException) => (signal ? undefined : ''))
}

/** What the print system calls the job, of which it says so in a sentence. */
export function jobIn(answer: string): string | undefined {
  return /\S+-\d+(?= )/.exec(answer)?.[0]
}

/** Nothing when all were printed, when the user has cancelled them at the printer, or after the last look. */
export async function troubleWith(
  printer: string,
  jobs: readonly string[],
  looksAfterMs: readonly number[],
): Promise<'waits' | 'given-up' | undefined> {
  for (const ms of looksAfterMs) {
    await rest(ms, undefined, { ref: false })
    const answer = await askPrintSystem('-l', '-o', printer)
    if (answer === undefined) continue
    // Each begins in the first column, and says more in those below.
    const queue = answer.split(/\n(?=\S)/)
    const waiting = queue.filter(entry => jobs.some(job => entry.startsWith(`${job} `)))
    if (waiting.length === 0) return (await Promise.all(jobs.map(isGivenUp))).includes(true) ? 'given-up' : undefined
    if (waiting.some(entry => STUCK.test(entry)) || (await isStopped(printer))) return 'waits'
  }
  return undefined
}

/** A job that has come to a printer that was stopped before says nothing of that itself. */
async function isStopped(printer: string): Promise<boolean> {
  return (await askPrintSystem('-p', printer))?.startsWith(`printer ${printer} disabled`) ?? false
}

/** The system's programs list a job that was given up as they list one that was printed, so the print service itself is asked. */
async function isGivenUp(job: string): Promise<boolean> {
  const server = (await askPrintSystem('-H'))?.trim()
  if (!server) return false
  const [, host, port] = /^(.+):(\d+)$/.exec(server) ?? []
  const place = host === undefined ? { socketPath: server } : { host: host.replace(/^\[|\]$/g, ''), port }
  try {
    const answer = await post({ ...place, path: '/jobs/' }, questionAbout(job.replace(/.*-/, '')))
    const at = answer.indexOf(STATE)
    return at >= 0 && answer.readInt32BE(at + STATE.length + 2) === ABORTED
  } catch (error) {
    console.warn('[printing] nobody knows what has become of a document:', error)
    return false
  }
}

/** "Get-Job-Attributes" of the Internet Printing Protocol, version 2.0. */
function questionAbout(number: string): Buffer {
  const field = (type: number, name: string, value: string): Buffer =>
    Buffer.concat([Buffer.from([type]), ...[name, value].flatMap(text => [lengthOf(text), Buffer.from(text)])])
  return Buffer.concat([
    Buffer.from([2, 0, 0, 9, 0, 0, 0, 1, 1]),
    field(0x47, 'attributes-charset', 'utf-8'),
    field(0x48, 'attributes-natural-language', 'en'),
    field(0x45, 'job-uri', `ipp://localhost/jobs/${number}`),
    field(0x44, 'requested-attributes', STATE),
    Buffer.from([3]),
  ])
}

function lengthOf(text: string): Buffer {
  return Buffer.from([text.length >> 8, text.length & 255])
}

function post(to: RequestOptions, body: Buffer): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const headers = { 'Content-Type': 'application/ipp', 'Content-Length': body.length }
    const asking = request({ ...to, method: 'POST', headers, signal: AbortSignal.timeout(PATIENCE_MS) }, answer => {
      buffer(answer).then(resolve, reject)
    })
    asking.on('error', reject).end(body)
  })
}
