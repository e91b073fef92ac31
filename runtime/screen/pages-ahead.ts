// Pages loaded ahead, out of sight, for the kinds of documents that were opened last: the next one finds its page ready. Nobody but the
// screen knows of such a page until it is used, and one that hangs or dies is let go.

import { isDeepStrictEqual } from 'node:util'
import type { PageOptions, Rectangle } from '../types'
import type { LivePage, PageWindow } from './page'

/** The document that was just opened comes first, and others may follow it. */
const REST_MS = 1_000

/** What the next page of a kind is to be like. The page itself may hold a document of any size, also when it has closed. */
type Model = Pick<LivePage, 'kind' | 'window' | 'options'> & { place: { bounds?: Rectangle } }

export class PagesAhead {
  #ready: readonly LivePage[] = []
  /** The last one of each kind, newest first. */
  #models: readonly Model[] = []
  #timer: NodeJS.Timeout | undefined

  constructor(
    private readonly most: number,
    private readonly newPage: (window: PageWindow, options: PageOptions, isAhead: boolean) => LivePage,
  ) {}

  get pages(): readonly LivePage[] {
    return this.#ready
  }

  /** The page of a document that is opened now. */
  pageFor(window: PageWindow, options: PageOptions): LivePage {
    const page = this.#take(window, options) ?? this.newPage(window, options, false)
    if (options.answeredAhead) this.#follow(page)
    return page
  }

  /** Before a document of this kind is there. What the user has opened by himself comes first. */
  async expect(window: PageWindow, bounds: Rectangle, read: () => Promise<PageOptions>): Promise<void> {
    const hasRoom = (): boolean => this.#models.length < this.most
    if (!hasRoom()) return
    const options = await read()
    if (!hasRoom() || window.isDestroyed || this.#models.some(({ kind }) => kind === options.kind)) return
    this.#models = [...this.#models, { kind: options.kind, window, options, place: { bounds } }]
    // Otherwise it waits for a document that is opening.
    if (!this.#timer) this.#prepare()
  }

  closed(window: PageWindow): void {
    this.#models = this.#models.filter(model => model.window !== window)
    for (const page of this.#ready) if (page.window === window) this.#drop(page)
  }

  #take(window: PageWindow, options: PageOptions): LivePage | undefined {
    const page = this.#ready.find(ready => ready.window === window && ready.kind === options.kind)
    if (!page) return undefined
    // The user has chosen another language meanwhile.
    if (!isDeepStrictEqual(page.options, options)) {
      this.#drop(page)
      return undefined
    }
    this.#ready = this.#ready.filter(ready => ready !== page)
    void page.use()
    return page
  }

  #follow(opened: LivePage): void {
    const { kind, window, options, place } = opened
    this.#models = [{ kind, window, options, place }, ...this.#models.filter(model => model.kind !== kind)].slice(0, this.most)
    this.#prepareAfter(opened)
  }

  #prepareAfter(opened: LivePage): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      if (opened.keyboard.takesKeys || opened.isDestroyed) this.#prepare()
      else this.#prepareAfter(opened)
    }, REST_MS).unref()
  }

  #prepare(): void {
    const isLike = (page: LivePage, model: Model): boolean => page.kind === model.kind && page.window === model.window
    for (const page of this.#ready) if (!this.#models.some(model => isLike(page, model))) this.#drop(page)
    for (const model of this.#models) {
      if (this.#ready.some(page => isLike(page, model))) continue
      const page = this.newPage(model.window, model.options, true)
      // It lays itself out for the room that it will have.
      page.place.bounds = model.place.bounds
      this.#ready = [...this.#ready, page]
      for (const failed of [page.crashed, page.hungChanged]) failed.listen(() => this.#drop(page))
      page.window.tellFrame('setPage', page.place)
    }
  }

  #drop(page: LivePage): void {
    if (!this.#ready.includes(page)) return
    this.#ready = this.#ready.filter(ready => ready !== page)
    page.window.tellFrame('removePage', page.id)
    page.end()
  }
}
