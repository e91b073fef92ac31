// A thread that keeps what it has opened from call to call. It starts with the first one, anew after a crash, and ends when nobody has
// called for a while.
//
//   sums.worker.ts     const jobs = { add: (number: number) => (sum += number) }
//                      export type SumJobs = typeof jobs
//                      answerWorkerCalls(jobs)
//   anywhere beside    const sums = new KeptWorker<SumJobs>(import.meta.url, 'sums', { idleMs: 60_000 })
//                      await sums.call('add', 1)
//
// A call that crashes its thread fails, or that holds it up for too long; all others that wait go to the next one.

import { parentPort, type MessagePort, type Worker } from 'node:worker_threads'
import { CodedError, errorCode, getUiLang, setUiLang, type Lang } from '../../common'
import { failed, failureOf, startThread, wholeBuffers, type Answer, type Call, type Jobs, type WorkerCaller } from './worker-call'

interface KeptWorkerOptions {
  /** What each new thread begins with, copied: there it is the `workerData`. */
  given?: () => unknown
  /** The worker's memory is the program's again after so long a rest; never when not given. */
  idleMs?: number
  /**
   * A thread that works for so long without a stop is ended, and the call that it was at fails with the code "timeout". What others take
   * of the processors does not count.
   */
  patienceMs?: number
  /** What the thread may ask of its owner, by `ownerCaller`. */
  // oxlint-disable-next-line typescript/no-explicit-any -- any functions must fit
  answers?: Jobs<any>
}

interface Waiting {
  resolve: (value: unknown) => void
  reject: (error: Error) => void
}

type NumberedCall = Call & { id: number }
type NumberedAnswer = Answer & { id: number }

/** Asks whether the other side hears, and says that it does. */
const SIGN = 'sign'
/** Within a thread's patience. */
const SIGNS = 4
/** One that neither works nor hears waits for something that may never come. */
const IDLE_SHARE = 1 / 10

type ToThread = (NumberedCall & { lang: Lang }) | NumberedAnswer | typeof SIGN
type FromThread = NumberedCall | NumberedAnswer | { begun: number } | typeof SIGN

export class KeptWorker<Table extends Jobs<Table>> {
  readonly #start: () => Worker
  readonly #options: KeptWorkerOptions
  #thread: Worker | undefined
  readonly #waiting = new Map<number, Waiting & { call: NumberedCall }>()
  /** Calls that the thread is at; the last one holds it up, if any does. */
  readonly #begun = new Set<number>()
  #lastCall = 0
  /** Since it was asked for a sign; missing once it has given one. */
  #heldUpMs: number | undefined
  #isBetweenThreads = false
  #idle: NodeJS.Timeout | undefined

  constructor(callerUrl: string, worker: string, options: KeptWorkerOptions) {
    this.#start = () => startThread(callerUrl, worker, { workerData: options.given?.() })
    this.#options = options
  }

