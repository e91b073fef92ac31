/** Jobs that run one after the other, whatever becomes of each. */
export class Turns {
  #last: Promise<unknown> = Promise.resolve()
  #count = 0

  get isIdle(): boolean {
    return this.#count === 0
  }

  take<Result>(job: () => Promise<Result>): Promise<Result> {
    this.#count++
    const done = this.#last.then(job).finally(() => this.#count--)
    this.#last = done.catch(() => undefined)
    return done
  }

  /** Resolves when everything that was asked for so far is done. */
  async end(): Promise<void> {
    await this.#last
  }
}
