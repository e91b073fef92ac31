// Detectors that do not stand yet, with what they will take and give. Each finds nothing; it moves to a folder of its own beside this one
// when it is built, and its line here goes.

import type { Interval, Rect } from '../measures'
import type {
  Direction,
  ExtractedChar,
  ExtractedPath,
  IrBlock,
  IrFootnote,
  IrImageBlock,
  IrLine,
  IrSection,
  IrTable,
  IrTextBlock,
  PageShapes,
  RawLine,
  ShapeFill,
  ShapeStroke,
  TextUnit,
  UnitRow,
} from '../records'

// Text

/** Letters drawn twice go from the list. */
export function dedupeDoubleDrawnChars(_chars: ExtractedChar[]): void {}
/** Sizes that the fonts declare wrongly are mended, in place like all clean-ups. */
export function calibrateFontSizes(_chars: ExtractedChar[]): void {}
export function normalizeRegionalFontArtifacts(_chars: ExtractedChar[]): void {}
export function normalizeCjkDashes(_chars: ExtractedChar[]): void {}
export function normalizeArabicForms(chars: ExtractedChar[]): ExtractedChar[] {
  return chars
}
export function clusterCombiningMarks(chars: ExtractedChar[]): ExtractedChar[] {
  return chars
}
export function groupIntoLines(_chars: ExtractedChar[]): RawLine[] {
  return []
}
/** Characters become lines of styled spans. */
export function analyzeChars(_chars: ExtractedChar[]): IrLine[] {
  return []
}
export interface BodyContext {
  bodyLeft: number
  bodyRight: number
}
export function bodyContextOf(_lines: IrLine[]): BodyContext {
  return { bodyLeft: 0, bodyRight: 0 }
}
/** Lines in reading order become paragraphs. */
export function groupIntoBlocks(_lines: IrLine[], _body?: BodyContext, _options?: { pinOpenLeadedBreaks?: boolean }): IrTextBlock[] {
  return []
}
export function pageConfidence(_page: { badUnicodeRatio: number; streamTableConfidences: number[]; warningCount: number }): number {
  return 1
}
export function splitIntoUnits(_lines: RawLine[]): TextUnit[] {
  return []
}
export function clusterUnitRows(_units: TextUnit[]): UnitRow[] {
  return []
}

// Drawings: what a function explains it takes out of the lists it is given.

export function normalizeShapes(_paths: ExtractedPath[], _options?: { roundedRectEdges?: boolean }): PageShapes {
  return { strokes: [], fills: [], ignoredPaths: 0 }
}
export function isNearWhite(_color: string): boolean {
  return false
}
/** From 0 for black to 1 for white. */
export function hexLuminance(_color: string): number {
  return 0
}
export function extractPageBackground(_fills: ShapeFill[], _widthPt: number, _heightPt: number): string | undefined {
  return undefined
}
export function extractFullBleedTiles(_shapes: PageShapes, _charCount: number, _widthPt: number, _heightPt: number): ShapeFill[] {
  return []
}
export function extractBackgroundPanels(_fills: ShapeFill[], _charBoxes: Rect[], _widthPt: number, _heightPt: number): ShapeFill[] {
  return []
}
export function extractTextBackdrops(
  _fills: ShapeFill[],
  _chars: ExtractedChar[],
  _gridBoxes: Rect[],
  _widthPt: number,
  _heightPt: number,
  _curvedFills?: ShapeFill[],
  _hasPageBackdrop?: boolean,
): ShapeFill[] {
  return []
}
/** Characters gain highlights and lines under and through them. */
export function applyTextShapeStyles(
  chars: ExtractedChar[],
  _shapes: PageShapes,
  _tableBoxes: Rect[],
  _pageArea: number,
): { chars: ExtractedChar[]; warnings: string[]; consumedStrokes: Set<ShapeStroke> } {
  return { chars, warnings: [], consumedStrokes: new Set() }
}

// Notes and tables

