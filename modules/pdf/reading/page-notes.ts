// The comments and marks that the document has, on the pages near the screen.

import type { SavedNote } from '../engine/messages'
import type { PdfReader } from '../engine/reader'

export class PageNotes {
  readonly #pages = new Map<number, readonly SavedNote[]>()

  constructor(private readonly reader: PdfReader) {}

  /** None while they are not read. */
  on(page: number): readonly SavedNote[] {
    return this.#pages.get(page) ?? []
  }

  find(key: string): SavedNote | undefined {
    return [...this.#pages.values()].flat().find(note => note.key === key)
  }

  /** Notes stay as they are: the user's changes are kept beside them. */
  async read(page: number, signal: AbortSignal): Promise<readonly SavedNote[]> {
    const notes = this.#pages.get(page) ?? (await this.reader.ask<'readNotes'>({ do: 'readNotes', from: page, to: page + 1 }, 2, signal))
    this.#pages.set(page, notes)
    return notes
  }
}
