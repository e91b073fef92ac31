// What a program for text recognition answers about the picture of a page.

import { sum, type Rect } from './layout/measures'

/** Below that, it has read handwriting or foreign letters. */
const LEGIBLE_MIN_CONFIDENCE = 0.55

/** Smudges are read as letters too. */
const LEAST_CONFIDENCE = 0.3

/** Takes a picture of the page as PNG. It may give nothing, and it may fail. */
export type OcrEngine = (
  picture: Uint8Array,
  page: { index: number; widthPt: number; heightPt: number },
  watch?: OcrWatch,
) => Promise<OcrResult | undefined>

/** A page takes seconds. */
export interface OcrWatch {
  /** Nothing is recognised any more when it is aborted. */
  signal?: AbortSignal
  /** How much of the page is read, from 0 to 1. */
  onProgress?: (share: number) => void
}

export type QuarterTurns = 1 | 2 | 3

export interface OcrResult {
  lines: OcrLine[]
  /** Quarter turns, clockwise, by which the page stands upright. Places are those of the turned page. */
  turns?: QuarterTurns
  /** The page lies askew: so far does each line go down, for its length. Its boxes are those of a page that lies straight. */
  tilt?: number
  /** The share of the page that is plain paper. */
  paperShare?: number
}

/** Boxes are fractions of the page, from its lower-left corner. */
export interface OcrLine extends OcrChar {
  confidence: number
  chars?: OcrChar[]
}

export interface OcrChar {
  text: string
  box: Rect
}

/** Those that hold words. */
export function readLines(lines: readonly OcrLine[]): OcrLine[] {
  return lines.filter(({ confidence, text }) => confidence >= LEAST_CONFIDENCE && text.trim() !== '')
}

/** Whether nobody else need be asked for the words. A page without letters has nothing more to tell. */
export function isLegible(lines: readonly OcrLine[]): boolean {
  return lines.length === 0 || confidenceOf(lines) >= LEGIBLE_MIN_CONFIDENCE
}

export function confidenceOf(lines: readonly OcrLine[]): number {
  return sum(lines.map(({ confidence }) => confidence)) / Math.max(1, lines.length)
}
