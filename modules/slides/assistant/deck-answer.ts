// What one answer of the assistant does to the deck: a step of its own, in which nobody else works.

import type { EditOp, ShownSlide } from '../../../main/hosts/slides/channels'
import type { Texts } from '../../../page/strings'
import type { RunningAnswer } from '../../assistant'
import { finishWork } from '../editing/open-deck'
import type { SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { inSlideNumbers, withSlideIndexes } from './slide-numbers'
import { toldRoom, type Unit } from './told-room'

/** Elements that the model hears of. It hears nothing of a greater change but that it is made. */
const MOST_LOOKED_AT = 20
const LOOK_AGAIN_MS = 200
/** They make a new slide behind that which they name, and leave it as it is. */
const BESIDE: ReadonlySet<unknown> = new Set(['duplicateSlide', 'addBlankSlide'])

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
  /** The slides that the model knows, as they were then. */
  readonly #known = new Map<string, number>()
  /** Those among them that somebody else has changed since. What the model writes there would bring back the old words. */
  readonly #outdated = new Set<string>()

  constructor(
    private readonly desk: SlidesDesk,
    private readonly t: Texts<SlidesKey>,
  ) {}

  hasRead(slides: readonly ShownSlide[]): void {
    for (const { id, version } of slides) {
      this.#known.set(id, version)
      this.#outdated.delete(id)
    }
  }

  /** Answers the name of the step. From its first change to its end the user only looks on. */
  async begin(answer: RunningAnswer): Promise<string> {
    if (this.#step !== undefined) return this.#step
    const { editor, text, view } = this.desk
    // What the user is writing is his: the answer waits until he has left the text, also one that he opens while the last letters are on
    // their way. From there to the reservation nothing may be awaited.
    const isWriting = (): boolean => text.focus !== undefined && isInText()
    do {
      const isWaiting = (): boolean => isWriting() && !answer.stopped.aborted
      if (isWaiting()) await answer.waitForUser(untilNot(isWaiting))
      await finishWork(this.desk)
    } while (isWriting() && !answer.stopped.aborted)
    if (answer.stopped.aborted) throw new Error('The user has stopped the answer')
    text.close()
    const { slides, state } = editor.snapshot.deck
    this.#before = new Set(slides.map(({ id }) => id))
    for (const { id, version } of slides) if (this.#known.has(id) && this.#known.get(id) !== version) this.#outdated.add(id)
    this.#stateBefore = state
    this.#step = editor.newStep()
    editor.queue.reserve(this.#step, this.t('assistantChanges'))
    view.change({ stopAssistant: () => answer.stop() })
    return this.#step
  }

  /** All or none, told in words for the model. */
  async edit(ops: EditOp[], running: RunningAnswer): Promise<string> {
    const { editor } = this.desk
    const step = await this.begin(running)
    this.mustKnow(ops.map(({ target }) => Object(target).slide as unknown))
    const slideIds = (): string[] => editor.snapshot.deck.slides.map(({ id }) => id)
    const before = slideIds()
    const { applied, failures, records = [] } = await editor.edit(ops.map(withSlideIndexes), step)
    if (failures) throw new Error(failures.map(({ index, error }) => `[${index}] ${inSlideNumbers(error)}`).join('\n'))
    const newSlides = slideIds().filter(id => !before.includes(id))
    const created = [...new Set([...records.flatMap(record => record.created ?? []), ...newSlides])]
    for (const [index, { op, target }] of ops.entries()) {
      if (BESIDE.has(op)) continue
      const { slideIds: replacedOn, count } = Object(records[index]?.after) as { slideIds?: readonly string[]; count?: number }
      const { slide } = Object(target) as { slide?: string | number }
      if (replacedOn && count) this.touch(replacedOn)
      else this.touch(slide === undefined ? slideIds() : [typeof slide === 'number' ? (before[slide - 1] ?? '') : slide])
    }
    this.touch(created)
    const replaced = records.flatMap(({ after }) => (Object(after) as { count?: number }).count ?? [])
    const room = await this.#room()
    return JSON.stringify({
      applied,
      created,
      ...(replaced.length > 0 && { replacedPlaces: replaced }),
      ...(room.length > 0 && { mendThese: room }),
    })
  }

  /** By their ids or numbers. Refuses those that look different by now. */
  mustKnow(slides: readonly unknown[]): void {
    const all = this.desk.editor.snapshot.deck.slides
    const changed = slides.filter(slide => this.#outdated.has(typeof slide === 'number' ? (all[slide - 1]?.id ?? '') : String(slide)))
    if (changed.length === 0) return
    const names = [...new Set(changed)].join(', ')
    throw new Error(
      `Nothing was done: the user has worked on slide ${names} since you read it. Read it again, and keep what he has changed`,
    )
  }

  /** What does not fit on the slides that were changed. */
  async #room(): Promise<string[]> {
    const slides = this.desk.editor.snapshot.deck.slides.filter(({ id }) => this.#touched.has(id))
    if (slides.length > MOST_LOOKED_AT) return []
    const told = await Promise.all(slides.map(async ({ id }) => this.roomOn(id, 'EMU')))
    return told.flatMap((faults, index) => faults.map(fault => `${slides[index]!.id}: ${fault}`))
  }

  async roomOn(slideId: string, unit: Unit): Promise<string[]> {
    const { slides, store } = this.desk.editor
    await slides.read(slideId)
    const shown = store.snapshot.drawings.get(slideId)
    return shown ? toldRoom(shown.slide, unit) : []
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
    // Its own changes are no news to the model.
    for (const { id, version } of slides) if (this.#known.has(id) && !this.#outdated.has(id)) this.#known.set(id, version)
    const slideIds = slides.filter(({ id }) => this.#touched.has(id)).map(({ id }) => id)
    this.#touched.clear()
    // A new slide in the place of another is one change.
    const created = slideIds.filter(id => !this.#before.has(id)).length
    const deletedCount = Math.max(0, [...this.#before].filter(id => !slides.some(slide => slide.id === id)).length - created)
    if (slideIds.length + deletedCount === 0) return undefined
    return { step, slideIds, deletedCount, stateBefore: this.#stateBefore, stateAfter }
  }
}

async function untilNot(isSo: () => boolean): Promise<void> {
  while (isSo()) await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN_MS))
}

/** The keyboard is on the slide, and not in the conversation. */
function isInText(): boolean {
  return document.activeElement?.closest('.slide-canvas') !== null && document.hasFocus()
}
