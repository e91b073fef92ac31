// The texts of the pages near the screen, with the places of their characters.

import type { PlacedText } from '../../../main/pdf/pdfium'
import type { PageText } from '../engine/messages'
import type { PdfReader, Urgency } from '../engine/reader'
import { LatestPages } from './latest-pages'
import { selectionAfter, type TextSelection } from './selected-text'

const KEPT_PAGES = 60
/** A page that takes longer to draw must not hold up whoever saves. */
const MOST_WAIT_MS = 5_000

export class PageTexts {
  readonly #texts = new LatestPages<PageText>(KEPT_PAGES)
  /** Pages whose words the user has changed. */
  readonly #changed = new Set<number>()

  /** Pages that show words which are not read yet. */
  readonly #awaited = new Map<number, Promise<void>>()

  constructor(private readonly reader: PdfReader) {}

  /** Nothing while it is not read. */
  known(page: number): PageText | undefined {
    return this.#texts.get(page)
  }

  async read(page: number, urgency: Urgency = 1): Promise<PageText> {
    return this.keep(page, this.#texts.get(page) ?? (await this.reader.ask<'readText'>({ do: 'readText', page }, urgency)))
  }

  /** What is found and selected on the page from now on, and until now. */
  async keepChanged(page: number, text: PlacedText): Promise<{ before: PageText | undefined; after: PageText }> {
    this.#changed.add(page)
    const after = await this.reader.ask<'keepChanged'>({ do: 'keepChanged', page, text })
    const before = this.known(page)
    return { before, after: this.keep(page, after) }
  }

  /** The page shows other words from now on. Answers what ends the wait for them. */
  awaitChanged(page: number): () => void {
    let resolve!: () => void
    const wait = new Promise<void>(resolved => (resolve = resolved))
    const end = (): void => {
      clearTimeout(timer)
      if (this.#awaited.get(page) === wait) this.#awaited.delete(page)
      resolve()
    }
    const timer = setTimeout(end, MOST_WAIT_MS)
    this.#awaited.set(page, wait)
    return end
  }

  isAwaited(page: number): boolean {
    return this.#awaited.has(page)
  }

  /** What is selected, among the words that its pages show. */
  async selectedNow(selection: TextSelection): Promise<TextSelection> {
    let now = selection
    const pages = [...new Set([selection.anchor.page, selection.head.page])].map(page => ({ page, before: this.known(page) }))
    for (const { page, before } of pages) {
      while (this.#awaited.has(page)) await this.#awaited.get(page)
      const after = this.known(page)
      if (before && after && before !== after) now = selectionAfter(before, after, page, now)
    }
    return now
  }

  /** The words of all other pages are those of the document again. */
  keepOnly(changed: ReadonlySet<number>): void {
    for (const page of this.#changed) {
      if (changed.has(page)) continue
      this.#changed.delete(page)
      this.#texts.drop(page)
      this.reader
        .ask<'keepChanged'>({ do: 'keepChanged', page })
        .catch(error => console.error(`The text of page ${page + 1} could not be read again.`, error))
    }
  }

  keep(page: number, text: PageText): PageText {
    return this.#texts.keep(page, text)
  }
}
