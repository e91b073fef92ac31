// The deck as this page shows it. The host has the deck itself; whatever changes it goes there, one after the other.

import type { SlidesApi } from '../../../bridge'
import type { DeckState, EditOp, EditRequest, EditResult, MasterPartEntry, ShownSlide } from '../../../main/slides/host/channels'
import { Store } from '../../shared'
import { findNode, nameOf, renamedNodes, type FoundNode } from './nodes'
import { SLIDE_WIDTH_PX } from './places'
import { PrivateFonts } from './private-fonts'
import { Turns } from './turns'

export interface DeckView {
  deck: DeckState
  /** While masters and layouts are edited, these stand in the place of the slides, with their paths as ids. */
  parts: readonly MasterPartEntry[] | undefined
  /** The slide on the canvas; missing in a deck without slides. */
  slideId: string | undefined
  /** Those that are selected in the list. */
  slideIds: readonly string[]
  /** As they were painted last. */
  drawings: ReadonlyMap<string, ShownSlide>
  /** Elements by the names that outlive edits. */
  selected: readonly string[]
  /** Of the theme, as "#RRGGBB". */
  themeColours: readonly string[]
  /** Why the host has refused the last change. */
  refusal: string | undefined
  /** Slides and elements that are on their way, and will be shown or selected when they are there. */
  coming: number
}

const NOTHING: readonly string[] = []

export class DeckEditor {
  readonly store: Store<DeckView>
  readonly #ends: (() => void)[]
  readonly #fonts: PrivateFonts
  readonly #wanted = new Set<string>()
  /** By slide and version: drawings that are on their way. */
  readonly #reads = new Map<string, Promise<void>>()
  /** By slide: before their first edit, elements of two slides may have one name. */
  readonly #renamed = new Map<string, Map<string, string>>()
  readonly #drafts = new Set<() => void>()
  #found: { shown?: ShownSlide; selected: readonly string[]; nodes: readonly FoundNode[] } = { selected: NOTHING, nodes: [] }
  #isReading = false
  /** The slide that was shown before the layouts. */
  #slideBefore: string | undefined
  #reserved: { step: string; reason: string } | undefined
  readonly #turns = new Turns()
  #steps = 0
  /** The slide is read with the answer. */
  #isEditing = false

