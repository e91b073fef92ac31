// An open deck, for as long as a page shows it. Its pages share everything: content, history, and whether it is saved.

import { basename } from 'node:path'
import type { TextMetrics } from '../../../fonts/text-metrics'
import type { OpenedDeck, Slide } from '../../../pptx/model'
import { getSections, getSlideComments, isSlideHidden, slideDurableId } from '../../../pptx/writer'
import type { AppWindow, Page } from '../../../../runtime/types'
import type { KnownFile } from '../../../hosts/shared'
import { SLIDES, type DeckState, type ShownSlide, type SlideEntry } from '../channels'
import { DeckDrawings } from './deck-drawings'
import { DeckHistory, type Touched } from './deck-history'
import { themeColours } from './deck-theme'
import { pictureAddress } from './media'

let lastId = 0

/** A session owns its recovery copy by its number, from before it is open. */
export function newSessionId(): number {
  return ++lastId
}

export interface DeckSource {
  id: number
  /** Missing for a deck that has no file yet. */
  path?: string
  file?: KnownFile
  /** It holds work that its file does not have. */
  isRestored?: boolean
}

export class DeckSession {
  readonly id: number
  readonly pages = new Set<Page>()
  /** They bear the name of its file. */
  readonly ownWindows = new Set<AppWindow>()
  path: string | undefined
  /** What another program writes there is not replaced without a question. */
  file: KnownFile
  /** Called after every change of the deck. */
  onEdited?: () => void
  /** Until the recovery copy is due. */
  recoveryTimer?: NodeJS.Timeout
  readonly #history: DeckHistory
  readonly #drawings: DeckDrawings
  #savedState: number | undefined
  #isAnnounced = false

  constructor(
    readonly opened: OpenedDeck,
    { id, path, file = {}, isRestored }: DeckSource,
  ) {
    this.id = id
    this.path = path
    this.file = file
    this.#history = new DeckHistory(opened)
    this.#drawings = new DeckDrawings(opened, (part, slidePath) => pictureAddress(id, opened.archive, part, slidePath))
    if (!isRestored) this.#savedState = this.#history.state
  }

  /** The number of what the deck holds now, for `saved`. */
  get state(): number {
    return this.#history.state
  }

  get isUnsaved(): boolean {
    return this.#history.state !== this.#savedState
  }

  /** The file holds what the deck held in that state. */
  saved(state: number): void {
    this.#savedState = state
    this.announce()
  }

  /** `edit` tells what it has touched; nothing when all stays as it was. Changes of one step are undone together. */
  change(edit: () => Touched | undefined, step?: string): boolean {
    return this.#changed(this.#history.run(edit, step))
  }

  undo(): boolean {
    return this.#changed(this.#history.undo())
  }

  redo(): boolean {
    return this.#changed(this.#history.redo())
  }

  undoStep(name: string): boolean {
    return this.#changed(this.#history.undoStep(name))
  }

  draw(id: string, widthPx: number, metrics: TextMetrics): ShownSlide | undefined {
    return this.#drawings.draw(id, widthPx, metrics)
  }

  /** Texts have other widths than before: fonts have come. */
  redraw(): void {
    this.#drawings.touch('all')
    this.announce()
  }

  describe(): DeckState {
    const { opened, path, state, isUnsaved } = this
    const { canUndo, canRedo } = this.#history
    const { slides, size } = opened.deck
    const slideIds = (indices: readonly number[]): string[] => indices.map(index => slideDurableId(slides[index]!))
    return {
      ...(path !== undefined && { path }),
      size,
      slides: slides.map(slide => this.#entryOf(slide)),
      sections: getSections(opened).map(({ id, name, slideIndices }) => ({ id, name, slideIds: slideIds(slideIndices) })),
      themeColours: themeColours(opened),
      state,
      canUndo,
      canRedo,
      isUnsaved,
    }
  }

  close(): void {
    clearTimeout(this.recoveryTimer)
  }

  /** Tells all pages, once for everything that happens now. */
  announce(): void {
    if (this.#isAnnounced) return
    this.#isAnnounced = true
    setImmediate(() => {
      this.#isAnnounced = false
      const state = this.describe()
      if (state.path !== undefined) for (const window of this.ownWindows) window.setTitle(basename(state.path))
      for (const page of this.pages) page.push(SLIDES.events.deckChanged, state)
    })
  }

  #changed(touched: Touched | undefined): boolean {
    if (!touched) return false
    this.#drawings.touch(touched)
    this.announce()
    this.onEdited?.()
    return true
  }

  #entryOf(slide: Slide): SlideEntry {
    const id = slideDurableId(slide)
    const commentCount = getSlideComments(this.opened.archive, slide.path).length
    return {
      id,
      version: this.#drawings.versionOf(id),
      ...(isSlideHidden(slide) && { isHidden: true }),
      ...(commentCount > 0 && { commentCount }),
    }
  }
}