export function detectFootnotes(
  chars: ExtractedChar[],
  _shapes: PageShapes,
  _pageIndex: number,
  _widthPt: number,
  _heightPt: number,
): { bodyChars: ExtractedChar[]; footnotes: IrFootnote[] } {
  return { bodyChars: chars, footnotes: [] }
}
export interface GridLine {
  pos: number
  segments: [number, number][]
  /** Supplied by the solver, not drawn. */
  virtual: boolean
}
export interface LatticeGrid {
  box: Rect
  /** From left to right. */
  xs: number[]
  /** From the top. */
  ys: number[]
  hLines: GridLine[]
  vLines: GridLine[]
  /** A closed box with fewer than two rows or columns. */
  lowRank?: true
}
export function solvePageGrids(_shapes: PageShapes): LatticeGrid[] {
  return []
}
export interface EmptyFrame {
  box: Rect
  color: string
  widthPt: number
}
export function extractEmptyFrames(_strokes: ShapeStroke[], _chars: ExtractedChar[], _gridBoxes: Rect[]): EmptyFrame[] {
  return []
}
export function detectTables(
  _shapes: PageShapes,
  chars: ExtractedChar[],
  _pageHeightPt?: number,
  _pageWidthPt?: number,
): { tables: IrTable[]; remainingChars: ExtractedChar[] } {
  return { tables: [], remainingChars: chars }
}
export function detectFormTables(
  units: TextUnit[],
  _shapes: PageShapes,
  _excludeBoxes?: Rect[],
): { tables: IrTable[]; remainingUnits: TextUnit[] } {
  return { tables: [], remainingUnits: units }
}
export function detectRuleSeparatedZones(
  units: TextUnit[],
  _shapes: PageShapes,
  _claimedBoxes: Rect[],
  _options: { pageWidthPt: number; pageHeightPt: number },
): { tables: IrTable[]; remainingUnits: TextUnit[]; consumedStrokes: Set<ShapeStroke> } {
  return { tables: [], remainingUnits: units, consumedStrokes: new Set() }
}
export function detectStreamTables(
  units: TextUnit[],
  _shapes: PageShapes,
  _claimedBoxes?: Rect[],
  _options?: { relaxKeyValue?: boolean; slideRegions?: boolean },
): { tables: IrTable[]; remainingUnits: TextUnit[] } {
  return { tables: [], remainingUnits: units }
}
export function mergeSideBySidePanels(tables: IrTable[]): { tables: IrTable[]; notes: string[] } {
  return { tables, notes: [] }
}

// Contents and lists

export function detectTocRows(units: TextUnit[]): { blocks: IrTextBlock[]; remainingUnits: TextUnit[] } {
  return { blocks: [], remainingUnits: units }
}
export function detectTocBlocks(blocks: IrTextBlock[]): IrTextBlock[] {
  return blocks
}
export function hasDotLeaderRun(_chars: ExtractedChar[]): boolean {
  return false
}
/** `counter` is shared by all columns of a page. */
export function detectListBlocks(blocks: IrTextBlock[], _counter: { next: number }, _fallbackBodyLeftX0?: number): IrTextBlock[] {
  return blocks
}

// Pictures

export function suppressTextShadowImages(images: IrImageBlock[], _units: TextUnit[]): IrImageBlock[] {
  return images
}
export function classifyFloatImages(
  images: IrImageBlock[],
  _units: TextUnit[],
  _pageAreaPt2?: number,
  _pageBox?: Rect,
): { floats: IrImageBlock[]; inline: IrImageBlock[] } {
  return { floats: [], inline: images }
}

// Arrangement

/** A piece of a line, or a finished block. */
export type LayoutElement = { box: Rect } & ({ unit: TextUnit; block?: undefined } | { unit?: undefined; block: IrBlock })
export interface LayoutColumn {
  box: Rect
  elements: LayoutElement[]
}
export interface LayoutSection {
  box: Rect
  /** From left to right. */
  columns: LayoutColumn[]
  gutters: Interval[]
  dir: Direction
}
export function detectSections(_elements: LayoutElement[], _pageHeightPt: number, _pageWidthPt?: number): LayoutSection[] {
  return []
}
export function mergeTwinSections(sections: LayoutSection[]): LayoutSection[] {
  return sections
}
/** Rules beside text become borders of its blocks. */
export function applyDecorBorders(
  _sections: IrSection[],
  _strokes: ShapeStroke[],
  _excludeBoxes: Rect[],
  _consumedStrokes: Set<ShapeStroke>,
): { ignoredVertical: number; droppedBars: number } {
  return { ignoredVertical: 0, droppedBars: 0 }
}
/** Sets the distance of each block to the one above it, and gives warnings. */
export function applySpacingChain(_sections: IrSection[]): string[] {
  return []
}
