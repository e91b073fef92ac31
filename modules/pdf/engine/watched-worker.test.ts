/*
 * Runs WatchedWorker against a fake worker that answers in a microtask, stays silent for one page
 * and reports itself spent from another page upwards. Each fake adds its own list to `asked` when
 * constructed, so the nested lists show both how many workers were started and what each was sent.
 * The globals are stubbed before each test, since a WatchedWorker compiles and starts as soon as
 * it is made.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PdfRequest } from './messages'
import { WatchedWorker } from './watched-worker'

const ENDLESS_PAGE = 3
/**
 * Also the lowest page whose answer says `isSpent`, so page 5 fails and is spent at once.
 */
const HEAVY_PAGE = 4
const CRASHING_PAGE = 5

/** What each worker was asked, without PDFium itself. */
let asked: string[][]

class WorkerWithEndlessPage {
  onmessage: ((event: { data: unknown }) => void) | undefined
  readonly #asked: string[] = []

  constructor() {
    asked.push(this.#asked)
  }

  postMessage(request: PdfRequest): void {
    // The compiled module is posted through here too; it has no `do`, so it is neither listed nor
    // answered.
    if (!('do' in request)) return
    this.#asked.push(request.do)
    if ('page' in request && request.page === ENDLESS_PAGE) return
    const page = 'page' in request ? request.page : 0
    const data = { ok: page !== CRASHING_PAGE, value: request.do, isSpent: page >= HEAVY_PAGE }
    queueMicrotask(() => this.onmessage!({ data }))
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
  // Twelve checks of 5 000 ms make 60 000 ms, so this passes the limit.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(await endless).toMatchObject({ ok: false })
  expect(await draw(1)).toMatchObject({ ok: true })
  expect(await draw(ENDLESS_PAGE)).toMatchObject({ ok: false })
  // The second try at the endless page is refused without being posted, so it adds neither an
  // entry nor a third list.
  expect(asked).toEqual([
    ['open', 'keepChanged', 'draw'],
    ['open', 'keepChanged', 'draw'],
  ])
})

test('a page that has filled the memory gives it back, and the document goes on with all that was read', async () => {
  const worker = new WatchedWorker()
  await worker.run({ do: 'open', bytes: new Uint8Array() })
  await worker.run({ do: 'keepChanged', page: 1 })
  for (const page of [HEAVY_PAGE, 1]) expect(await worker.run({ do: 'readLinks', page })).toMatchObject({ ok: true })
  expect(asked).toEqual([
    ['open', 'keepChanged', 'readLinks'],
    ['open', 'keepChanged', 'readLinks'],
  ])
})

test('a page that brings PDFium to a stop twice is not tried again', async () => {
  const worker = new WatchedWorker()
  await worker.run({ do: 'open', bytes: new Uint8Array() })
  for (let time = 0; time < 9; time++) expect(await worker.run({ do: 'readLinks', page: CRASHING_PAGE })).toMatchObject({ ok: false })
  // Two failures use up the page's tries; the other seven calls return at once, and the third
  // worker only gets the document again.
  expect(asked).toEqual([['open', 'readLinks'], ['open', 'readLinks'], ['open']])
})
