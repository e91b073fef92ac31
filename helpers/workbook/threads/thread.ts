// A thread that does one job after the other. Its answers are JSON already: a hundred thousand cells are written as text once, in
// the thread, and not copied as records before.

import { Worker, type ResourceLimits } from 'node:worker_threads'
import { CodedError, errorCode } from '../../../common'

export class ThreadError extends CodedError<'closed' | 'too-large'> {}

export interface ThreadJob {
  command: string
  fields: unknown
}

export type ThreadAnswer = { json: Uint8Array } | { failure: string; code?: string }

interface Waiting extends ThreadJob {
  resolve(json: Uint8Array): void
  reject(error: unknown): void
}

export class Thread {
  readonly #worker: Worker
  #jobs: Waiting[] = []
  #isBusy = false
  #end: Error | undefined

  /** `name` is that of a file "<name>.worker.ts" below the helper's folder, which finds the data in `workerData`. */
  constructor(name: string, resourceLimits: ResourceLimits, workerData?: unknown) {
    this.#worker = new Worker(new URL(`./${name}.worker.js`, import.meta.url), { resourceLimits, workerData, stdout: true })
    // Some libraries talk while they read, and the program's own output is for answers.
    this.#worker.stdout.on('data', (text: Buffer) => process.stderr.write(text))
    this.#worker.on('message', (answer: ThreadAnswer) => {
      const job = this.#jobs.shift()
      this.#isBusy = false
      if ('json' in answer) job?.resolve(answer.json)
      else job?.reject(new CodedError(answer.code ?? 'failed', answer.failure))
      this.#next()
    })
    this.#worker.on('error', error => {
      const isMemory = errorCode(error) === 'ERR_WORKER_OUT_OF_MEMORY'
      this.#fail(isMemory ? new ThreadError('too-large', 'The workbook needs more memory than it may take.') : error)
    })
    this.#worker.on('exit', () => this.#fail(new ThreadError('closed', 'The workbook was closed.')))
  }

  /** A job that is given up while it waits is never begun. One that runs ends unheard. */
  run(command: string, fields: unknown, signal: AbortSignal): Promise<Uint8Array> {
    return new Promise((resolve, reject) => {
      if (this.#end) return reject(this.#end)
      const job: Waiting = { command, fields, resolve, reject }
      signal.addEventListener('abort', () => {
        const at = this.#jobs.indexOf(job)
        if (at > 0) this.#jobs.splice(at, 1)
        reject(signal.reason)
      })
      this.#jobs.push(job)
      this.#next()
    })
  }

  get isBusy(): boolean {
    return this.#isBusy
  }

  close(reason: Error = new ThreadError('closed', 'The workbook was closed.')): void {
    this.#fail(reason)
    void this.#worker.terminate()
  }

  #next(): void {
    const job = this.#jobs[0]
    if (!job || this.#isBusy) return
    this.#isBusy = true
    this.#worker.postMessage({ command: job.command, fields: job.fields } satisfies ThreadJob)
  }

  #fail(error: Error): void {
    this.#end ??= error
    for (const job of this.#jobs.splice(0)) job.reject(this.#end)
  }
}
