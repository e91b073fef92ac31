// Pages loaded ahead, out of sight, for the kinds of documents that were opened last: the next one finds its page ready. Nobody but the
// screen knows of such a page until it is used, and one that hangs or dies is let go.

import { isDeepStrictEqual } from 'node:util'
import type { PageOptions } from '../types'
import type { LivePage, PageWindow } from './page'

/** The document that was just opened comes first, and others may follow it. */
const REST_MS = 1_000

export class PagesAhead {
  #ready: readonly LivePage[] = []
  /** The last one of each kind, newest first: the next are to be like them. */
  #models: readonly LivePage[] = []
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
    this.#models = [opened, ...this.#models.filter(({ kind }) => kind !== opened.kind)].slice(0, this.most)
    clearTimeout(this.#timer)
    const timer = setTimeout(() => (opened.takesKeys || opened.isDestroyed ? this.#prepare() : timer.refresh()), REST_MS).unref()
    this.#timer = timer
  }

  #prepare(): void {
    const isLike = (page: LivePage, other: LivePage): boolean => page.kind === other.kind && page.window === other.window
    for (const page of this.#ready) if (!this.#models.some(model => isLike(model, page))) this.#drop(page)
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
