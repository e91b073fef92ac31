// What the page of the presentation editor asks of its host, and what the host tells and asks the page.
//
// The deck lives in the host, and any number of pages may show it. A page learns of every change, its own included, by `onDeckChanged`,
// and reads again the slides that it shows and whose `version` is new to it.

import { channelTable, form } from '../../../runtime/channel-table'
import type { TextToMeasure } from '../../fonts/page-measuring'
import type { EditOp, ElementClipboardItem } from '../../pptx/edit'
import type { SlideSize, TextParagraph, TextRun } from '../../pptx/model'
import type { LayoutInfo, MasterPartEntry } from '../../pptx/reader'
import type {
  AnimationItem,
  ChartElementData,
  HeaderFooterState,
  LinkTarget,
  SlideBundle,
  SlideComment,
  SlideLinkEntry,
  TransitionKind,
} from '../../pptx/writer'
import type { RenderNode, RenderSlide } from '../../slides/render/channels'

export type { EditOp, ElementClipboardItem } from '../../pptx/edit'
export type { TextParagraph, TextRun } from '../../pptx/model'
export type { LayoutInfo, MasterPartEntry } from '../../pptx/reader'
export type { ChartElementData, SlideBundle } from '../../pptx/writer'

/** As it is edited: with the dates that the slide shows. `stored` is what the deck has in their place. */
export interface EditableParagraph extends TextParagraph {
  runs: (TextRun & { stored?: string })[]
}

export interface DeckState {
  /** Missing until the first save of a deck that no file could be made for. */
  path?: string
  size: SlideSize
  /** In the order of the deck. */
  slides: SlideEntry[]
  /** The file was damaged when it was opened. */
  lacksSlides?: true
  /** The same for pictures, sounds and films. */
  lacksMedia?: true
  /** Slides had lost some of their tags, and maybe more. */
  lacksContent?: true
  sections: DeckSection[]
  /** The colours of the first slide, as "#RRGGBB": light, dark, light, dark, and six accents, without those that are missing. */
  themeColours: string[]
  /** Another number after every change, and the old one again when that is undone. */
  state: number
  canUndo: boolean
  canRedo: boolean
  isUnsaved: boolean
  /** The deck has come back after a crash, and no file has it yet. */
  isRestored?: true
}

