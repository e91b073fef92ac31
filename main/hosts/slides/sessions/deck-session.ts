// An open deck, for as long as a page shows it. Its pages share everything: content, history, and whether it is saved.

import { basename } from 'node:path'
import { bytes, list, recordOf } from '../../../../common'
import type { AppWindow, Page, QuestionOptions } from '../../../../runtime/types'
import type { OpenFile } from '../../shared'
import type { DeckContent, DeckThread } from '../../../slides/deck'
import { SLIDES, type DeckState } from '../channels'

const MEASURING_MS = 5_000
const DRAWING_MS = 60_000

let lastId = 0

/** A session owns its file by its number, from before it is open. */
export function newSessionId(): number {
  return ++lastId
}

export interface DeckSource {
  file: OpenFile
  /** Filled by who shows the deck. */
  pages: Set<Page>
  /** The deck holds work that its file does not have. */
  isRestored?: boolean
}

export class DeckSession {
  readonly pages: Set<Page>
  /** Windows of the deck, which bear the name of its file. */
  readonly ownWindows = new Set<AppWindow>()
  readonly file: OpenFile
  #content: DeckContent
  /** None yet of a deck that has come back after a crash. */
  #savedState: number | undefined
  /** Until the pages have heard of the deck as it is now. */
  #announcing: Promise<void> | undefined
  /** Changes that are on their way to the thread, and back. */
  readonly #changes = new Set<Promise<unknown>>()

  constructor(
    readonly thread: DeckThread,
    content: DeckContent,
    { file, pages, isRestored }: DeckSource,
  ) {
    this.pages = pages
    this.file = file
    this.#content = content
    if (!isRestored) this.#savedState = content.state
    thread.owner = {
      changed: change => {
        this.#content = change.content
        this.announce()
      },
      measureTexts: async texts => {
        const widths = await this.#askPages(page =>
          page.ask(SLIDES.questions.measureTexts, { check: recordOf as never, patienceMs: MEASURING_MS }, texts),
        )
        return widths ?? {}
      },
      drawMetafiles: urls => {
        const question: QuestionOptions<Uint8Array[]> = { check: list(bytes), patienceMs: DRAWING_MS }
        return this.#askPages(page => page.ask(SLIDES.questions.drawMetafiles, question, urls))
      },
    }
  }

  /** Missing for a deck that has no file yet. */
  get path(): string | undefined {
    return this.file.path
  }

  /** Also while a change is on its way. */
  get isUnsaved(): boolean {
    return this.#changes.size > 0 || this.#content.state !== this.#savedState
  }

  /** The file holds what the deck held in that state. */
  saved(state: number): void {
    this.#savedState = state
    this.announce()
  }

  /** The same as `thread.call`, for what may change the deck. Its pages hear of the change before anybody hears that it is done. */
  readonly change: DeckThread['call'] = (name, ...args) => {
    const change = this.thread.call(name, ...args)
    this.#changes.add(change)
    const end = (): void => void this.#changes.delete(change)
    change.then(end, end)
    return change.finally(() => this.#announcing)
  }

  /** Whether it is unsaved when all changes have come. */
  async isUnsavedAtLast(): Promise<boolean> {
    await Promise.allSettled(this.#changes)
    return this.isUnsaved
  }

  describe(): DeckState {
    const { path } = this
    return {
      ...(path !== undefined && { path }),
      ...this.#content,
      isUnsaved: this.#content.state !== this.#savedState,
      ...(this.#savedState === undefined && { isRestored: true }),
    }
  }

  close(): void {
    this.thread.close()
  }

  /** Tells all pages, once for everything that happens now. */
  announce(): void {
    this.#announcing ??= new Promise(resolve => {
      setImmediate(() => {
        this.#announcing = undefined
        const state = this.describe()
        if (state.path !== undefined) for (const window of this.ownWindows) window.setTitle(basename(state.path))
        for (const page of this.pages) page.push(SLIDES.events.deckChanged, state)
        resolve()
      })
    })
  }

  /** One that hangs does not answer; all see the same. */
  async #askPages<Answer>(ask: (page: Page) => Promise<Answer | undefined>): Promise<Answer | undefined> {
    for (const page of this.pages) {
      const answer = await ask(page)
      if (answer !== undefined) return answer
    }
    return undefined
  }
}
