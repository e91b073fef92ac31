// Hands are faster than the host. What they do while something is on its way is kept, and done in its order once that is there.

/** What never comes holds nobody up for good. Each act that is done begins it anew. */
const PATIENCE_MS = 5_000

export class HeldActs {
  readonly #acts: (() => void)[] = []
  #isActing = false
  #patience: ReturnType<typeof setTimeout> | undefined
  readonly #waiting: (() => void)[] = []

  constructor(private readonly mayAct: () => boolean) {}

  /** What comes now has to wait, too. */
  get isHolding(): boolean {
    return this.#acts.length > 0 && !this.#isActing
  }

  /** One of them is being done: it is not to be held again. */
  get isActing(): boolean {
    return this.#isActing
  }

  hold(act: () => void): void {
    this.#acts.push(act)
    this.#patience ??= this.#wait()
  }

  #wait(): ReturnType<typeof setTimeout> {
    return setTimeout(() => this.#act(() => true), PATIENCE_MS)
  }

  /** To be called when something has come. All others hear of that first. */
  go(): void {
    if (this.#acts.length > 0) queueMicrotask(() => this.#act(this.mayAct))
  }

  /** Resolves when all is done. */
  async end(): Promise<void> {
    if (this.#acts.length > 0) await new Promise<void>(resolve => this.#waiting.push(resolve))
  }

  #act(mayAct: () => boolean): void {
    if (this.#isActing) return
    this.#isActing = true
    const [next] = this.#acts
    while (this.#acts.length > 0 && mayAct()) this.#acts.shift()!()
    this.#isActing = false
    if (this.#acts[0] === next) return
    clearTimeout(this.#patience)
    this.#patience = this.#acts.length > 0 ? this.#wait() : undefined
    if (this.#patience) return
    for (const tell of this.#waiting.splice(0)) tell()
  }
}
