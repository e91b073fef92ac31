// Passes over characters.

import {
  calibrateFontSizes,
  clusterCombiningMarks,
  dedupeDoubleDrawnChars,
  groupIntoLines,
  normalizeArabicForms,
  normalizeCjkDashes,
  normalizeRegionalFontArtifacts,
} from '../text'
import { splitIntoUnits } from '../units'
import { applyTextShapeStyles } from '../decorations'
import { detectFootnotes } from '../footnotes'
import type { PageWork } from './page-work'

export function cleanCharacters({ chars }: PageWork): void {
  dedupeDoubleDrawnChars(chars)
  calibrateFontSizes(chars)
  normalizeRegionalFontArtifacts(chars)
  normalizeCjkDashes(chars)
}

export function takeFootnotes(work: PageWork): void {
  const { index, widthPt, heightPt } = work.extracted
  const { bodyChars, footnotes } = detectFootnotes(work.chars, work.shapes, index, widthPt, heightPt)
  work.chars = bodyChars
  if (footnotes.length > 0) work.page.footnotes = footnotes
}

/** Highlights, and lines under and through words. */
export function decorateText(work: PageWork): void {
  const { widthPt, heightPt } = work.extracted
  const decorated = applyTextShapeStyles(work.chars, work.shapes, work.gridBoxes, widthPt * heightPt)
  work.chars = decorated.chars
  for (const stroke of decorated.consumedStrokes) work.consumedStrokes.add(stroke)
  work.warnings.push(...decorated.warnings)
}

export function splitIntoLines(work: PageWork): void {
  work.rawLines = groupIntoLines(clusterCombiningMarks(normalizeArabicForms(work.chars)))
  work.units = splitIntoUnits(work.rawLines)
}
