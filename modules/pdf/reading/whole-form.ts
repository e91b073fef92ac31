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
    const pages = Array.from({ length: this.pageCount }, (_, page) => page)
    this.#fields ??= Promise.all(pages.map(page => this.reader.ask<'readFields'>({ do: 'readFields', page }, 2))).then(read => read.flat())
    return this.#fields
  }
}
