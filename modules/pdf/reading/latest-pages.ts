// What was read of the pages that were asked for last. Of a long document, far pages go again.

export class LatestPages<Read> {
  /** The last used at the end. */
  readonly #pages = new Map<number, Read>()

  constructor(private readonly most: number) {}

  get(page: number): Read | undefined {
    return this.#pages.get(page)
  }

  keep(page: number, read: Read): Read {
    this.#pages.delete(page)
    this.#pages.set(page, read)
    const [oldest] = this.#pages.keys()
    if (this.#pages.size > this.most) this.#pages.delete(oldest!)
    return read
  }

  drop(page: number): void {
    this.#pages.delete(page)
  }
}
