// The worker with PDFium. Some work never ends: a hostile page asks for a pattern of billions of tiles. Then the document goes on in a
// new worker, without that page. It does so, too, when PDFium is spent: only the end of its worker gives its memory back at once.

import wasmUrl from '@embedpdf/pdfium/pdfium.wasm?url'
import type { PdfRequest, WorkerAnswer } from './messages'

/** Counted in turns, which do not go on while the computer sleeps. */
const CHECK_MS = 5_000
const MOST_CHECKS = 12
const MOST_ENDS = 2
const TOO_LONG: WorkerAnswer = { ok: false, message: 'it takes too long' }

export class WatchedWorker {
  // Compiled while the worker starts.
  readonly #pdfium = WebAssembly.compileStreaming(fetch(wasmUrl))
  #worker = this.#start()
  #timer: ReturnType<typeof setInterval> | undefined
  /** The open document, and what was kept of its pages: a new worker has to know them. */
  readonly #state = new Map<string, PdfRequest>()
  /** Ends of workers, by the work that they were at. Another page may have left PDFium in disorder, so one tells little. */
  readonly #ends = new Map<string, number>()

  /** Fails when there is no PDFium. */
  get ready(): Promise<unknown> {
    return this.#pdfium
  }

  /** One request after the other. */
  async run(request: PdfRequest): Promise<WorkerAnswer> {
    const work = workOf(request)
    if (request.do === 'open') this.#ends.clear()
    const ends = this.#ends.get(work) ?? 0
    if (ends >= MOST_ENDS) return TOO_LONG
    const answer = await this.#answerTo(request)
    if (answer === TOO_LONG) this.#ends.set(work, MOST_ENDS)
    else if (!answer.ok && answer.isSpent) this.#ends.set(work, ends + 1)
    if (answer.ok && /^(?:open|keep)/.test(request.do)) {
      if (request.do === 'open') this.#state.clear()
      this.#state.set(work, request)
    }
    if (answer === TOO_LONG || answer.isSpent) {
      this.#worker.terminate()
      this.#worker = this.#start()
      for (const known of this.#state.values()) await this.#answerTo(known)
    }
    return answer
  }

  #answerTo(request: PdfRequest): Promise<WorkerAnswer> {
    return new Promise<WorkerAnswer>(resolve => {
      this.#worker.onmessage = ({ data }: MessageEvent<WorkerAnswer>) => resolve(data)
      this.#worker.onerror = ({ message }) => resolve({ ok: false, message })
      let checks = 0
      this.#timer = setInterval(() => ++checks === MOST_CHECKS && resolve(TOO_LONG), CHECK_MS)
      this.#worker.postMessage(request)
    }).finally(() => clearInterval(this.#timer))
  }

  #start(): Worker {
    const worker = new Worker(new URL('./pdf.worker.ts', import.meta.url), { type: 'module' })
    // Whoever asks is told of a failure.
    this.#pdfium.then(pdfium => worker.postMessage(pdfium)).catch(() => undefined)
    return worker
  }
}

/** The work that a request is, for a page in whatever size. */
function workOf(request: PdfRequest): string {
  const page = 'page' in request ? request.page : 'from' in request ? request.from : ''
  return `${request.do} ${page}`
}
