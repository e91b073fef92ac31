// The page's end of its worker. What is in sight comes first, and what nobody waits for any more is never asked.

import wasmUrl from '@embedpdf/pdfium/pdfium.wasm?url'
import { CodedError } from '../../../common'
import type { PdfLoadErrorCode } from '../../../main/pdf/pdfium'
import type { Answers, PdfRequest, WorkerAnswer } from './messages'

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
  const worker = new Worker(new URL('./pdf.worker.ts', import.meta.url), { type: 'module' })
  // Compiled while the worker starts.
  const starting = WebAssembly.compileStreaming(fetch(wasmUrl)).then(pdfium => worker.postMessage(pdfium))
  let waiting: Job[] = []
  let running: Job | undefined
  const next = (): void => {
    if (running) return
    waiting = waiting.filter(({ signal }) => !signal?.aborted)
    const first = Math.min(...waiting.map(({ urgency }) => urgency))
    running = waiting.find(({ urgency }) => urgency === first)
    if (!running) return
    waiting.splice(waiting.indexOf(running), 1)
    worker.postMessage(running.request)
  }
  const settle = (answer: WorkerAnswer): void => {
    const done = running
    running = undefined
    next()
    if (answer.ok) done?.resolve(answer.value as never)
    else done?.reject(new PdfReadError(answer.code ?? 'failed', answer.message))
  }
  worker.onmessage = ({ data }: MessageEvent<WorkerAnswer>) => settle(data)
  worker.onerror = ({ message }) => settle({ ok: false, message })
  const ask = (request: PdfRequest, urgency: Urgency, signal?: AbortSignal): Promise<never> =>
    new Promise((resolve, reject) => {
      starting.catch(reject)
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
    ask: (request, urgency = 0, signal) => (takeAhead(request) as Promise<never> | undefined) ?? ask(request, urgency, signal),
    drawAhead(page, scale) {
      ahead = { page, scale, picture: ask({ do: 'draw', page, scale, hidden: [] }, 0) }
      ahead.picture.catch(() => undefined)
    },
  }
}
