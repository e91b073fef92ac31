import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { startEngine, type OpenedDocument } from './engine'
import type { SavedDocument } from '../records/messages'

/** The worker's own code in this thread. What it is told comes in turn, as copies. */
class WorkerHere {
  static readonly running = new Set<WorkerHere>()
  static started = 0
  onmessage: (event: { data: unknown }) => void = () => undefined
  readonly #scope: { onmessage?: (event: { data: unknown }) => void; postMessage: (data: unknown) => void } = {
    postMessage: data => this.#answer(data),
  }
  #loading: Promise<unknown>

  constructor() {
    WorkerHere.running.add(this)
    WorkerHere.started++
    vi.resetModules()
    vi.stubGlobal('self', this.#scope)
    this.#loading = import('./docx.worker')
  }

  postMessage(message: unknown): void {
    const data = structuredClone(message)
    this.#loading = this.#loading.then(() => this.#scope.onmessage!({ data }))
  }

  terminate(): void {
    WorkerHere.running.delete(this)
  }

  #answer(data: unknown): void {
    if (WorkerHere.running.has(this)) this.onmessage({ data: structuredClone(data) })
  }
}

const LONG_MS = 10 * 60_000
let hasFocus = false
let comeBack: () => void
const SAVED: SavedDocument = { blocks: [{ kind: 'kept', source: '1' }] }

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  vi.stubGlobal('Worker', WorkerHere)
  vi.stubGlobal('document', { hasFocus: () => hasFocus })
  vi.stubGlobal('addEventListener', (_name: 'focus', heard: () => void) => (comeBack = heard))
  WorkerHere.running.clear()
  WorkerHere.started = 0
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Until no worker runs; one may still be loading when the time begins to pass. */
const rest = (): Promise<boolean> =>
  vi.waitUntil(
    async () => {
      await vi.advanceTimersByTimeAsync(LONG_MS)
      return WorkerHere.running.size === 0
    },
    { timeout: 60_000 },
  )

test('a worker without work ends, and documents are saved by the next one as if it had stayed', async () => {
  const engine = startEngine()
  const body = '<w:p><w:r><w:t>gone</w:t></w:r></w:p><w:p><w:r><w:t>kept</w:t></w:r></w:p>'
  const lease = await engine.open(await docxBytes(body))
  const blank = await engine.blank({})
  const before = [await lease.bytes(SAVED), await blank.bytes({ blocks: [] })]
  await rest()
  // Both are asked for before the file has been read again.
  expect(await Promise.all([lease.bytes(SAVED), blank.bytes({ blocks: [] })])).toEqual(before)
  expect(WorkerHere.started).toBe(2)

  await rest()
  const other = await engine.open(await docxBytes('<w:p/>'))
  expect(await lease.bytes(SAVED)).toEqual(before[0])
  other.close()
  expect(await lease.bytes(SAVED)).toEqual(before[0])
})

test('the first pages of a long document come before the whole, look as in it, and cannot be saved', async () => {
  const paragraph = `<w:p><w:r><w:t>${'said property '.repeat(500)}</w:t></w:r></w:p>`
  const landscape = '<w:sectPr><w:pgSz w:w="16838" w:h="11906"/></w:sectPr>'
  const heard: OpenedDocument[] = []
  const open = async (body: string) => startEngine().open(await docxBytes(body), beginning => heard.push(beginning))
  const whole = await open(`${paragraph.repeat(150)}<w:p><w:pPr>${landscape}</w:pPr></w:p>${paragraph}<w:sectPr/>`)
  const { blocks } = whole.takeContent()
  expect(blocks).toHaveLength(152)
  const [beginning] = heard
  expect(beginning!.takeContent().blocks).toEqual(blocks.slice(0, 100))
  expect(beginning!.shown.sections.map(({ settings }) => settings.pageWidth)).toEqual([16838])
  await expect(beginning!.bytes(SAVED)).rejects.toThrow()

  await open(paragraph)
  await open(`<w:p><w:r><w:t>${'said property '.repeat(100_000)}</w:t></w:r></w:p>`)
  expect(heard).toHaveLength(1)
})

test('the worker stays while the page has the keyboard, and is back with it', async () => {
  const engine = startEngine()
  const lease = await engine.open(await docxBytes('<w:p/>'))
  hasFocus = true
  await vi.advanceTimersByTimeAsync(LONG_MS)
  expect(WorkerHere.started).toBe(1)
  expect(WorkerHere.running.size).toBe(1)
  hasFocus = false
  await rest()
  comeBack()
  expect(WorkerHere.running.size).toBe(1)

  await rest()
  lease.close()
  expect(WorkerHere.running.size).toBe(0)
  await expect(lease.bytes(SAVED)).rejects.toThrow('closed')
})
