// Jobs on one file run one after the other, in the order in which they were asked for: an older state never replaces a newer one
// because it took longer to write.

export class Turns {
  readonly #last = new Map<string, Promise<unknown>>()

  /** Those on other files go on meanwhile. */
  take<Result>(path: string, job: () => Promise<Result>): Promise<Result> {
    const mine = (this.#last.get(path) ?? Promise.resolve()).then(job, job)
    this.#last.set(path, mine)
    const forget = (): void => {
      if (this.#last.get(path) === mine) this.#last.delete(path)
    }
    mine.then(forget, forget)
    return mine
  }

  /** Resolves when everything that was asked for is done, or has failed. */
  async end(): Promise<void> {
    await Promise.allSettled(this.#last.values())
  }
}
