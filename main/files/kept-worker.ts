// A thread that keeps what it has opened from call to call. It starts with the first one, anew after a crash, and ends when nobody has
// called for a while.
//
//   sums.worker.ts     const jobs = { add: (number: number) => (sum += number) }
//                      export type SumJobs = typeof jobs
//                      answerWorkerCalls(jobs)
//   anywhere beside    const sums = new KeptWorker<SumJobs>(import.meta.url, 'sums', { idleMs: 60_000 })
//                      await sums.call('add', 1)

import { parentPort, type Worker } from 'node:worker_threads'
import { failed, failureOf, startThread, wholeBuffers, type Answer, type Call, type Jobs, type WorkerCaller } from './worker-call'

interface KeptWorkerOptions {
  /** What each new thread begins with, copied: there it is the `workerData`. */
  given?: () => unknown
  /** Its memory is the program's again after so long. */
  idleMs: number
}

interface Waiting {
  resolve: (value: unknown) => void
  reject: (error: Error) => void
}

export class KeptWorker<Table extends Jobs<Table>> {
  readonly #start: () => Worker
  readonly #idleMs: number
  #thread: Worker | undefined
  #waiting = new Map<number, Waiting>()
  #lastCall = 0
  #idle: NodeJS.Timeout | undefined

  constructor(callerUrl: string, worker: string, { given, idleMs }: KeptWorkerOptions) {
    this.#start = () => startThread(callerUrl, worker, { workerData: given?.() })
    this.#idleMs = idleMs
  }

  /** As those of `workerCaller`. */
  readonly call: WorkerCaller<Table> = (name, ...args) =>
    new Promise((resolve, reject) => {
      clearTimeout(this.#idle)
      this.#thread ??= this.#listenTo(this.#start())
      const id = ++this.#lastCall
      this.#waiting.set(id, { resolve: resolve as Waiting['resolve'], reject })
      this.#thread.postMessage({ id, name, args } satisfies NumberedCall)
    })

  /** Calls that are not answered yet fail. A later one starts the thread anew. */
  close(): void {
    clearTimeout(this.#idle)
    const thread = this.#thread
    this.#forget(new Error('the thread was ended'))
    void thread?.terminate()
  }

  #listenTo(thread: Worker): Worker {
    thread.on('message', ({ id, ...answer }: NumberedAnswer) => {
      const waiting = this.#waiting.get(id)
      // The thread was closed while it answered.
      if (!waiting) return
      this.#waiting.delete(id)
      if ('value' in answer) waiting.resolve(answer.value)
      else waiting.reject(failureOf(answer))
      if (this.#waiting.size === 0) this.#idle = setTimeout(() => this.close(), this.#idleMs).unref()
    })
    const ended = (error: Error): void => {
      if (thread === this.#thread) this.#forget(error)
    }
    thread.once('error', ended)
    thread.once('exit', () => ended(new Error('the thread ended without an answer')))
    return thread
  }

  #forget(reason: Error): void {
    const waiting = [...this.#waiting.values()]
    this.#thread = undefined
    this.#waiting = new Map()
    for (const { reject } of waiting) reject(reason)
  }
}

type NumberedCall = Call & { id: number }
type NumberedAnswer = Answer & { id: number }

/** The last line of such a worker's file. */
export function answerWorkerCalls<Table extends Jobs<Table>>(jobs: Table): void {
  parentPort!.on('message', async ({ id, name, args }: NumberedCall) => {
    try {
      const value = await jobs[name as keyof Table](...args)
      parentPort!.postMessage({ id, value } satisfies NumberedAnswer, wholeBuffers(value))
    } catch (error) {
      parentPort!.postMessage({ id, ...failed(error) } satisfies NumberedAnswer)
    }
  })
}
