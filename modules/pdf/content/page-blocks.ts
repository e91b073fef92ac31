// The pages' paragraphs as the document has them, whatever the user has changed. The page, the tools above it and the keys share them.

import type { PageText } from '../engine/messages'
import type { PdfReader } from '../engine/reader'
import { LatestPages } from '../reading/latest-pages'
import { textBlocks, type TextBlock } from './text-blocks'

const KEPT_PAGES = 20

export interface DividedPage {
  text: PageText
  blocks: readonly TextBlock[]
}

export class PageBlocks {
  readonly #pages = new LatestPages<Promise<DividedPage>>(KEPT_PAGES)

  constructor(private readonly reader: PdfReader) {}

  read(page: number): Promise<DividedPage> {
    const known = this.#pages.get(page)
    const read = this.#pages.keep(page, known ?? this.#divide(page))
    // Whoever asks again may have more luck.
    if (!known) read.catch(() => this.#pages.drop(page))
    return read
  }

  async #divide(page: number): Promise<DividedPage> {
    const [text, rules, cells] = await Promise.all([
      this.reader.ask<'readText'>({ do: 'readText', page, isOriginal: true }),
      this.reader.ask<'readRules'>({ do: 'readRules', page }),
      this.reader.ask<'readCells'>({ do: 'readCells', page }),
    ])
    return { text, blocks: textBlocks(text, rules, cells) }
  }
}
