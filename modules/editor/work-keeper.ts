// When recovery copies are made: as soon as the user rests, and from time to time in long writing. Those of presentations are their
// host's business (`main/hosts/slides/saving/recovery-copies.ts`).

const REST_MS = 2_000
/** What a crash may cost one who never stops typing. */
const LONGEST_WAIT_MS = 15_000

export class WorkKeeper {
  readonly #keep: () => void
  #timer: ReturnType<typeof setTimeout> | undefined
  /** Missing while nothing waits to be kept. */
  #changedSince: number | undefined

  constructor(keep: () => void) {
    this.#keep = keep
  }

  changed(): void {
    clearTimeout(this.#timer)
    this.#changedSince ??= Date.now()
    const keep = (): void => {
      this.#changedSince = undefined
      this.#keep()
    }
    this.#timer = setTimeout(keep, Math.min(REST_MS, Math.max(0, this.#changedSince + LONGEST_WAIT_MS - Date.now())))
  }

  /** There is nothing to keep until the next change. */
  stop(): void {
    clearTimeout(this.#timer)
    this.#changedSince = undefined
  }
}
