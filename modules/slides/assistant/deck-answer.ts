// What one answer of the assistant does to the deck: a step of its own, in which nobody else works.

import type { EditOp } from '../../../main/slides/host/channels'
import type { Texts } from '../../../page/strings'
import type { RunningAnswer } from '../../assistant'
import { finishWork } from '../deck/open-deck'
import type { SlidesKey } from '../strings'
import type { SlidesDesk } from '../view/desk'

export interface DeckChange {
  step: string
  /** Those that are still there, in the order of the deck. */
  slideIds: readonly string[]
  deletedCount: number
  /** The numbers of the deck's states before and after the answer. */
  stateBefore: number
  stateAfter: number
}

export class DeckAnswer {
  #step: string | undefined
  #before: ReadonlySet<string> = new Set()
  #stateBefore = 0
  readonly #touched = new Set<string>()

  constructor(
    private readonly desk: SlidesDesk,
    private readonly t: Texts<SlidesKey>,
  ) {}

  /** Answers the name of the step. From its first change to its end the user only looks on. */
  async begin(answer: RunningAnswer): Promise<string> {
    if (this.#step !== undefined) return this.#step
    const { editor, text, view } = this.desk
    await finishWork(this.desk)
    text.close()
    await editor.queue.settle()
    const { slides, state } = editor.snapshot.deck
    this.#before = new Set(slides.map(({ id }) => id))
    this.#stateBefore = state
    this.#step = editor.newStep()
    editor.queue.reserve(this.#step, this.t('assistantChanges'))
    view.change({ stopAssistant: () => answer.stop() })
    return this.#step
  }

  /** All or none, told in words for the model. */
  async edit(ops: EditOp[], running: RunningAnswer): Promise<string> {
    const { editor } = this.desk
    const { applied, failures, records = [] } = await editor.edit(ops, await this.begin(running))
    if (failures) throw new Error(failures.map(({ index, error }) => `[${index}] ${error}`).join('\n'))
    const created = records.flatMap(record => record.created ?? [])
    const named = ops.map(({ target }) => (target as { slide?: unknown } | undefined)?.slide)
    const all = editor.snapshot.deck.slides.map(({ id }) => id)
    this.touch(named.includes(undefined) ? all : [...named.map(String), ...created])
    return JSON.stringify({ applied, created })
  }

  /** A new slide gives all of them other versions, since it may move their numbers. So what is changed is told apart. */
  touch(slideIds: Iterable<string>): void {
    for (const id of slideIds) this.#touched.add(id)
  }

  end(): DeckChange | undefined {
    const { editor, view } = this.desk
    const step = this.#step
    if (step === undefined) return undefined
    this.#step = undefined
    editor.queue.free()
    view.change({ stopAssistant: undefined })
    const { slides, state: stateAfter } = editor.snapshot.deck
    const slideIds = slides.filter(({ id }) => this.#touched.has(id)).map(({ id }) => id)
    this.#touched.clear()
    const deletedCount = [...this.#before].filter(id => !slides.some(slide => slide.id === id)).length
    if (slideIds.length + deletedCount === 0) return undefined
    return { step, slideIds, deletedCount, stateBefore: this.#stateBefore, stateAfter }
  }
}