  constructor(
    readonly api: SlidesApi,
    deck: DeckState,
  ) {
    const slideId = deck.slides[0]?.id
    this.store = new Store<DeckView>({
      deck,
      parts: undefined,
      slideId,
      slideIds: slideId === undefined ? [] : [slideId],
      drawings: new Map(),
      selected: NOTHING,
      themeColours: NOTHING,
      refusal: undefined,
      coming: 0,
    })
    void this.readTheme()
    this.#fonts = new PrivateFonts(api)
    this.#ends = [api.onDeckChanged(next => this.#adopt(next)), () => this.#fonts.close()]
    if (slideId !== undefined) this.want(slideId)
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

  /** An element gets its name for good when it is first edited. What it was called before leads there. */
  nameNow(name: string, slideId = this.snapshot.slideId): string {
    const next = this.#renamed.get(slideId ?? '')?.get(name)
    return next === undefined ? name : this.nameNow(next, slideId)
  }

  /** Asked for when this page may have changed it. */
  async readTheme(): Promise<void> {
    const { theme } = await this.api.readDeckDetails()
    const { lt1, dk1, lt2, dk2, accent1, accent2, accent3, accent4, accent5, accent6 } = theme?.colors ?? {}
    const colours = [lt1, dk1, lt2, dk2, accent1, accent2, accent3, accent4, accent5, accent6]
    this.store.change({ themeColours: colours.filter(colour => colour !== undefined) })
  }

  /** A name for edits that are undone together. */
  newStep(): string {
    return `page-${performance.timeOrigin}-${++this.#steps}`
  }

  showSlide(slideId: string, slideIds: readonly string[] = [slideId]): void {
    const isOther = slideId !== this.snapshot.slideId
    this.store.change({ slideId, slideIds, ...(isOther && { selected: NOTHING }) })
    this.want(slideId)
  }

  /** Begins with the layout of the slide that is shown. */
  async openLayouts(): Promise<void> {
    const { slideId } = this.snapshot
    const { masters } = await this.api.readDeckDetails()
    const layout = slideId === undefined ? undefined : (await this.api.readSlideDetails(slideId))?.layoutPath
    const first = masters.find(({ partPath }) => partPath === layout) ?? masters[0]
    if (!first) return
    this.#slideBefore = slideId
    this.store.change({ parts: masters })
    this.showSlide(first.partPath)
  }

  closeLayouts(): void {
    this.store.change({ parts: undefined })
    const { order } = this
    this.#showOrNone(order.find(id => id === this.#slideBefore) ?? order[0])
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

  /** What an edit has made. */
  selectCreated({ records = [] }: EditResult): void {
    const created = records.flatMap(record => record.created ?? [])
    const nodes = this.shown?.slide.nodes ?? []
    const made = nodes.filter(
      ({ sourceId, durableId }) => created.includes(sourceId) || (durableId !== undefined && created.includes(durableId)),
    )
    if (made.length > 0) this.select(made.map(nameOf))
  }

  /** By the time this resolves the page knows the new deck, and the slide is painted anew. What was refused stands in the status bar. */
  edit(ops: EditOp[], step?: string, isolation?: EditRequest['isolation']): Promise<EditResult> {
    return this.#turns.take(() => this.#send({ ops, step, isolation }))
  }

  /** For operations that are made of what the slide on the canvas holds once all earlier edits are there. It may have been left by then. */
  editShown(make: (shown: ShownSlide) => EditOp[] | Promise<EditOp[]>, step?: string): Promise<EditResult> {
    const { slideId } = this.snapshot
    return this.#turns.take(async () => {
      const shown = slideId === undefined ? undefined : this.snapshot.drawings.get(slideId)
      const ops = shown ? await make(shown) : []
      return ops.length > 0 ? this.#send({ ops, step }) : { applied: false }
    })
  }

  /** Until it is freed, only edits of this step reach the deck. The others are refused with the reason. */
  reserve(step: string, reason: string): void {
    this.#reserved = { step, reason }
  }

  free(): void {
    this.#reserved = undefined
  }

  undo(): Promise<void> {
    return this.#travel(() => this.api.undo())
  }

  redo(): Promise<void> {
    return this.#travel(() => this.api.redo())
  }

