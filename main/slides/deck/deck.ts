// An open deck, in a thread of its own: content, history, and what was drawn of it. Its host has the file and the pages.

import type { ReadonlyBytes } from '../../../common'
import type { TextMetrics } from '../../fonts/text-metrics'
import { openPptx } from '../../pptx'
import type { OpenedDeck, Slide } from '../../pptx/model'
import { reparseDeck } from '../../pptx/reader'
import { getSections, getSlideComments, isSlideHidden, slideDurableId, unregisterLostSlides } from '../../pptx/writer'
import type { DeckState, SentSlide, SlideEntry } from '../../hosts/slides/channels'
import { ChangedParts, putParts, type PartChanges } from './changed-parts'
import { DeckDrawings } from './deck-drawings'
import { DeckHistory, type Touched } from './deck-history'
import { ownThemeColours, themeColours } from './deck-theme'
import { pictureAddress } from './media'

/** What the host knows beside it: the file, and whether that holds the same. */
export type DeckContent = Omit<DeckState, 'path' | 'isUnsaved'>

/** All that is needed to go on with a deck in another thread, but for what could be undone. */
export interface KeptDeck {
  /** Begins the addresses of its pictures. */
  id: number
  /** The file as it was opened. */
  source: ReadonlyBytes
  /** Since then. */
  parts: PartChanges
  state: number
  /** Numbers go on from here. */
  lastState: number
  version: number
  /** Slides that took too long to draw. */
  tooLarge: readonly string[]
}

export interface DeckChange {
  content: DeckContent
  parts: PartChanges
}

export class Deck {
  readonly #history: DeckHistory
  readonly #drawings: DeckDrawings
  readonly #parts: ChangedParts

  private constructor(
    readonly opened: OpenedDeck,
    readonly id: number,
    { state, lastState, version, tooLarge }: KeptDeck,
    private readonly lacksSlides: boolean,
    private readonly tell: (change: DeckChange) => void,
  ) {
    this.#history = new DeckHistory(opened, state, lastState)
    const addressOf = (part: string, slidePath: string): string | undefined => pictureAddress(id, opened.archive, part, slidePath)
    this.#drawings = new DeckDrawings(opened, { addressOf, version, tooLarge })
    this.#parts = new ChangedParts(opened)
  }

  /** `tell` hears of every change, before anybody hears that it has been made. */
  static async open(kept: KeptDeck, tell: (change: DeckChange) => void): Promise<Deck> {
    const opened = await openPptx(kept.source as Uint8Array)
    const lacksSlides = unregisterLostSlides(opened.archive)
    putParts(opened, kept.parts)
    return new Deck(kept.parts.size > 0 ? reparseDeck(opened) : opened, kept.id, kept, lacksSlides, tell)
  }

  /** The number of what the deck holds now. */
  get state(): number {
    return this.#history.state
  }

  /** `edit` tells what it may have touched. No step when all stays as it was. Changes of one step are undone together. */
  change(edit: () => Touched | undefined, step?: string): boolean {
    let parts: PartChanges = new Map()
    const touched = this.#history.run(() => {
      const edited = edit()
      if (edited) parts = this.#parts.take(this.opened)
      return parts.size > 0 ? edited : undefined
    }, step)
    return this.#changed(touched, parts)
  }

  undo(step?: string): boolean {
    return this.#changed(this.#history.undo(step))
  }

  redo(): boolean {
    return this.#changed(this.#history.redo())
  }

  undoStep(name: string): boolean {
    return this.#changed(this.#history.undoStep(name))
  }

  draw(id: string, widthPx: number, metrics: TextMetrics, known?: number): SentSlide | undefined {
    return this.#drawings.draw(id, widthPx, metrics, known)
  }

  /** Texts have other widths than before: fonts have come. */
  redraw(): void {
    this.#changed('all')
  }

  describe(): DeckContent {
    const { opened, state } = this
    const { canUndo, canRedo } = this.#history
    const { slides, size } = opened.deck
    const slideIds = (indices: readonly number[]): string[] => indices.map(index => slideDurableId(slides[index]!))
    return {
      size,
      slides: slides.map(slide => this.#entryOf(slide)),
      ...(this.lacksSlides && { lacksSlides: true }),
      ...(opened.archive.lacksMedia && { lacksMedia: true }),
      ...(opened.archive.lacksContent && { lacksContent: true }),
      sections: getSections(opened).map(({ id, name, slideIndices }) => ({ id, name, slideIds: slideIds(slideIndices) })),
      themeColours: themeColours(opened),
      state,
      canUndo,
      canRedo,
    }
  }

  #changed(touched: Touched | undefined, parts = this.#parts.take(this.opened)): boolean {
    if (!touched) return false
    this.#drawings.touch(touched)
    this.tell({ parts, content: this.describe() })
    return true
  }

  #entryOf(slide: Slide): SlideEntry {
    const id = slideDurableId(slide)
    const commentCount = getSlideComments(this.opened.archive, slide.path).length
    const colours = ownThemeColours(this.opened, slide)
    return {
      id,
      version: this.#drawings.versionOf(id),
      ...(isSlideHidden(slide) && { isHidden: true }),
      ...(commentCount > 0 && { commentCount }),
      ...(colours && { themeColours: colours }),
    }
  }
}
