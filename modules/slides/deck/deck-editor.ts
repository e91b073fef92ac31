// The deck as this page shows it. The host has the deck itself; whatever changes it goes there, one after the other.

import type { SlidesApi } from '../../../bridge'
import type { DeckState, EditOp, EditRequest, EditResult, ShownSlide } from '../../../main/hosts/slides/channels'
import { Store } from '../../editor'
import { firstView, versionOf, type DeckView } from './deck-view'
import { EditQueue } from './edit-queue'
import { HeldActs } from './held-acts'
import { findNode, isCalled, nameOf, type FoundNode } from './nodes'
import { SlideReader } from './slide-reader'
import { Turns } from './turns'

const NOTHING: readonly string[] = []

export class DeckEditor {
  readonly store: Store<DeckView>
  readonly slides: SlideReader
  readonly queue = new EditQueue()
  /** Commands that depend on what was done before. Each may consist of several changes. */
  readonly commands = new Turns()
  /** What the user does while something else is about to be shown or selected. */
  readonly held = new HeldActs(() => this.isThere)
  readonly #end: () => void
  #found: { shown?: ShownSlide; selected: readonly string[]; nodes: readonly FoundNode[] } = { selected: NOTHING, nodes: [] }
  #steps = 0
  /** The slide is read with the answer. */
  #isEditing = false

  constructor(
    readonly api: SlidesApi,
    deck: DeckState,
  ) {
    this.store = new Store(firstView(deck))
    this.slides = new SlideReader(api, this.store)
    this.#end = api.onDeckChanged(next => this.#adopt(next))
    this.#wantShown()
  }

  get snapshot(): DeckView {
    return this.store.snapshot
  }

  /** The slide on the canvas. */
  get shown(): ShownSlide | undefined {
    const { drawings, slideId } = this.snapshot
    return slideId === undefined ? undefined : drawings.get(slideId)
  }

  /** False while what is shown or selected is about to change. Keys wait until then, since they are meant for what comes. */
  get isThere(): boolean {
    const { coming, slideId } = this.snapshot
    return coming === 0 && (slideId === undefined || this.shown !== undefined)
  }

  /** The same list until others are selected, or the slide is drawn anew. */
  get selection(): readonly FoundNode[] {
    const { shown } = this
    const { selected } = this.snapshot
    if (this.#found.shown !== shown || this.#found.selected !== selected) {
      this.#found = { shown, selected, nodes: shown ? selected.flatMap(name => findNode(shown.slide, name) ?? []) : [] }
    }
    return this.#found.nodes
  }

  /** What can be shown, in its order. */
  get order(): string[] {
    const { parts, deck } = this.snapshot
    return parts?.map(({ partPath }) => partPath) ?? deck.slides.map(({ id }) => id)
  }

  /** A name for edits that are undone together. */
  newStep(): string {
    return `page-${performance.timeOrigin}-${++this.#steps}`
  }

  /** Nothing, in a deck without slides. */
  showSlide(slideId: string | undefined, slideIds: readonly string[] = slideId === undefined ? [] : [slideId]): void {
    const isOther = slideId !== this.snapshot.slideId
    // What was refused on the one before is no news here.
    this.store.change({ slideId, slideIds, ...(isOther && { selected: NOTHING, refusal: undefined }) })
    this.#wantShown()
  }

  /** `run` makes something, and shows or selects it. */
  async bring<Result>(run: () => Promise<Result>): Promise<Result> {
    this.store.change({ coming: this.snapshot.coming + 1 })
    try {
      return await run()
    } finally {
      this.store.change({ coming: this.snapshot.coming - 1 })
    }
  }

  select(names: readonly string[]): void {
    const { selected } = this.snapshot
    if (names.length !== selected.length || names.some((name, at) => name !== selected[at])) this.store.change({ selected: names })
  }

  /** What an edit has made on the slide, unless the user has gone on to another one. */
  selectCreated(slideId: string, { records = [] }: EditResult): void {
    if (slideId !== this.snapshot.slideId) return
    const created = records.flatMap(record => record.created ?? [])
    const nodes = this.shown?.slide.nodes ?? []
    const made = nodes.filter(node => created.some(name => isCalled(node, name)))
    if (made.length > 0) this.select(made.map(nameOf))
  }