  /** Resolves when the host has all that was changed so far. */
  settle(): Promise<void> {
    for (const send of this.#drafts) send()
    return this.#turns.end()
  }

  /** `send` hands in what a field still has for itself. Answers what ends it. */
  beforeSettling(send: () => void): () => void {
    this.#drafts.add(send)
    return () => void this.#drafts.delete(send)
  }

  /** The slide is read when nothing more urgent is. */
  want(slideId: string): void {
    this.#wanted.add(slideId)
    void this.#readWanted()
  }

  async readShown(): Promise<void> {
    const { slideId } = this.snapshot
    if (slideId !== undefined) await this.readSlide(slideId)
  }

  /** Canvas and list want the same one after each letter, and share the answer. */
  readSlide(slideId: string): Promise<void> {
    const name = `${slideId} ${versionOf(this.snapshot.deck, slideId)}`
    const read = async (): Promise<void> => this.#keep(await this.api.readSlides([slideId], SLIDE_WIDTH_PX))
    const reading = this.#reads.get(name) ?? read().finally(() => this.#reads.delete(name))
    this.#reads.set(name, reading)
    return reading
  }

  /** Every slide as it is now, in the order of the deck. */
  async readAll(): Promise<ShownSlide[]> {
    await this.settle()
    for (const { id, version } of this.snapshot.deck.slides) {
      if (this.snapshot.drawings.get(id)?.version !== version) await this.readSlide(id)
    }
    const { deck, drawings } = this.snapshot
    return deck.slides.flatMap(({ id }) => drawings.get(id) ?? [])
  }

  close(): void {
    for (const end of this.#ends) end()
  }

  #showOrNone(slideId: string | undefined): void {
    if (slideId === undefined) this.store.change({ slideId, slideIds: [], selected: NOTHING })
    else this.showSlide(slideId)
  }

  async #travel(go: () => Promise<unknown>): Promise<void> {
    if (this.#isRefused()) return
    await this.#turns.take(go)
    await Promise.all([this.readShown(), this.readTheme()])
  }

  #isRefused(step?: string): boolean {
    if (!this.#reserved || this.#reserved.step === step) return false
    this.store.change({ refusal: this.#reserved.reason })
    return true
  }

  async #send(request: EditRequest): Promise<EditResult> {
    if (this.#isRefused(request.step)) return { applied: false }
    this.#isEditing = true
    try {
      const result = await this.api.edit(request)
      this.store.change({ refusal: result.applied ? undefined : result.failures?.[0]?.error.split('\n')[0] })
      await this.readShown()
      return result
    } finally {
      this.#isEditing = false
      // Another window may have changed it meanwhile.
      if (this.snapshot.slideId !== undefined) this.want(this.snapshot.slideId)
    }
  }

  /** Slides one by one, that on the canvas first, so that none waits for all. */
  async #readWanted(): Promise<void> {
    if (this.#isReading) return
    this.#isReading = true
    try {
      while (this.#wanted.size > 0) {
        const { slideId, deck, drawings } = this.snapshot
        const next = slideId !== undefined && this.#wanted.has(slideId) ? slideId : [...this.#wanted][0]!
        this.#wanted.delete(next)
        const version = versionOf(deck, next)
        if (version !== undefined && drawings.get(next)?.version !== version) await this.readSlide(next)
      }
    } finally {
      this.#isReading = false
    }
  }

  #keep(read: readonly ShownSlide[]): void {
    const { drawings, selected } = this.snapshot
    const fresh = read.filter(({ id, version }) => (drawings.get(id)?.version ?? 0) < version)
    if (fresh.length === 0) return
    for (const { slide } of fresh) this.#fonts.show(slide)
    for (const { id, slide } of fresh) {
      const old = drawings.get(id)
      const renamed = this.#renamed.get(id) ?? new Map<string, string>()
      this.#renamed.set(id, renamed)
      for (const [before, now] of old ? renamedNodes(old.slide, slide) : []) {
        renamed.delete(now)
        renamed.set(before, now)
      }
    }
    const names = selected.map(name => this.nameNow(name))
    const isSame = names.every((name, index) => name === selected[index])
    this.store.change({
      drawings: new Map([...drawings, ...fresh.map(shown => [shown.id, shown] as const)]),
      ...(!isSame && { selected: names }),
    })
  }

  #adopt(deck: DeckState): void {
    const { slideId, slideIds, deck: before } = this.snapshot
    const ids = new Set(deck.slides.map(({ id }) => id))
    const left = slideIds.filter(id => ids.has(id))
    this.store.change({ deck })
    if (this.snapshot.parts) {
      if (!this.#isEditing) this.want(slideId!)
      return
    }
    if (slideId === undefined || !ids.has(slideId)) {
      // The slide that stands in its place now.
      const at = Math.max(
        0,
        before.slides.findIndex(({ id }) => id === slideId),
      )
      this.#showOrNone(deck.slides[Math.min(at, deck.slides.length - 1)]?.id)
    } else if (left.length < slideIds.length) this.store.change({ slideIds: left })
    if (this.snapshot.slideId !== undefined && !this.#isEditing) this.want(this.snapshot.slideId)
  }
}

/** Layouts and masters change with the whole deck. */
export function versionOf({ slides }: DeckState, id: string): number | undefined {
  return id.endsWith('.xml') ? Math.max(0, ...slides.map(({ version }) => version)) : slides.find(slide => slide.id === id)?.version
}
