// The texts of the pages near the screen, with the places of their characters.

import type { PageText } from '../engine/messages'
import type { PdfReader, Urgency } from '../engine/reader'

const KEPT_PAGES = 60

export class PageTexts {
  /** The last used at the end. */
  readonly #texts = new Map<number, PageText>()

  constructor(private readonly reader: PdfReader) {}

  /** Nothing while it is not read. */
  known(page: number): PageText | undefined {
    return this.#texts.get(page)
  }

  async read(page: number, urgency: Urgency = 1): Promise<PageText> {
    return this.keep(page, this.#texts.get(page) ?? (await this.reader.ask<'readText'>({ do: 'readText', page }, urgency)))
  }

  keep(page: number, text: PageText): PageText {
    this.#texts.delete(page)
    this.#texts.set(page, text)
    const [oldest] = this.#texts.keys()
    if (this.#texts.size > KEPT_PAGES) this.#texts.delete(oldest!)
    return text
  }
}
