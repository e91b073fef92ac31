// What one answer of the assistant does to the deck: a step of its own, in which nobody else works.

import type { EditOp, ShownSlide } from '../../../main/hosts/slides/channels'
import type { Texts } from '../../../page/strings'
import type { RunningAnswer } from '../../assistant'
import { finishWork } from '../editing/open-deck'
import type { SlidesKey } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { inSlideNumbers, refuseMovedRows, withSlideIndexes, withSlideNames } from './slide-numbers'
import { dressDiagrams, withThemeLook } from './theme-looks'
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
  /** Slides that have given way to new ones, which is one change. */
  #replacedCount = 0
  /** The slides that the model knows, as they were then. */
  readonly #known = new Map<string, number>()
  /** Those among them that somebody else has changed since. What the model writes there would bring back the old words. */
  readonly #outdated = new Set<string>()
  /** By slides, what did not fit there before the answer: the user may want it so. */
  readonly #unfitBefore = new Map<string, readonly string[]>()
  /** All slides in the order in which the model was told of them. */
  #order: readonly string[] = []

  constructor(
    private readonly desk: SlidesDesk,
    private readonly t: Texts<SlidesKey>,
  ) {}

  /** The model hears the numbers of the slides. */
  tellOrder(): void {
    this.#order = this.#slideIds()
  }

  #slideIds(): string[] {
    return this.desk.editor.snapshot.deck.slides.map(({ id }) => id)
  }

  /** The slide that the model means by a number. */
  named(number: number): unknown {
    const [op] = withSlideNames([{ op: '', target: { slide: number } }], this.#order, this.#slideIds())
    return op?.target?.slide
  }

  hasRead(slides: readonly ShownSlide[]): void {
    this.tellOrder()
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
  async edit(given: EditOp[], running: RunningAnswer): Promise<string> {
    const { editor } = this.desk
    const step = await this.begin(running)
    refuseMovedRows(given)
    const named = withSlideNames(given, this.#order, this.#slideIds())
    const ops = named.flatMap(op => op ?? [])
    if (ops.length === 0) return 'All slides stand there already'
    this.mustKnow(ops.map(({ target }) => Object(target).slide as unknown))
    const before = this.#slideIds()
    await this.#noteUnfit(before.filter(id => ops.some(({ target }) => (target?.slide ?? id) === id)))
    const slideIdOf = ({ target }: EditOp): string | undefined => {
      const { slide } = Object(target) as { slide?: string | number }
      return typeof slide === 'number' ? before[slide - 1] : slide
    }
    const dressed = ops.map(op => withSlideIndexes(withThemeLook(editor, op, slideIdOf(op))))
    const result = await editor.edit(dressed, step)
    const { applied, failures, records = [] } = result
    if (failures) throw new Error(failures.map(({ index, error }) => `[${named.indexOf(ops[index])}] ${inSlideNumbers(error)}`).join('\n'))
    const newSlides = this.#slideIds().filter(id => !before.includes(id))
    const created = [...new Set([...records.flatMap(record => record.created ?? []), ...newSlides])]
    for (const [index, { op, target }] of ops.entries()) {
      if (BESIDE.has(op)) continue
      const { slideIds: replacedOn, count } = Object(records[index]?.after) as { slideIds?: readonly string[]; count?: number }
      if (replacedOn && count) this.touch(replacedOn)
      else this.touch(target?.slide === undefined ? this.#slideIds() : [slideIdOf({ op, target }) ?? ''])
    }
    this.touch(created)
    await dressDiagrams(editor, ops, result, slideIdOf, step)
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

  async #noteUnfit(slideIds: readonly string[]): Promise<void> {
    const unknown = slideIds.length > MOST_LOOKED_AT ? [] : slideIds.filter(id => !this.#unfitBefore.has(id))
    await Promise.all(unknown.map(async id => this.#unfitBefore.set(id, (await this.roomOn(id, 'EMU')).map(withoutNames))))
  }

  /** What no longer fits on the slides that were changed. */
  async #room(): Promise<string[]> {
    const slides = this.desk.editor.snapshot.deck.slides.filter(({ id }) => this.#touched.has(id))
    if (slides.length > MOST_LOOKED_AT) return []
    const told = await Promise.all(slides.map(async ({ id }) => this.roomOn(id, 'EMU')))
    return told.flatMap((faults, index) => {
      const { id } = slides[index]!
      const before = this.#unfitBefore.get(id)
      return faults.flatMap(fault => (before?.includes(withoutNames(fault)) ? [] : `${id}: ${fault}`))
    })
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

  /** A new slide stands in the place of another one. */
  touchReplacing(slideId: string): void {
    this.touch([slideId])
    this.#replacedCount++
  }

  end(): DeckChange | undefined {
    const { editor, view } = this.desk
    const step = this.#step
    if (step === undefined) return undefined
    this.#step = undefined
    editor.queue.free()
    // Who tried to work meanwhile was told why he could not, and can by now.
    if (editor.snapshot.refusal === this.t('assistantChanges')) editor.store.change({ refusal: undefined })
    view.change({ stopAssistant: undefined })
    const { slides, state: stateAfter } = editor.snapshot.deck
    // Its own changes are no news to the model.
    for (const { id, version } of slides) if (this.#known.has(id) && !this.#outdated.has(id)) this.#known.set(id, version)
    const slideIds = slides.filter(({ id }) => this.#touched.has(id)).map(({ id }) => id)
    this.#touched.clear()
    this.#unfitBefore.clear()
    const goneCount = [...this.#before].filter(id => !slides.some(slide => slide.id === id)).length
    const deletedCount = Math.max(0, goneCount - this.#replacedCount)
    this.#replacedCount = 0
    if (slideIds.length + deletedCount === 0) return undefined
    return { step, slideIds, deletedCount, stateBefore: this.#stateBefore, stateAfter }
  }
}

/** Elements get lasting names when they are first changed. */
function withoutNames(fault: string): string {
  return fault.replaceAll(/\b[a-z]+_[\da-z]+\b/g, '')
}

async function untilNot(isSo: () => boolean): Promise<void> {
  while (isSo()) await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN_MS))
}

/** The keyboard is on the slide, and not in the conversation. */
function isInText(): boolean {
  return document.activeElement?.closest('.slide-canvas') !== null && document.hasFocus()
}
