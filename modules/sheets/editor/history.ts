// What can be undone and redone. Old workbooks share almost everything with the present one, so keeping them costs little.

const MOST_STEPS = 1000

interface Step<View> {
  before: View
  after: View
  /** What it is a part of. */
  whole?: object
}

export class History<View> {
  #past: Step<View>[] = []
  #future: Step<View>[] = []

  get canUndo(): boolean {
    return this.#past.length > 0
  }

  get canRedo(): boolean {
    return this.#future.length > 0
  }

  get past(): readonly Step<View>[] {
    return this.#past
  }

  add(before: View, after: View, whole?: object): void {
    this.#past.push({ before, after, whole })
    if (this.#past.length > MOST_STEPS) this.#past.shift()
    this.#future = []
  }

  /** The last step has another end. */
  amend(after: View): void {
    const last = this.#past.at(-1)
    if (last) last.after = after
  }

  /** The steps of one whole that follow each other become one. */
  join(whole: object): void {
    const joined: Step<View>[] = []
    for (const step of this.#past) {
      const last = joined.at(-1)
      if (last?.whole === whole && step.whole === whole) last.after = step.after
      else joined.push(step)
    }
    this.#past = joined
  }

  /** Undefined when nothing is left. */
  undo(): Step<View> | undefined {
    const step = this.#past.pop()
    if (step) this.#future.push(step)
    return step
  }

  redo(): Step<View> | undefined {
    const step = this.#future.pop()
    if (step) this.#past.push(step)
    return step
  }

  /** The last such step never was, and neither were those after it. Each kind is looked for where there is none of the one before. */
  dropFrom(...kinds: ((step: Step<View>) => boolean)[]): Step<View>[] {
    const found = kinds.map(isMeant => this.#past.findLastIndex(isMeant)).find(at => at !== -1)
    return this.#past.splice(found ?? this.#past.length)
  }
}
