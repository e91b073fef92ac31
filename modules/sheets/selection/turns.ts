// Keys, commands and pastes one after the other: hands are faster than long lists, and press the next key while the last one still looks
// for its cells.

type Turn = () => Promise<unknown> | void

export class Turns {
  readonly #waiting: Turn[] = []
  /** What is still at work. */
  #works = 0
  /** A turn may consist of others. */
  #isInside = false

  /** Whether `take` would wait. */
  get areTaken(): boolean {
    return this.#works > 0 && !this.#isInside
  }

  /** At once, or after all that was taken before. What comes next waits for what `turn` answers. */
  take(turn: Turn): void {
    if (this.areTaken) this.#waiting.push(turn)
    else this.#begin(turn)
  }

  #begin(turn: Turn): void {
    const isInside = this.#isInside
    this.#isInside = true
    try {
      const work = turn()
      if (!work) return
      this.#works++
      void work.finally(() => {
        this.#works--
        this.#next()
      })
    } finally {
      this.#isInside = isInside
    }
  }

  #next(): void {
    if (this.#works > 0 || this.#waiting.length === 0) return
    try {
      this.#begin(this.#waiting.shift()!)
    } finally {
      // The others have their turn also when one fails.
      this.#next()
    }
  }
}
