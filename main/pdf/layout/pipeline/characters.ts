// Passes over characters.

import { groupedBy } from '../../../../common'
import {
  analyzeChars,
  calibrateFontSizes,
  clusterCombiningMarks,
  dedupeDoubleDrawnChars,
  groupIntoBlocks,
  groupIntoLines,
  settleStretchedLines,
  joinDrawnAccents,
  normalizeArabicForms,
  normalizeCjkDashes,
  normalizeRegionalFontArtifacts,
  partTurnedText,
  turnedBlocks,
} from '../text'
import { splitBelowHeads } from '../aligned-tables'
import { splitAmounts, splitHeads, splitIntoUnits, splitTightCells } from '../units'
import { detectCode } from '../code'
import { applyTextShapeStyles } from '../decorations'
import { withBlanks, withDrawnMarks } from '../drawn-marks'
import { detectFootnotes } from '../footnotes'
import { withoutLineNumbers } from '../line-numbers'
import { approxEq, holdsCenterOf, rectArea, rectCenterX } from '../measures'
import type { IrTextBlock } from '../records'
import type { PageWork } from './page-work'

/** A share of the page: a larger one is its ground. */
const SHAPE_MAX_SHARE = 0.6
/** In the middle of a shape. */
const CENTERED_PT = 2

/**
 * The steps hand nothing back: they work on the array itself, and work.chars stays the same list
 * throughout.
 */
export function cleanCharacters({ chars }: PageWork): void {
  dedupeDoubleDrawnChars(chars)
  joinDrawnAccents(chars)
  calibrateFontSizes(chars)
  normalizeRegionalFontArtifacts(chars)
  normalizeCjkDashes(chars)
}

export function dropLineNumbers(work: PageWork): void {
  work.chars = withoutLineNumbers(work.chars, work.extracted.heightPt)
}

export function readDrawnMarks(work: PageWork): void {
  const before = new Set(work.chars)
  const marked = withDrawnMarks(work.chars, work.shapes)
  // New marks are told from old characters by identity, so what was there before must come through
  // as the same objects.
  const marks = marked.filter(char => !before.has(char))
  for (const stroke of work.shapes.strokes) {
    // A stroke whose centre lies in a new mark, give or take 1, has become that character. It
    // stays in the list but counts as consumed, so keepRules does not draw it again.
    if (marks.some(({ box }) => holdsCenterOf(box, stroke.box, 1))) work.consumedStrokes.add(stroke)
  }
  const { chars, blanks } = withBlanks(marked, work.shapes.strokes)
  work.chars = chars
  // Strokes that became blanks leave the list altogether, unlike those of the marks above.
  if (blanks.length > 0) work.shapes.strokes = work.shapes.strokes.filter(stroke => !blanks.includes(stroke))
}

export function takeFootnotes(work: PageWork): void {
  const { index, widthPt, heightPt, isSlide } = work.extracted
  // Copied before the detection, which may take strokes out. On a slide the difference between
  // this copy and what is left is drawn as rules.
  const strokes = [...work.shapes.strokes]
  const { bodyChars, footnotes, noteRest } = detectFootnotes(work.chars, work.shapes, index, widthPt, heightPt)
  work.chars = bodyChars
  // A document draws the rule above its notes by itself.
  if (isSlide) work.page.rules = [...(work.page.rules ?? []), ...strokes.filter(stroke => !work.shapes.strokes.includes(stroke))]
  if (footnotes.length > 0) work.page.footnotes = footnotes
  if (noteRest.length > 0) work.page.noteRest = noteRest
}

/** Highlights, and lines under and through words. */
export function decorateText(work: PageWork): void {
  const { widthPt, heightPt } = work.extracted
  // Reads gridBoxes, so findGrids must have run. The consumed strokes join the set that
  // readDrawnMarks began.
  const decorated = applyTextShapeStyles(work.chars, work.shapes, work.gridBoxes, widthPt * heightPt)
  work.chars = decorated.chars
  for (const stroke of decorated.consumedStrokes) work.consumedStrokes.add(stroke)
  work.warnings.push(...decorated.warnings)
}

/** Text across the page's own is a paragraph apart, or it would tear the lines that it crosses. */
export function takeTurnedText(work: PageWork): void {
  // Only upright text goes on to become lines. Turned text is made into blocks at once and waits
  // in textsApart, and keeps its angle on slides only.
  const { upright, turned } = partTurnedText(work.chars)
  work.chars = [...upright]
  work.textsApart.push(...turnedBlocks(turned, { keepsAngle: work.extracted.isSlide }))
}

/** What stands in shapes beside each other is no line and no table. */
export function takeShapeTexts(work: PageWork): void {
  const { outlines = [] } = work.page
  const { widthPt, heightPt } = work.extracted
  // On a page of 600 by 800 the limit is 0.6 * 480000 = 288000, so a shape of 500 by 600 counts as
  // ground and its text stays with the page.
  const shapes = outlines.map(({ box }) => box).filter(box => rectArea(box) <= SHAPE_MAX_SHARE * widthPt * heightPt)
  if (shapes.length === 0) return
  // With shapes inside each other, the search takes the first that holds the character's centre,
  // so the innermost must come first.
  const smallestFirst = shapes.toSorted((a, b) => rectArea(a) - rectArea(b))
  const texts = groupedBy(work.chars, ({ box }) => smallestFirst.find(shape => holdsCenterOf(shape, box)))
  // Characters in no shape are grouped under undefined and stay on the page. When shapes hold them
  // all, that group is absent and the list becomes empty.
  work.chars = texts.get(undefined) ?? []
  for (const [shape, chars] of texts) {
    if (!shape) continue
    // The edges of the shape stand in for those of the body, so that paragraphs are judged by the
    // room they have there.
    const blocks = groupIntoBlocks(analyzeChars(chars), { bodyLeft: shape.x0, bodyRight: shape.x1 })
    work.textsApart.push(...centered(blocks, rectCenterX(shape)))
  }
}

/** Short lines tell less than the place that all of them stand around. */
export function centered(blocks: readonly IrTextBlock[], x: number): IrTextBlock[] {
  // One line off centre is enough to leave the block as it was. Around x = 200, centres at 199 and
  // 201 pass, while one at 203 does not.
  const isCentered = ({ lines }: IrTextBlock): boolean => lines.every(line => approxEq(rectCenterX(line.box), x, CENTERED_PT))
  return blocks.map(block => (isCentered(block) ? { ...block, align: 'center', firstLineIndentPt: 0 } : block))
}

export function splitIntoLines(work: PageWork): void {
  // Runs from the inside out: letter forms first, then marks joined to their letters, then lines.
  // The lines are kept beside the units because takeCode searches them.
  work.rawLines = settleStretchedLines(groupIntoLines(clusterCombiningMarks(normalizeArabicForms(work.chars))))
  const units = splitIntoUnits(work.rawLines, work.extracted)
  // Cells of a workbook keep their first division; other pages are split further, each step
  // working on the units of the one before.
  work.units = work.extracted.cellData ? units : splitBelowHeads(splitTightCells(splitAmounts(splitHeads(units))), work.shapes.strokes)
}

/** The cells of a workbook hold no listings. */
export function takeCode(work: PageWork): void {
  const { cellData, monoFamilies } = work.extracted
  if (cellData || !monoFamilies?.size) return
  const { blocks, claimed } = detectCode(work.rawLines, monoFamilies)
  work.code = blocks
  // Units of a listing are dropped by the line they came from, so lineIndex must still point into
  // rawLines, and splitIntoLines must have run.
  work.units = work.units.filter(unit => !claimed.has(unit.lineIndex))
}
