// What can be undone: the whole deck as it was before each step. Snapshots share everything that did not change, so they cost little.

import { restoreSnapshot, takeSnapshot, type TxnSnapshot } from '../../pptx/edit'
import type { OpenedDeck } from '../../pptx/model'

/** The slides that may look different, by their ids. */
export type Touched = ReadonlySet<string> | 'all'

interface Step {
  name?: string
  /** The deck before the step. */
  before: TxnSnapshot
  /** The number of that state. */
  state: number
  touched: Touched
}

const UNDO_STEPS = 50

export class DeckHistory {
  readonly #undo: Step[] = []
  #redo: Step[] = []

  constructor(
    private readonly opened: OpenedDeck,
    /** The number of the deck's present state. One that comes back by undoing has its old number again. */
    public state: number,
    private lastState: number,
  ) {}

  get canUndo(): boolean {
    return this.#undo.length > 0
  }

  get canRedo(): boolean {
    return this.#redo.length > 0
  }

  /** An edit tells what it has touched. If that is nothing, whatever it did half-way is undone. */
  run(edit: () => Touched | undefined, name?: string): Touched | undefined {
    const before = takeSnapshot(this.opened)
    const touched = edit()
    if (!touched) {
      restoreSnapshot(this.opened, before)
      return undefined
    }
    const last = this.#undo.at(-1)
    if (last && name !== undefined && last.name === name && !this.canRedo) last.touched = union(last.touched, touched)
    else this.#undo.push({ name, before, state: this.state, touched })
    if (this.#undo.length > UNDO_STEPS) this.#undo.shift()
    this.#redo = []
    this.state = ++this.lastState
    return touched
  }

  /** With a name only when that step was the last. */
  undo(name?: string): Touched | undefined {
    if (name !== undefined && this.#undo.at(-1)?.name !== name) return undefined
    return this.#go(this.#undo, this.#redo)
  }

  redo(): Touched | undefined {
    return this.#go(this.#redo, this.#undo)
  }

  /** Back to before the first edit of that name, as a step of its own. */
  undoStep(name: string): Touched | undefined {
    const step = this.#undo.find(candidate => candidate.name === name)
    if (!step) return undefined
    return this.run(() => {
      restoreSnapshot(this.opened, step.before)
      // The records of a snapshot serve once.
      step.before = takeSnapshot(this.opened)
      return 'all'
    })
  }

  #go(from: Step[], to: Step[]): Touched | undefined {
    const step = from.pop()
    if (!step) return undefined
    to.push({ ...step, before: takeSnapshot(this.opened), state: this.state })
    restoreSnapshot(this.opened, step.before)
    this.state = step.state
    return step.touched
  }
}

function union(one: Touched, other: Touched): Touched {
  return one === 'all' || other === 'all' ? 'all' : new Set([...one, ...other])
}
