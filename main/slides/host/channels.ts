// What the page of the presentation editor asks of its host, and what the host tells and asks the page.
//
// The deck lives in the host, and any number of pages may show it. A page learns of every change, its own included, by `onDeckChanged`,
// and reads again the slides that it shows and whose `version` is new to it.

import { channelTable, form } from '../../../runtime/channel-table'
import type { TextToMeasure } from '../../fonts/page-measuring'
import type { EditOp, ElementClipboardItem, TxnResult } from '../../pptx/edit'
import type { SlideSize, TextParagraph } from '../../pptx/model'
import type { RenderSlide } from '../render/channels'

export type { EditOp, ElementClipboardItem, TxnResult } from '../../pptx/edit'
export type { TextParagraph, TextRun } from '../../pptx/model'

export interface DeckState {
  /** Missing until the first save of a deck that no file could be made for. */
  path?: string
  size: SlideSize
  /** In the order of the deck. */
  slides: SlideEntry[]
  sections: DeckSection[]
  canUndo: boolean
  canRedo: boolean
  isUnsaved: boolean
}

export interface SlideEntry {
  /** By it the slide is asked for and edited. It outlives moves, saves and the program. */
  id: string
  /** Another one whenever the slide may look different. */
  version: number
  /** Left out of the show. */
  isHidden?: true
  hasAnimations?: true
  commentCount?: number
}

export interface DeckSection {
  id: string
  name: string
  slideIds: string[]
}

/**
 * Operations as `main/pptx/edit` knows them, with lengths in EMU: a `RenderSlide` has `scale` pixels for 9525 of them. Slides are
 * named by their ids, elements by their `durableId`, masters and layouts by `target.part`.
 */
export interface EditRequest {
  ops: EditOp[]
  /** All or none when not given. */
  isolation?: 'atomic' | 'per_op'
  /** Only tells what would happen. */
  dryRun?: boolean
  /** Edits that follow each other under one name are undone together: a drag, a typed sentence, an answer of the assistant. */
  step?: string
}

export interface ShownSlide {
  id: string
  version: number
  slide: RenderSlide
}

/** An element by its `durableId`, or a child of `group`. */
export interface TextTarget {
  slide: string
  el: string
  group?: string
  /** Of a table, as the cells of its `TableNode` tell. */
  cell?: { row: number; col: number }
}

export interface LayoutEntry {
  path: string
  name: string
}

export type SaveResult = { ok: true; path: string } | { ok: false; error?: string }

/** What the user chose in the menu bar; the page does it. */
export type SlidesCommand =
  | 'save'
  | 'save-as'
  | 'export-pdf'
  | 'export-images'
  | 'print'
  | 'undo'
  | 'redo'
  | 'zoom-in'
  | 'zoom-out'
  | 'zoom-reset'

/** Under addresses of this scheme a page finds the pictures and recordings of its deck. */
export const MEDIA_SCHEME = 'slides-media'

export const SLIDES = channelTable('slides', {
  requests: {
    /** The deck of the tab, asked whenever the page loads. Nothing when it cannot be shown; the user has been told why. */
    openDeck: form<() => DeckState | null>(),
    /**
     * Slides, layouts and masters by their ids and paths, as wide as `widthPx`. Those that are gone are missing in the answer. The first
     * one costs the least when it is asked for by itself.
     */
    readSlides: form<(ids: string[], widthPx: number) => ShownSlide[]>(),
    /** The paragraphs of an element as the deck has them; a `RenderSlide` tells only what is seen. Nothing for what has no text. */
    readText: form<(target: TextTarget) => TextParagraph[] | null>(),
    /** Elements as `pasteElements` takes them, in any deck. */
    copyElements: form<(slideId: string, names: string[]) => ElementClipboardItem[]>(),
    readNotes: form<(slideId: string) => string>(),
    readLayouts: form<() => LayoutEntry[]>(),
    /** What is refused is told in the answer, in words for whoever made the operations. */
    edit: form<(request: EditRequest) => TxnResult>(),
    /** False when there is nothing to undo. */
    undo: form<() => boolean>(),
    redo: form<() => boolean>(),
    /** Brings the deck back to what it was before that step, later work included, as an edit of its own. False when it is forgotten. */
    undoStep: form<(step: string) => boolean>(),

    save: form<() => SaveResult>(),
    /** `ok` is false without an error when the user cancelled. */
    saveAs: form<() => SaveResult>(),
  },
  messages: {
    /** Whether the page saves without being asked. A page that has just loaded does not. */
    reportAutosave: form<(isOn: boolean) => void>(),
  },
  events: {
    command: form<SlidesCommand>(),
    deckChanged: form<DeckState>(),
  },
  questions: {
    /** Widths at 100 px by key; null for what the page cannot measure yet. */
    measureTexts: form<(texts: readonly TextToMeasure[]) => Record<string, number | null>>(),
  },
})
