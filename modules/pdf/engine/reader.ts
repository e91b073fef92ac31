// The page's end of its worker. What is in sight comes first, and what nobody waits for any more is never asked.

import { CodedError } from '../../../common'
import type { PdfLoadErrorCode } from '../../../main/pdf/pdfium'
import type { Answers, PdfRequest, WorkerAnswer } from './messages'
import { WatchedWorker } from './watched-worker'

export class PdfReadError extends CodedError<PdfLoadErrorCode | 'failed'> {}

/** The most urgent one first. */
export type Urgency = 0 | 1 | 2 | 3

interface Job {
  request: PdfRequest
  urgency: Urgency
  signal: AbortSignal | undefined
  resolve: (value: never) => void
  reject: (error: Error) => void
}

export interface PdfReader {
  /** Settles when some text of the document is not shown, because this computer has no font for it. */
  readonly lettersMissing: Promise<void>
  /** Never settles when the signal comes before its turn. */
  ask<Name extends PdfRequest['do']>(
    request: Extract<PdfRequest, { do: Name }>,
    urgency?: Urgency,
    signal?: AbortSignal,
  ): Promise<Answers[Name]>
  /** The next picture that is asked for will probably be this one. */
  drawAhead(page: number, scale: number): void
}

export function startReader(): PdfReader {
  const worker = new WatchedWorker()
  let missLetters: () => void
  const lettersMissing = new Promise<void>(resolve => (missLetters = resolve))
  let waiting: Job[] = []
  let running: Job | undefined
  const next = (): void => {
    if (running) return
    waiting = waiting.filter(({ signal }) => !signal?.aborted)
    const first = Math.min(...waiting.map(({ urgency }) => urgency))
    running = waiting.find(({ urgency }) => urgency === first)
    if (!running) return
    waiting.splice(waiting.indexOf(running), 1)
    void worker.run(running.request).then(settle)
  }
  const settle = (answer: WorkerAnswer): void => {
    const done = running
    running = undefined
    next()
    if (answer.ok) {
      if (answer.lacksLetters) missLetters()
      done?.resolve(answer.value as never)
    } else done?.reject(new PdfReadError(answer.code ?? 'failed', answer.message))
  }
  const ask = (request: PdfRequest, urgency: Urgency, signal?: AbortSignal): Promise<never> =>
    new Promise((resolve, reject) => {
      worker.ready.catch(reject)
      waiting.push({ request, urgency, signal, resolve, reject })
      // Pages that come together ask together, and the one in sight is rarely the first.
      queueMicrotask(next)
    })
  let ahead: { page: number; scale: number; picture: Promise<ImageBitmap> } | undefined
  const takeAhead = (request: PdfRequest): Promise<ImageBitmap> | undefined => {
    if (request.do !== 'draw') return undefined
    const drawn = ahead
    ahead = undefined
    return drawn?.page === request.page && drawn.scale === request.scale && request.hidden.length === 0 ? drawn.picture : undefined
  }
  return {
    lettersMissing,
    ask: (request, urgency = 0, signal) => (takeAhead(request) as Promise<never> | undefined) ?? ask(request, urgency, signal),
    drawAhead(page, scale) {
      ahead = { page, scale, picture: ask({ do: 'draw', page, scale, hidden: [] }, 0) }
      ahead.picture.catch(() => undefined)
    },
  }
}
