// What the parts of the page share while a deck is open.

import type { SlidesApi } from '../../../bridge'
import type { StyleTemplate } from '../../../main/hosts/slides/channels'
import { Store, type DocumentWork, type Observed } from '../../editor'
import type { Guide } from '../deck/snapping'
import type { CellRange } from '../text/cell-range'
import type { DeckEditor } from '../deck/deck-editor'
import type { PastedSlides } from '../deck/slide-edits'
import type { Point, Rect } from '../deck/places'
import type { ShownStroke } from '../ink/strokes'
import type { TextEditing } from '../text/text-editing'
import type { FormatHere } from './format-here'

export interface SlidesDesk {
  readonly api: SlidesApi
  readonly editor: DeckEditor
  readonly text: TextEditing
  readonly format: Observed<FormatHere>
  readonly canvas: Store<CanvasState>
  readonly view: Store<ViewState>
  readonly work: DocumentWork<number, null>
}

/** The slide is never shown smaller or larger. */
export const ZOOM_BOUNDS = [0.1, 4] as const

export interface CanvasState {
  /** Missing while the slide fits the window. */
  zoom: number | undefined
  /** What the slide is shown at now; 1 is its true size. */
  shownZoom: number
  /** What the next press draws. */
  tool: InsertTool | FreehandTool | undefined
  /** Elements that are being dragged, where they are by now. */
  dragged: ReadonlyMap<string, DraggedBox> | undefined
  guides: readonly Guide[]
  /** Where the end of a connector may dock. */
  docks: readonly Point[]
  /** Cells of the selected table. */
  cells: CellRange | undefined
  /** The picture that is being cut. */
  crop: Crop | undefined
  /** A frame that selects, or in which something is drawn. */
  area: Rect | undefined
  /** Where a tool that draws freely has been since it was pressed. */
  trail: readonly Point[]
  /** The animations of the slide are played on the canvas. */
  isPreviewing: boolean
}

/** Places are those of the picture before it is turned. */
export interface Crop {
  slideId: string
  name: string
  /** The whole picture. */
  whole: Rect
  /** What will be left of it. */
  frame: Rect
}

export interface DraggedBox {
  box: Rect
  rotationDeg: number
}

export type InsertTool = { kind: 'shape'; shape: string } | { kind: 'line'; line: string }

/** Follows the pointer, and hands over where it went. */
export interface FreehandTool {
  kind: 'freehand'
  /** Draws on the slide, until it is put away. */
  isPen?: true
  use: (points: readonly Point[]) => void
}

/** A part of what the speaker has noted for a slide. */
export interface FoundNotes {
  slide: string
  text: string
  from: number
  to: number
}

export type PanelName = 'format' | 'animation' | 'comments' | 'assistant'

export interface ViewState {
  panel: PanelName | undefined
  dialog: 'shortcuts' | 'print' | 'diagram' | 'fonts' | undefined
  hasNotes: boolean
  /** Words that are looked for. */
  foundNotes: FoundNotes | undefined
  savesItself: boolean
  /** Counts the calls, so that each brings the cursor into the field; 0 while the bar is closed. */
  finding: number
  /** The slide with which the show has begun. */
  showFrom: string | undefined
  /** Slides that can still be pasted in another way. */
  pasted: PastedSlides | undefined
  /** The field of the Format panel that a command opens, until it has the keys. */
  askedField: 'link' | undefined
  /** The audience has a window of its own. */
  hasPresenterView: boolean
  /** Nobody has said yet whether to keep it. */
  drawnInShow: readonly ShownStroke[]
  /** The assistant is changing the deck, which nobody else can do meanwhile. */
  stopAssistant: (() => void) | undefined
  /** The style of the slides that the assistant makes. */
  pageStyle: StyleTemplate | undefined
}

export function createCanvasState(): Store<CanvasState> {
  return new Store<CanvasState>({
    zoom: undefined,
    shownZoom: 1,
    tool: undefined,
    dragged: undefined,
    guides: [],
    docks: [],
    cells: undefined,
    crop: undefined,
    area: undefined,
    trail: [],
    isPreviewing: false,
  })
}

export function createViewState(): Store<ViewState> {
  return new Store<ViewState>({
    // In a narrow window it would lie over the slide before anybody has asked for it.
    panel: window.matchMedia('(width < 900px)').matches ? undefined : 'format',
    dialog: undefined,
    hasNotes: true,
    foundNotes: undefined,
    savesItself: false,
    finding: 0,
    showFrom: undefined,
    askedField: undefined,
    pasted: undefined,
    hasPresenterView: false,
    drawnInShow: [],
    stopAssistant: undefined,
    pageStyle: undefined,
  })
}
