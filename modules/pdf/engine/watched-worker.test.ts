import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PdfRequest } from './messages'
import { WatchedWorker } from './watched-worker'

const ENDLESS_PAGE = 3

/** What each worker was asked, without PDFium itself. */
let asked: string[][]

class WorkerWithEndlessPage {
  onmessage: ((event: { data: unknown }) => void) | undefined
  readonly #asked: string[] = []

  constructor() {
    asked.push(this.#asked)
  }

  postMessage(request: PdfRequest): void {
    if (!('do' in request)) return
    this.#asked.push(request.do)
    if ('page' in request && request.page === ENDLESS_PAGE) return
    queueMicrotask(() => this.onmessage!({ data: { ok: true, value: request.do } }))
  }

  terminate(): void {
    this.onmessage = undefined
  }
}

beforeEach(() => {
  asked = []
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => undefined)
  vi.stubGlobal('WebAssembly', { compileStreaming: async () => ({}) })
  vi.stubGlobal('Worker', WorkerWithEndlessPage)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a page that never ends is given up, and the document goes on without it', async () => {
  const worker = new WatchedWorker()
  const draw = (page: number) => worker.run({ do: 'draw', page, scale: 1, hidden: [] })
  await worker.run({ do: 'open', bytes: new Uint8Array() })
  await worker.run({ do: 'keepChanged', page: 1 })
  const endless = draw(ENDLESS_PAGE)
  await vi.advanceTimersByTimeAsync(100_000)
  expect(await endless).toMatchObject({ ok: false })
  expect(await draw(1)).toMatchObject({ ok: true })
  expect(await draw(ENDLESS_PAGE)).toMatchObject({ ok: false })
  expect(asked).toEqual([
    ['open', 'keepChanged', 'draw'],
    ['open', 'keepChanged', 'draw'],
  ])
})
