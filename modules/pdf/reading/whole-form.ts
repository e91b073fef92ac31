import type { FormField } from '../engine/messages'
import type { PdfReader } from '../engine/reader'

/** The fields of all pages. They are read once somebody needs them, behind whatever is in sight. */
export class WholeForm {
  #fields: Promise<readonly FormField[]> | undefined

  constructor(
    private readonly reader: PdfReader,
    private readonly pageCount: number,
  ) {}

  read(): Promise<readonly FormField[]> {
    this.#fields ??= this.#readAll().catch((error: unknown) => {
      // Whoever asks next gets another try.
      this.#fields = undefined
      throw error
    })
    return this.#fields
  }

  async #readAll(): Promise<readonly FormField[]> {
    const pages = Array.from({ length: this.pageCount }, (_, page) => page)
    const read = await Promise.all(pages.map(page => this.reader.ask<'readFields'>({ do: 'readFields', page }, 2)))
    return read.flat()
  }
}
