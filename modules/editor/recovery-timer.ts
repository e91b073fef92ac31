// When recovery copies are made: as soon as the user rests, and from time to time in long writing.

const REST_MS = 2_000
/** What a crash may cost one who never stops typing. */
const LONGEST_WAIT_MS = 15_000

export class RecoveryTimer {
  readonly #keep: () => void
  #timer: ReturnType<typeof setTimeout> | undefined
  /** Missing while nothing waits to be kept. */
  #changedSince: number | undefined

  constructor(keep: () => void) {
    this.#keep = keep
  }

  changed(): void {
    this.#changedSince ??= Date.now()
    this.#keepAfter(Math.min(REST_MS, Math.max(0, this.#changedSince + LONGEST_WAIT_MS - Date.now())))
  }

  /** A full disk does not get emptier at once. */
  tryAgain(): void {
    this.#keepAfter(LONGEST_WAIT_MS)
  }

  /** There is nothing to keep until the next change. */
  stop(): void {
    clearTimeout(this.#timer)
    this.#changedSince = undefined
  }

  #keepAfter(delayMs: number): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      this.#changedSince = undefined
      this.#keep()
    }, delayMs)
  }
}
