// What can be undone and redone. Old workbooks share almost everything with the present one, so keeping them costs little.

export class History<View> {
  readonly #depth: number
  #past: { before: View; after: View }[] = []
  #future: { before: View; after: View }[] = []

  constructor(depth = 1000) {
    this.#depth = depth
  }

  get canUndo(): boolean {
    return this.#past.length > 0
  }

  get canRedo(): boolean {
    return this.#future.length > 0
  }

  add(before: View, after: View): void {
    this.#past.push({ before, after })
    if (this.#past.length > this.#depth) this.#past.shift()
    this.#future = []
  }

  /** The last step has another end. */
  amend(after: View): void {
    const last = this.#past.at(-1)
    if (last) last.after = after
  }

  /** Undefined when nothing is left. */
  undo(): { before: View; after: View } | undefined {
    const step = this.#past.pop()
    if (step) this.#future.push(step)
    return step
  }

  redo(): { before: View; after: View } | undefined {
    const step = this.#future.pop()
    if (step) this.#past.push(step)
    return step
  }

  /** The last step never was. */
  drop(): { before: View; after: View } | undefined {
    return this.#past.pop()
  }
}
