// Work that would hold up the event loop runs in a thread of its own. Each call starts one, which costs about 30 ms, and ends it.
//
//   scan.worker.ts     const jobs = { countWords: (text: string) => ... }
//                      export type ScanJobs = typeof jobs
//                      answerWorkerCall(jobs)
//   anywhere beside    const inScanWorker = workerCaller<ScanJobs>(import.meta.url, 'scan')
//                      await inScanWorker('countWords', text)

import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { Worker, parentPort, workerData, type WorkerOptions } from 'node:worker_threads'
import pLimit, { type LimitFunction } from 'p-limit'
import { CodedError, errorCode, errorText, type ReadonlyBytes } from '../../common'

// oxlint-disable-next-line typescript/no-explicit-any -- any function type must fit
export type Jobs<Table> = { [Name in keyof Table]: (...args: any[]) => unknown }

export interface Call {
  name: string
  args: unknown[]
}

export type Answer = { value: unknown } | { failure: { message: string; code?: string; about?: string } }
export type Message = Answer | { progress: unknown }

/** The thread gets a copy, so bytes may be sent that the sender himself may only read. */
export type Sent<Args extends unknown[]> = { [At in keyof Args]: Args[At] extends Uint8Array ? ReadonlyBytes : Args[At] }

/** Arguments and results are copied. A failure keeps its message, its code and what it is about. */
export type WorkerCaller<Table extends Jobs<Table>> = <Name extends keyof Table & string>(
  name: Name,
  ...args: Sent<Parameters<Table[Name]>>
) => Promise<Awaited<ReturnType<Table[Name]>>>

/** For work on files that nobody vouches for. Beyond a limit the call fails with the code "timeout" or "too-large". */
export interface WorkerLimits extends CallWatch {
  timeoutMs?: number
  heapMegabytes?: number
  /** Room for records that live for a moment; work that makes millions of them takes half as long with more of it. */
  youngMegabytes?: number
}

export interface CallWatch {
  /** Ends the thread or the process, and the call fails with the signal's reason. */
  signal?: AbortSignal
  /** Gets what the job reports. */
  onProgress?: (progress: unknown) => void
}

/** `worker` is the name of a file "<worker>.worker.ts" beside the caller's; no two of the program may be called alike. */
export function workerCaller<Table extends Jobs<Table>>(callerUrl: string, worker: string, limits: WorkerLimits = {}): WorkerCaller<Table> {
  return <Name extends keyof Table & string>(name: Name, ...args: Sent<Parameters<Table[Name]>>) =>
    runWorker(callerUrl, worker, { name, args }, limits) as Promise<Awaited<ReturnType<Table[Name]>>>
}

/** For jobs: tells the caller how far the work has come. */
export function reportProgress(progress: unknown): void {
  parentPort!.postMessage({ progress } satisfies Message)
}

/** The last line of a worker's file. */
export function answerWorkerCall<Table extends Jobs<Table>>(jobs: Table): void {
  const { name, args } = workerData as { name: keyof Table; args: unknown[] }
  const answer = (message: Answer, transfer: ArrayBuffer[] = []) => parentPort!.postMessage(message, transfer)
  Promise.resolve()
    .then(() => jobs[name](...args))
    .then(
      value => answer({ value }, wholeBuffers(value)),
      error => answer(failed(error)),
    )
}

/** Threads of one kind that run at once. Others wait: a page may ask for hundreds, each of which takes 20 MB and more. */
const turns = new Map<string, LimitFunction>()

export function runWorker(callerUrl: string, worker: string, call: Call, limits: WorkerLimits): Promise<unknown> {
  let inTurn = turns.get(worker)
  if (!inTurn) turns.set(worker, (inTurn = pLimit(availableParallelism())))
  return inTurn(() => runThread(callerUrl, worker, call, limits))
}

function runThread(callerUrl: string, worker: string, call: Call, limits: WorkerLimits): Promise<unknown> {
  const { timeoutMs, heapMegabytes, youngMegabytes, signal, onProgress } = limits
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted()
    const thread = startThread(callerUrl, worker, {
      workerData: call,
      resourceLimits: { maxOldGenerationSizeMb: heapMegabytes, maxYoungGenerationSizeMb: youngMegabytes },
    })
    const tooLate = () => {
      reject(new CodedError('timeout', `"${call.name}" took longer than ${timeoutMs! / 1000} seconds`))
      void thread.terminate()
    }
    const timer = timeoutMs === undefined ? undefined : setTimeout(tooLate, timeoutMs)
    const cancel = () => {
      reject(signal!.reason as Error)
      void thread.terminate()
    }
    signal?.addEventListener('abort', cancel, { once: true })
    thread.on('message', (answer: Message) => {
      if ('progress' in answer) {
        onProgress?.(answer.progress)
        return
      }
      if ('value' in answer) resolve(answer.value)
      else reject(failureOf(answer))
      void thread.terminate()
    })
    thread.once('error', error =>
      reject(errorCode(error) === 'ERR_WORKER_OUT_OF_MEMORY' ? new CodedError('too-large', `"${call.name}" needs too much memory`) : error),
    )
    thread.once('exit', () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
      reject(new Error(`the worker "${worker}" ended without an answer`))
    })
  })
}

export function failed(error: unknown): Answer {
  return { failure: { message: errorText(error), code: errorCode(error), ...(error instanceof CodedError && { about: error.about }) } }
}

export function failureOf({ failure: { code = 'failed', message, about } }: Extract<Answer, { failure: unknown }>): Error {
  return new CodedError(code, message, { about })
}

/**
 * Workers of the built program lie beside it. Run from their sources, they need the translator first, which takes a second: tests have
 * them built, and name their folder in BUILT_WORKERS.
 */
export function workerFile(callerUrl: string, worker: string): { built: URL } | { source: URL } {
  if (!callerUrl.endsWith('.ts')) return { built: new URL(`${worker}.worker.js`, callerUrl) }
  const built = join(process.env.BUILT_WORKERS ?? '', `${worker}.worker.js`)
  return existsSync(built) ? { built: pathToFileURL(built) } : { source: new URL(`${worker}.worker.ts`, callerUrl) }
}

export function startThread(callerUrl: string, worker: string, options: WorkerOptions): Worker {
  const file = workerFile(callerUrl, worker)
  if ('built' in file) return new Worker(file.built, options)
  const source = JSON.stringify(file.source.href)
  const start = `import('tsx/esm/api').then(({ tsImport }) => tsImport(${source}, ${source}))`
  return new Worker(start, { ...options, eval: true })
}

/** Bytes that own their memory change hands instead of being copied. */
export function wholeBuffers(value: unknown): ArrayBuffer[] {
  const isWhole = value instanceof Uint8Array && value.buffer instanceof ArrayBuffer && value.byteLength === value.buffer.byteLength
  return isWhole ? [value.buffer as ArrayBuffer] : []
}
