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

  /** The file has been saved: its characters may have moved. */
  forget(): void {
    this.#texts.clear()
  }

  async read(page: number, urgency: Urgency = 1): Promise<PageText> {
    const text = this.#texts.get(page) ?? (await this.reader.ask<'readText'>({ do: 'readText', page }, urgency))
    this.#texts.delete(page)
    this.#texts.set(page, text)
    const [oldest] = this.#texts.keys()
    if (this.#texts.size > KEPT_PAGES) this.#texts.delete(oldest!)
    return text
  }
}
