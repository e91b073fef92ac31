// What the passes of one page hand on to each other.

import type { Rect } from '../measures'
import type {
  ExtractedChar,
  ExtractedPage,
  IrImageBlock,
  IrPage,
  IrSection,
  IrTable,
  IrTextBlock,
  PageShapes,
  RawLine,
  ShapeStroke,
  TextUnit,
} from '../records'
import type { LayoutSection } from '../sections'

/** A panel behind text that may be a card of its own. */
export interface CardCandidate {
  picture: IrImageBlock
  color: string
  rounded: boolean
}

export interface PageWork {
  readonly extracted: ExtractedPage
  /** The result. */
  readonly page: IrPage
  readonly isLandscape: boolean
  /** What no pass has explained yet of the drawings. */
  shapes: PageShapes
  /** Strokes that are explained, though they stay among the shapes. */
  consumedStrokes: Set<ShapeStroke>
  /** The characters that no pass has claimed. After the ruled tables they are only read. */
  chars: ExtractedChar[]
  rawLines: RawLine[]
  /** The pieces of lines that no pass has claimed. */
  units: TextUnit[]
  /** What the columns of the page held before tables were looked for in them. */
  proseColumns: TextUnit[][]
  /** The boxes of ruled tables, whether they become tables or not. */
  gridBoxes: Rect[]
  /** The boxes that are tables whatever stands in them, or may become some. */
  tableBoxes: Rect[]
  cardCandidates: CardCandidate[]
  tables: { ruled: IrTable[]; forms: IrTable[]; zones: IrTable[]; aligned: IrTable[] }
  /** Entries of a table of contents. */
  contentsRows: IrTextBlock[]
  code: IrTextBlock[]
  /** Out of the flow: turned, in a shape, or over other text. */
  textsApart: IrTextBlock[]
  floats: IrImageBlock[]
  inlineImages: IrImageBlock[]
  /** Where elements stand, section by section; `sections` has the same positions when the page has columns. */
  layout: LayoutSection[]
  sections: IrSection[]
  warnings: string[]
}

export function newPageWork(extracted: ExtractedPage, page: IrPage): PageWork {
  return {
    extracted,
    page,
    isLandscape: extracted.widthPt > extracted.heightPt,
    shapes: { strokes: [], fills: [], ignoredPaths: [] },
    consumedStrokes: new Set(),
    chars: extracted.chars,
    rawLines: [],
    units: [],
    proseColumns: [],
    gridBoxes: [],
    tableBoxes: [],
    cardCandidates: [],
    tables: { ruled: [], forms: [], zones: [], aligned: [] },
    contentsRows: [],
    code: [],
    textsApart: [],
    floats: [],
    inlineImages: [],
    layout: [],
    sections: [],
    warnings: [],
  }
}

/** In the order in which the page holds them. */
export function allTables({ tables }: PageWork): IrTable[] {
  return [...tables.ruled, ...tables.forms, ...tables.zones, ...tables.aligned]
}
