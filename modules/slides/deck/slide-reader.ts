// Slides as the host draws them. Each is read when somebody wants it, and kept until the deck has another version.

import type { SlidesApi } from '../../../bridge'
import { shownSlide, type ShownSlide } from '../../../main/hosts/slides/channels'
import type { Store } from '../../editor'
import { versionOf, type DeckView } from './deck-view'
import { renamedNodes } from './nodes'
import { SLIDE_WIDTH_PX } from './places'
import { PrivateFonts } from './private-fonts'

export class SlideReader {
  readonly #fonts: PrivateFonts
  readonly #wanted = new Set<string>()
  /** By slide and version: drawings that are on their way. */
  readonly #reads = new Map<string, Promise<void>>()
  /** By slide: before their first edit, elements of two slides may have one name. */
  readonly #renamed = new Map<string, Map<string, string>>()
  #isReading = false

  constructor(
    private readonly api: SlidesApi,
    private readonly store: Store<DeckView>,
  ) {
    this.#fonts = new PrivateFonts(api)
  }

  /** The slide is read when nothing more urgent is. */
  want(slideId: string): void {
    this.#wanted.add(slideId)
    void this.#readWanted()
  }

  /** Canvas and list want the same one after each letter, and share the answer. */
  read(slideId: string): Promise<void> {
    const name = `${slideId} ${versionOf(this.store.snapshot.deck, slideId)}`
    const read = async (): Promise<void> => {
      const known = this.store.snapshot.drawings.get(slideId)
      const sent = await this.api.readSlides([slideId], SLIDE_WIDTH_PX, known && [known.version])
      this.#keep(sent.map(slide => shownSlide(slide, known)))
    }
    const reading = this.#reads.get(name) ?? read().finally(() => this.#reads.delete(name))
    this.#reads.set(name, reading)
    return reading
  }

  /** Every slide as it is now, or some of them, in the order of the deck. */
  async readAll(slideIds?: readonly string[]): Promise<ShownSlide[]> {
    const isWanted = ({ id }: { id: string }): boolean => slideIds?.includes(id) ?? true
    for (const { id } of this.store.snapshot.deck.slides.filter(isWanted)) if (this.#isOutdated(id)) await this.read(id)
    const { deck, drawings } = this.store.snapshot
    return deck.slides.filter(isWanted).flatMap(({ id }) => drawings.get(id) ?? [])
  }

  /** An element gets its name for good when it is first edited. What it was called before leads there. */
  nameNow(name: string, slideId = this.store.snapshot.slideId): string {
    const next = this.#renamed.get(slideId ?? '')?.get(name)
    return next === undefined ? name : this.nameNow(next, slideId)
  }

  /** For slides that are gone: a new one may get the id of one of them, and must not look like it. */
  forget(slideIds: readonly string[]): void {
    const left = [...this.store.snapshot.drawings].filter(([id]) => !slideIds.includes(id))
    for (const id of slideIds) this.#renamed.delete(id)
    this.store.change({ drawings: new Map(left) })
  }

  close(): void {
    this.#fonts.close()
  }

  /** Slides one by one, that on the canvas first, so that none waits for all. */
  async #readWanted(): Promise<void> {
    if (this.#isReading) return
    this.#isReading = true
    try {
      while (this.#wanted.size > 0) {
        const { slideId } = this.store.snapshot
        const next = slideId !== undefined && this.#wanted.has(slideId) ? slideId : [...this.#wanted][0]!
        this.#wanted.delete(next)
        if (this.#isOutdated(next)) await this.read(next)
      }
    } finally {
      this.#isReading = false
    }
  }

  /** False for a slide that is gone. */
  #isOutdated(slideId: string): boolean {
    const { deck, drawings } = this.store.snapshot
    const version = versionOf(deck, slideId)
    return version !== undefined && drawings.get(slideId)?.version !== version
  }

  #keep(read: readonly ShownSlide[]): void {
    const { drawings, selected } = this.store.snapshot
    const fresh = read.filter(({ id, version }) => (drawings.get(id)?.version ?? 0) < version)
    if (fresh.length === 0) return
    for (const { id, slide } of fresh) {
      this.#fonts.show(slide)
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
}
