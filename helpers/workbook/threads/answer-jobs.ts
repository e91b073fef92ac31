// The other end of a thread: what a worker's file calls with its jobs.

import { parentPort } from 'node:worker_threads'
import { errorCode, errorText } from '../../../common'
import type { ThreadAnswer, ThreadJob } from './thread'

// oxlint-disable-next-line typescript/no-explicit-any -- the fields were checked by whoever sent them
export function answerJobs(jobs: Record<string, (fields: any) => unknown>): void {
  const port = parentPort!
  port.on('message', ({ command, fields }: ThreadJob) => {
    void Promise.resolve()
      .then(() => jobs[command]!(fields))
      .then(result => {
        const json = new TextEncoder().encode(JSON.stringify(result ?? null))
        port.postMessage({ json } satisfies ThreadAnswer, [json.buffer as ArrayBuffer])
      })
      .catch(error => port.postMessage({ failure: errorText(error), code: errorCode(error) } satisfies ThreadAnswer))
  })
}