export interface SlideEntry {
  /** By it the slide is asked for and edited. It outlives moves, saves and the program. */
  id: string
  /** Another one whenever the slide may look different. */
  version: number
  /** Left out of the show. */
  isHidden?: true
  commentCount?: number
  /** Where its theme is not that of the first slide. */
  themeColours?: string[]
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

export interface EditResult {
  /** Whether anything was changed. */
  applied: boolean
  /** For each operation that was carried out. */
  records?: { created?: string[]; after?: unknown }[]
  /** `index` is that of the operation. */
  failures?: { index: number; error: string }[]
  /** A line for each operation that a dry run found in order. */
  plan?: string[]
}

/** What panels show of a slide, beside the drawn slide. Elements are named by their `sourceId`. */
export interface SlideDetails {
  layoutPath?: string
  comments: SlideComment[]
  links: SlideLinkEntry[]
  transition: TransitionKind
  /** Null when the slide waits for a click. */
  advanceMs: number | null
  animations: SlideAnimation[]
  headerFooter: HeaderFooterState
}

export type SlideAnimation = Omit<AnimationItem, 'spid'> & { sourceId: string }

export interface DeckDetails {
  /** Each master before its layouts. */
  masters: MasterPartEntry[]
  chartPalettes: ChartPalette[]
}

export interface ChartPalette {
  /** "default", "colorful", "colorful2", or "mono-accent" with the accent's number. */
  key: string
  /** None: those of the theme. */
  colors: string[]
}

/** An element by its `durableId`, or a child of `group`. */
export interface TextTarget {
  /** Or the path of a layout or master. */
  slide: string
  el: string
  group?: string
  /** The cell of a table, as the cells of its `TableNode` tell. */
  cell?: { row: number; col: number }
}

export interface OfferedLayout extends LayoutInfo {
  /** What the theme of its master is called, where the deck has several. */
  master?: string
}

export interface PickedPicture {
  name: string
  /** In lower case, without the point. */
  ext: string
  bytes: Uint8Array
}

export interface FontCatalogItem {
  family: string
  script: string
  installed: boolean
  downloading: boolean
}

/** A page as a language model has described it, on a canvas of 1280 by 720. */
export interface GeneratedPage {
  spec: string
  /** Those that it names by their addresses. The host asks no address: one that a model makes up may carry the user's words. */
  pictures?: { url: string; ext: string; bytes: Uint8Array }[]
  /** The new slide's place; the end when not given. */
  at?: number
  /** The slide that was there goes. */
  replaces?: boolean
  step?: string
}

/** `warnings`: what of the description was left out or is otherwise than it says. */
export type GeneratedPageResult = { ok: true; slideId: string; imageFailures: string[]; warnings: string[] } | { ok: false; error: string }

export interface StyleTemplate {
  name: string
  topic: string
  createdAt: string
  styleSkill: string
}

/** The choices of the print dialog, in their order; `main/slides/painting/paper.ts` draws them. A PDF has whole slides. */
export const PRINT_LAYOUTS = ['full', 'notes', 'handout2', 'handout3', 'handout6'] as const

export interface PrintOptions {
  layout: (typeof PRINT_LAYOUTS)[number]
  /** Not for whole slides, whose pages have their shape. */
  isLandscape?: boolean
  hasFrame?: boolean
}

/** What a show's windows tell each other is their own matter: the host hands it on. */
export type ShowMessage = unknown

export interface ShownSlide {
  id: string
  version: number
  slide: RenderSlide
}

/**
 * A slide on its way: the main process hands its JSON on without reading it, long ones as bytes. Elements that look as they did in the
 * version that the page has are told by their ids alone.
 */
export interface SentSlide {
  id: string
  version: number
  drawing: string | Uint8Array
}

/** `known`: what the page had when it asked. */
export function shownSlide({ id, version, drawing }: SentSlide, known?: ShownSlide): ShownSlide {
  const json = typeof drawing === 'string' ? drawing : new TextDecoder().decode(drawing)
  const { nodes, ...slide } = JSON.parse(json) as Omit<RenderSlide, 'nodes'> & { nodes: (RenderNode | string)[] }
  const old = new Map(known?.slide.nodes.map(node => [node.id, node]))
  return { id, version, slide: { ...slide, nodes: nodes.map(node => (typeof node === 'string' ? old.get(node)! : node)) } }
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
     * Slides, layouts and masters by their ids and paths, as wide as `widthPx`, for `shownSlide`. Those that are gone are missing in the
     * answer. The first one costs the least when it is asked for by itself. `known`: the versions of those that the page has in this width.
     */
    readSlides: form<(ids: string[], widthPx: number, known?: number[]) => SentSlide[]>(),
    /** What is refused is told in the answer, in words for whoever made the operations. */
    edit: form<(request: EditRequest) => EditResult>(),
    /** False when there is nothing to undo, or the last step was another one than `step`. */
    undo: form<(step?: string) => boolean>(),
    redo: form<() => boolean>(),
    /** For a language model: a line for each operation that it can use, with its fields. */
    listOperations: form<() => string[]>(),
    /** Brings the deck back to what it was before that step, later work included, as an edit of its own. False when it is forgotten. */
    undoStep: form<(step: string) => boolean>(),

    /** The paragraphs of an element as the deck has them; a `RenderSlide` tells only what is seen. Nothing for what has no text. */
    readText: form<(target: TextTarget) => EditableParagraph[] | null>(),
    /** The same of many, in their order. */
    readTexts: form<(targets: TextTarget[]) => (EditableParagraph[] | null)[]>(),
    /** What the speaker has noted for each. */
    readNotes: form<(slideIds: string[]) => string[]>(),
    /** Also some that every deck can have, and that are made when a slide first takes them. */
    readLayouts: form<() => OfferedLayout[]>(),
    /** Nothing for a slide that is gone. */
    readSlideDetails: form<(slideId: string) => SlideDetails | null>(),
    readDeckDetails: form<() => DeckDetails>(),
    /** Where a click on the element leads in a show. */
    readLink: form<(slideId: string, elementId: string) => LinkTarget | null>(),
    readChart: form<(slideId: string, elementId: string) => ChartElementData | null>(),
    /** An address for a player; nothing for elements that are no recordings. */
    mediaAddress: form<(slideId: string, elementId: string) => string | null>(),

    /** Elements as `pasteElements` takes them, in any deck. */
    copyElements: form<(slideId: string, names: string[]) => ElementClipboardItem[]>(),
    /** Slides as `pasteSlide` takes them, in any deck. */
    copySlides: form<(slideIds: string[]) => SlideBundle[]>(),
    /** A copied slide as a PNG, in its own look. Nothing for what is none. */
    drawCopiedSlide: form<(bundle: SlideBundle) => Uint8Array | null>(),
    /** As if the user had pressed its keys: for the page's own menu, since no page reads the clipboard by itself. */
    pressPaste: form<() => void>(),

    /** Faces that pages do not find by their names, and their files. */
    listPrivateFonts: form<() => { id: string; family: string; bold: boolean; italic: boolean }[]>(),
    readPrivateFont: form<(id: string) => Uint8Array | null>(),
    /** Families that the user has added. */
    listAddedFonts: form<() => string[]>(),
    listFontCatalog: form<() => FontCatalogItem[]>(),
    /** Fails with a message for the user. */
    downloadFont: form<(family: string) => void>(),
    /** Families that the deck uses, the machine lacks and the catalog has. */
    listMissingFonts: form<() => string[]>(),

    addGeneratedPage: form<(page: GeneratedPage) => GeneratedPageResult>(),
    /** The style of generated pages, for other decks. The user is asked; false when he refuses. Fails with a message for him. */
    saveStyleTemplate: form<(template: StyleTemplate) => boolean>(),
    listStyleTemplates: form<() => StyleTemplate[]>(),

    /** For the case of a crash. False when it has to be tried again. */
    keepUnsaved: form<() => boolean>(),
    save: form<() => SaveResult>(),
    /** `ok` is false without an error when the user cancelled. */
    saveAs: form<() => SaveResult>(),
    /** Answers the path; nothing when the user cancelled. The PDF is shown in a tab. */
    exportPdf: form<() => string | null>(),
    /** A PNG for each slide, in a folder that the user picks. Answers their paths; nothing when he cancelled. */
    exportImages: form<() => string[] | null>(),
    /** On paper. False when the user cancelled. */
    print: form<(options: PrintOptions) => boolean>(),

    /**
     * Opens a window for the audience, which shows the same deck and fills another screen; its page has "mode=audience" in its address.
     * False when there is no other screen.
     */
    openAudience: form<() => boolean>(),
    closeAudience: form<() => void>(),
    /** Presenter and audience change their screens. False when there are not two. */
    swapScreens: form<() => boolean>(),
    /** What the presenter told last, for an audience's page that has just loaded. */
    readShow: form<() => ShowMessage>(),
  },
  asking: {
    /** For operations that take `bytes` and `ext`. Nothing when the user cancelled. */
    pickPicture: form<() => PickedPicture | null>(),
    /** From a file that the user picks, in the middle of the slide. Not applied, without failures, when he cancelled. */
    insertMedia: form<(slideId: string, kind: 'video' | 'audio' | 'model') => EditResult>(),
    /** From files that the user picks. Answers the families. */
    installFonts: form<() => string[]>(),
  },
  messages: {
    /** Whether the page saves without being asked. A page that has just loaded does not. */
    reportAutosave: form<(isOn: boolean) => void>(),
    /** From the presenter to the audience's window, and back. `isKept`: `readShow` answers it. */
    tellShow: form<(message: ShowMessage, isKept: boolean) => void>(),
  },
  events: {
    command: form<SlidesCommand>(),
    deckChanged: form<DeckState>(),
    /** Private fonts may be others by now. */
    fontsChanged: form<undefined>(),
    showTold: form<ShowMessage>(),
    /** The user has closed the audience's window, or it could not stay. */
    audienceClosed: form<undefined>(),
  },
  questions: {
    /** Widths at 100 px by key; null for what the page cannot measure yet. */
    measureTexts: form<(texts: readonly TextToMeasure[]) => Record<string, number | null>>(),
    /** Metafiles and TIFFs as PNG, for PDFs; an empty one where that fails. */
    drawMetafiles: form<(urls: readonly string[]) => Uint8Array[]>(),
  },
})