  /** By the time this resolves the page knows the new deck, and the slide is painted anew. What was refused stands in the status bar. */
  edit(ops: EditOp[], step?: string, isolation?: EditRequest['isolation']): Promise<EditResult> {
    return this.queue.take(() => this.#send({ ops, step, isolation }))
  }

  /** For operations that are made of what the slide on the canvas holds once all earlier edits are there. It may have been left by then. */
  editShown(
    make: (shown: ShownSlide) => EditOp[] | Promise<EditOp[]>,
    step?: string,
    slideId = this.snapshot.slideId,
  ): Promise<EditResult> {
    return this.queue.take(async () => {
      const isLeft = slideId !== undefined && slideId !== this.snapshot.slideId
      const shown = isLeft ? await this.readSlide(slideId) : this.shown
      const ops = shown ? await make(shown) : []
      return ops.length > 0 ? this.#send({ ops, step }) : { applied: false }
    })
  }

  /** For operations that count slides, as these stand once all earlier edits are there. */
  editOrder(make: (slides: DeckState['slides']) => EditOp[], step?: string): Promise<EditResult> {
    return this.queue.take(async () => {
      const ops = make(this.snapshot.deck.slides)
      return ops.length > 0 ? this.#send({ ops, step }) : { applied: false }
    })
  }

  undo(): Promise<void> {
    return this.#travel(() => this.api.undo())
  }

  /** False when that step was not the last, or has changed nothing: other work would be undone. */
  async undoLast(step: string): Promise<boolean> {
    let isUndone = false
    await this.#travel(async () => (isUndone = await this.api.undo(step)))
    return isUndone
  }

  redo(): Promise<void> {
    return this.#travel(() => this.api.redo())
  }

  /** Also one that is not on the canvas. Nothing for one that is gone. */
  async readSlide(slideId: string): Promise<ShownSlide | undefined> {
    if (versionOf(this.snapshot.deck, slideId) === undefined) return undefined
    await this.slides.read(slideId)
    return this.snapshot.drawings.get(slideId)
  }

  async readShown(): Promise<void> {
    const { slideId } = this.snapshot
    if (slideId !== undefined) await this.slides.read(slideId)
  }

  /** Every slide with all that was changed so far, in the order of the deck. */
  async readAll(): Promise<ShownSlide[]> {
    await this.queue.settle()
    return this.slides.readAll()
  }

  close(): void {
    this.#end()
    this.slides.close()
  }

  async #travel(go: () => Promise<unknown>): Promise<void> {
    if (this.#isRefused()) return
    const versions = new Map(this.snapshot.deck.slides.map(({ id, version }) => [id, version]))
    await this.queue.take(async () => {
      await go()
      // The new deck is known once the slide has come. What follows is made of it.
      await this.readShown()
    })
    const { parts, deck, slideId } = this.snapshot
    const changed = deck.slides.filter(({ id, version }) => versions.get(id) !== version)
    const isSeen = changed.some(({ id }) => id === slideId)
    // What comes back elsewhere has to be seen. A change of all slides is seen on any.
    const elsewhere = changed.find(({ id }) => !versions.has(id)) ?? (isSeen ? undefined : changed[0])
    if (!parts && elsewhere) this.showSlide(elsewhere.id)
  }

  #isRefused(step?: string): boolean {
    const refusal = this.queue.refusalOf(step)
    if (refusal === undefined) return false
    this.store.change({ refusal })
    return true
  }

  async #send(request: EditRequest): Promise<EditResult> {
    if (this.#isRefused(request.step)) return { applied: false }
    this.#isEditing = true
    try {
      const result = await this.api.edit(request)
      // The reason is worded for those who write scripts.
      if (!result.applied) console.warn('[slides] an edit was refused:', result.failures?.[0]?.error)
      // The assistant hears what it did wrong, and mends it; its user did nothing.
      this.store.change({ refusal: result.applied || this.queue.isReserved ? undefined : '' })
      await this.readShown()
      return result
    } finally {
      this.#isEditing = false
      // Another window may have changed it meanwhile.
      this.#wantShown()
    }
  }

  #wantShown(): void {
    const { slideId } = this.snapshot
    if (slideId !== undefined) this.slides.want(slideId)
  }

  #adopt(deck: DeckState): void {
    const { slideId, slideIds, parts, deck: before } = this.snapshot
    this.store.change({ deck })
    const ids = new Set(deck.slides.map(({ id }) => id))
    const left = slideIds.filter(id => ids.has(id))
    if (!parts && (slideId === undefined || !ids.has(slideId))) {
      // The slide that stands in its place now; some before it may be gone as well.
      const place = before.slides.findIndex(({ id }) => id === slideId)
      const at = before.slides.slice(0, Math.max(0, place)).filter(({ id }) => ids.has(id)).length
      this.showSlide(deck.slides[Math.min(at, deck.slides.length - 1)]?.id)
    } else if (!parts && left.length < slideIds.length) this.store.change({ slideIds: left })
    const gone = before.slides.flatMap(({ id }) => (ids.has(id) ? [] : id))
    if (gone.length > 0) this.slides.forget(gone)
    if (!this.#isEditing) this.#wantShown()
  }
}
