// Jobs on one file run one after the other, in the order in which they were asked for: an older state never replaces a newer one
// because it took longer to write.

export class Turns {
  readonly #last = new Map<string, Promise<unknown>>()

  /** Those on other files go on meanwhile. */
  take<Result>(path: string, job: () => Promise<Result>): Promise<Result> {
    return this.takeAll([path], job)
  }

  /** For a job on several files: whatever is asked for later on any of them waits for it. */
  takeAll<Result>(paths: readonly string[], job: () => Promise<Result>): Promise<Result> {
    const mine = Promise.allSettled(paths.map(path => this.#last.get(path) ?? Promise.resolve())).then(job)
    for (const path of paths) this.#last.set(path, mine)
    const forget = (): void => {
      for (const path of paths) if (this.#last.get(path) === mine) this.#last.delete(path)
    }
    mine.then(forget, forget)
    return mine
  }

  /** Resolves when everything that was asked for is done, or has failed. */
  async end(): Promise<void> {
    await Promise.allSettled(this.#last.values())
  }
}