  /** As those of `workerCaller`. */
  readonly call: WorkerCaller<Table> = (name, ...args) =>
    new Promise((resolve, reject) => {
      clearTimeout(this.#idle)
      const call = { id: ++this.#lastCall, name, args }
      this.#waiting.set(call.id, { call, resolve: resolve as Waiting['resolve'], reject })
      if (!this.#isBetweenThreads) this.#send(call)
    })

  /** Calls that are not answered yet fail. A later one starts the thread anew. */
  close(): void {
    clearTimeout(this.#idle)
    const thread = this.#thread
    this.#forgetAll(new Error('the thread was ended'))
    void thread?.terminate()
  }

  #send(call: NumberedCall): void {
    this.#thread ??= this.#listenTo(this.#start())
    this.#thread.postMessage({ ...call, lang: getUiLang() } satisfies ToThread)
  }

  #listenTo(thread: Worker): Worker {
    thread.on('message', (message: FromThread) => {
      if (thread !== this.#thread) return
      this.#heldUpMs = undefined
      if (message === SIGN) return
      if ('begun' in message) this.#begun.add(message.begun)
      else if ('name' in message) void answerCall(thread, this.#options.answers!, message)
      else this.#answered(message)
    })
    const watch = this.#watch(thread)
    thread.once('error', error => this.#ended(thread, error))
    thread.once('exit', () => {
      clearInterval(watch)
      this.#ended(thread, new Error('the thread ended without an answer'))
    })
    return thread
  }

  #answered({ id, ...answer }: NumberedAnswer): void {
    const { resolve, reject } = this.#waiting.get(id)!
    this.#waiting.delete(id)
    this.#begun.delete(id)
    if ('value' in answer) resolve(answer.value)
    else reject(failureOf(answer))
    const { idleMs } = this.#options
    if (this.#waiting.size === 0 && idleMs !== undefined) this.#idle = setTimeout(() => this.close(), idleMs).unref()
  }

  /** A thread at work does not hear. Before its first call it may still be loading, however long that takes. */
  #watch(thread: Worker): NodeJS.Timeout | undefined {
    const { patienceMs } = this.#options
    if (patienceMs === undefined) return undefined
    const everyMs = patienceMs / SIGNS
    let [now, worked] = [performance.now(), process.cpuUsage()]
    const look = (): void => {
      // A computer that wakes up has slept for hours.
      const passedMs = Math.min(performance.now() - now, 2 * everyMs)
      const { user, system } = process.cpuUsage(worked)
      ;[now, worked] = [performance.now(), process.cpuUsage()]
      if (this.#begun.size === 0) return
      if (this.#heldUpMs === undefined) {
        this.#heldUpMs = 0
        thread.postMessage(SIGN satisfies ToThread)
        return
      }
      this.#heldUpMs += Math.max(Math.min(passedMs, (user + system) / 1000), passedMs * IDLE_SHARE)
      if (this.#heldUpMs < patienceMs) return
      this.#ended(thread, new CodedError('timeout', `the thread was held up for ${patienceMs / 1000} seconds`))
    }
    return setInterval(look, everyMs).unref()
  }

  #ended(thread: Worker, reason: Error): void {
    if (thread !== this.#thread) return
    const guilty = [...this.#begun].at(-1)
    // One that ends before its first call would do so again.
    if (guilty === undefined) return this.#forgetAll(reason)
    const { call, reject } = this.#waiting.get(guilty)!
    this.#waiting.delete(guilty)
    this.#leave()
    void thread.terminate()
    const code = errorCode(reason) === 'ERR_WORKER_OUT_OF_MEMORY' ? 'too-large' : errorCode(reason)
    reject(new CodedError(code ?? 'failed', `"${call.name}" has ended its thread: ${reason.message}`, { cause: reason }))
    // Whoever hears of it may first change what the next one is given.
    this.#isBetweenThreads = true
    setImmediate(() => {
      this.#isBetweenThreads = false
      for (const waiting of this.#waiting.values()) this.#send(waiting.call)
    })
  }

  #forgetAll(reason: Error): void {
    const waiting = [...this.#waiting.values()]
    this.#waiting.clear()
    this.#leave()
    for (const { reject } of waiting) reject(reason)
  }

  #leave(): void {
    this.#thread = undefined
    this.#begun.clear()
    this.#heldUpMs = undefined
  }
}

/** The last line of such a worker's file. */
export function answerWorkerCalls<Table extends Jobs<Table>>(jobs: Table): void {
  parentPort!.on('message', (message: ToThread) => {
    if (message === SIGN) return parentPort!.postMessage(SIGN satisfies FromThread)
    if (!('name' in message)) return ownerAnswered(message)
    // The user may have chosen another one since the thread began.
    setUiLang(message.lang)
    parentPort!.postMessage({ begun: message.id } satisfies FromThread)
    void answerCall(parentPort!, jobs, message)
  })
}

const asked = new Map<number, Waiting>()
let lastAsked = 0

/** For the jobs of such a thread: has its owner do what stands in his `answers`. */
export function ownerCaller<Table extends Jobs<Table>>(): WorkerCaller<Table> {
  return (name, ...args) =>
    new Promise((resolve, reject) => {
      asked.set(++lastAsked, { resolve: resolve as Waiting['resolve'], reject })
      parentPort!.postMessage({ id: lastAsked, name, args } satisfies FromThread)
    })
}

function ownerAnswered({ id, ...answer }: NumberedAnswer): void {
  const { resolve, reject } = asked.get(id)!
  asked.delete(id)
  if ('value' in answer) resolve(answer.value)
  else reject(failureOf(answer))
}

async function answerCall<Table extends Jobs<Table>>(
  asking: MessagePort | Worker,
  jobs: Table,
  { id, name, args }: NumberedCall,
): Promise<void> {
  try {
    const value = await jobs[name as keyof Table](...args)
    asking.postMessage({ id, value } satisfies NumberedAnswer, wholeBuffers(value))
  } catch (error) {
    asking.postMessage({ id, ...failed(error) } satisfies NumberedAnswer)
  }
}
