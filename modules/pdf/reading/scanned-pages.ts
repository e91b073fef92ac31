// Scanned pages have no letters. This computer reads their pictures; where it cannot make them out, the legal service reads the file.

import type { PdfApi } from '../../../bridge'
import type { ScanText } from '../../../main/pdf/host/channels'
import type { PageText } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import type { PageTexts } from './page-texts'
import type { ServiceScan } from './service-scan'

/** Between two batches, pages that come into sight are drawn. */
const PAGES_AT_ONCE = 16

export class ScannedPages {
  /** Each is read once. */
  readonly #readings = new Map<number, Promise<PageText | undefined>>()
  /** Pages that the service may read better, once it can. */
  readonly #doubtful = new Set<number>()
  #round = 0

  constructor(
    private readonly api: Pick<PdfApi, 'readScan'>,
    private readonly reader: PdfReader,
    private readonly texts: PageTexts,
    readonly service: ServiceScan,
  ) {}

  /** The page's text from then on. Nothing for a page that is no scan, or cannot be read. */
  read(page: number): Promise<PageText | undefined> {
    const { round } = this.service.store.snapshot
    if (round !== this.#round) {
      this.#round = round
      for (const doubtful of this.#doubtful) this.#readings.delete(doubtful)
      this.#doubtful.clear()
    }
    const reading = this.#readings.get(page) ?? this.#read(page)
    this.#readings.set(page, reading)
    return reading
  }

  /** Of the document's pages, those that were not read yet. */
  async list(count: number, signal?: AbortSignal): Promise<number[]> {
    const pages: number[] = []
    for (let from = 0; from < count; from += PAGES_AT_ONCE) {
      pages.push(...(await this.reader.ask<'listScans'>({ do: 'listScans', from, to: from + PAGES_AT_ONCE }, 3, signal)))
    }
    return pages
  }

  async #read(page: number): Promise<PageText | undefined> {
    try {
      const [scan] = await this.reader.ask<'listScans'>({ do: 'listScans', from: page, to: page + 1 }, 2)
      if (scan === undefined) return undefined
      const here = await this.api.readScan(await this.reader.ask<'drawScan'>({ do: 'drawScan', page }, 2))
      const found = here && !here.isDoubtful ? here : ((await this.#readByService(page)) ?? here)
      if (!found || found.isDoubtful) this.#doubtful.add(page)
      return found && this.texts.keep(page, await this.reader.ask<'keepScan'>({ do: 'keepScan', page, scan: found }, 1))
    } catch (error) {
      console.error(`The scanned page ${page + 1} could not be read.`, error)
      return undefined
    }
  }

  /** It does not tell where on the page the words are. */
  async #readByService(page: number): Promise<ScanText | undefined> {
    const text = await this.service.read(page)
    return text === undefined ? undefined : { text, boxes: Array.from({ length: text.length * 4 }, () => 0) }
  }
}
