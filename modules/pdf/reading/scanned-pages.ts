// Scanned pages have no letters. This computer reads their pictures; where it cannot make them out, the legal service reads the file.

import type { PdfApi } from '../../../bridge'
import type { ScanText } from '../../../main/hosts/pdf/channels'
import { Store } from '../../editor'
import type { PageText } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import type { PageTexts } from './page-texts'
import type { ServiceScan } from './service-scan'

/** Between two batches, pages that come into sight are drawn. */
const PAGES_AT_ONCE = 16

/** Somebody who waits for a page, which takes seconds. */
export interface ScanWatch {
  /** He waits no longer. Without anybody who does, the page is not read on. */
  signal?: AbortSignal
  /** How much of the page is read, from 0 to 1. */
  onProgress?: (share: number) => void
}

interface Reading {
  readonly watches: Set<ScanWatch>
  readonly ending: AbortController
  isDone: boolean
  text: Promise<PageText | undefined>
}

let lastReading = 0

export class ScannedPages {
  /** Each is read once. */
  readonly #readings = new Map<number, Reading>()
  /** Pages that the service may read better, once it can. */
  readonly #doubtful = new Set<number>()
  /** These it can read better now. The engine, which has kept what this computer made of them, lists them no more. */
  readonly #unread = new Set<number>()
  #round = 0
  /** The page that has got its words last, whoever wanted them. */
  readonly latest = new Store<{ page?: number; count: number }>({ count: 0 })

  constructor(
    private readonly api: Pick<PdfApi, 'readScan' | 'stopReading' | 'onScanProgress'>,
    private readonly reader: PdfReader,
    private readonly texts: PageTexts,
    readonly service: ServiceScan,
  ) {}

  /** The page's text from then on. Nothing for a page that is no scan, or cannot be read, and when nobody waits for it any more. */
  read(page: number, watch: ScanWatch = {}): Promise<PageText | undefined> {
    if (watch.signal?.aborted) return Promise.resolve(undefined)
    this.#beginRound()
    const reading = this.#readings.get(page) ?? this.#begin(page)
    reading.watches.add(watch)
    watch.signal?.addEventListener('abort', () => {
      reading.watches.delete(watch)
      if (reading.isDone || reading.watches.size > 0) return
      reading.ending.abort()
      if (this.#readings.get(page) === reading) this.#readings.delete(page)
    })
    return reading.text
  }

  /** The document's pages that were not read yet. */
  async list(count: number, signal?: AbortSignal): Promise<number[]> {
    this.#beginRound()
    const pages = [...this.#unread]
    for (let from = 0; from < count; from += PAGES_AT_ONCE) {
      pages.push(...(await this.reader.ask<'listScans'>({ do: 'listScans', from, to: from + PAGES_AT_ONCE }, 3, signal)))
    }
    return pages.toSorted((one, other) => one - other)
  }

  #beginRound(): void {
    const { round } = this.service.store.snapshot
    if (round === this.#round) return
    this.#round = round
    for (const page of this.#doubtful) {
      this.#readings.delete(page)
      this.#unread.add(page)
    }
    this.#doubtful.clear()
  }

  #begin(page: number): Reading {
    const watches = new Set<ScanWatch>()
    const ending = new AbortController()
    const text = this.#read(page, ending.signal, share => watches.forEach(({ onProgress }) => onProgress?.(share)))
    const reading: Reading = { watches, ending, isDone: false, text: text.finally(() => (reading.isDone = true)) }
    this.#readings.set(page, reading)
    return reading
  }

  async #read(page: number, signal: AbortSignal, tell: (share: number) => void): Promise<PageText | undefined> {
    try {
      const isUnread = this.#unread.delete(page)
      const [scan] = isUnread ? [page] : await this.reader.ask<'listScans'>({ do: 'listScans', from: page, to: page + 1 }, 2)
      if (scan === undefined) return undefined
      const picture = await this.reader.ask<'drawScan'>({ do: 'drawScan', page }, 2)
      const here = signal.aborted ? undefined : await this.#readHere(picture, signal, tell)
      if (signal.aborted) return undefined
      const found = here && !here.isDoubtful ? here : ((await this.#readByService(page)) ?? here)
      if (!found || found.isDoubtful) this.#doubtful.add(page)
      if (!found) return undefined
      const text = this.texts.keep(page, await this.reader.ask<'keepScan'>({ do: 'keepScan', page, scan: found }, 1))
      this.latest.change({ page, count: this.latest.snapshot.count + 1 })
      return text
    } catch (error) {
      console.error(`The scanned page ${page + 1} could not be read.`, error)
      return undefined
    }
  }

  async #readHere(picture: Uint8Array, signal: AbortSignal, tell: (share: number) => void): Promise<ScanText | undefined> {
    const reading = ++lastReading
    const endHearing = this.api.onScanProgress(progress => progress.reading === reading && tell(progress.share))
    signal.addEventListener('abort', () => this.api.stopReading(reading))
    return this.api.readScan(reading, picture).finally(endHearing)
  }

  /** The service does not tell where on the page the words are. */
  async #readByService(page: number): Promise<ScanText | undefined> {
    const text = await this.service.read(page)
    return text === undefined ? undefined : { text, boxes: Array.from({ length: text.length * 4 }, () => 0) }
  }
}
