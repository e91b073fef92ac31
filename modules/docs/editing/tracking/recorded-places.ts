// Where the places of an edit lie in the recorded one, which keeps what the edit deletes.

import type { Transaction } from 'prosemirror-state'
import { Mapping, ReplaceStep } from 'prosemirror-transform'

export class RecordedPlaces {
  readonly #edit: Transaction
  readonly #recorded: Transaction
  /** For each step of the edit the place among the recorded ones of that which inserts the same. */
  readonly #twins: number[] = []
  /** What lies before it is still the same in both. Thousands of words are replaced from the last to the first. */
  #firstChange = Infinity
  #counted = 0

  constructor(edit: Transaction, recorded: Transaction) {
    this.#edit = edit
    this.#recorded = recorded
  }

  /** The next step to be recorded inserts what the next one of the edit does. */
  addTwin(): void {
    this.#twins.push(this.#recorded.steps.length)
  }

  /** From the edit's document before that step to what is recorded so far. Asked for each step in turn. */
  before(index: number): Mapping {
    const { maps: edited } = this.#edit.mapping
    const { maps } = this.#recorded.mapping
    for (const map of [...edited.slice(Math.max(0, index - 1), index), ...maps.slice(this.#counted)])
      map.forEach(from => (this.#firstChange = Math.min(this.#firstChange, from)))
    this.#counted = maps.length
    const step = this.#edit.steps[index]
    const way = new Mapping()
    if (step instanceof ReplaceStep && step.to < this.#firstChange) return way
    // Back to the state before, then forward over what is recorded. Places in inserted text find it again by its twin.
    for (const map of edited.slice(0, index).toReversed()) way.appendMap(map.invert())
    maps.forEach((map, at) => {
      // Steps before it that insert nothing name the same place.
      const twin = this.#twins.lastIndexOf(at)
      way.appendMap(map, twin < 0 ? undefined : index - 1 - twin)
    })
    return way
  }
}
