// Lines become paragraphs, so that text can be wrapped anew instead of keeping the lines of the page.

import { rectCenterX, rectUnionAll, rectWidth } from '../measures'
import type { IrLine, IrTextBlock } from '../records'
import { SENTENCE_START, areSentences, bodyRightAt, splitIntoParagraphs, type BodyContext } from './paragraph-breaks'
import { beginsItem } from '../../labels'
import { isWrapped, lineFontSize, lineText, medianFontSize, roomForFirstWord, withoutBreak } from './line-measures'
import { firstStrongDir } from './right-to-left'
import { markVerseRuns } from './verse'

// An em is the font size of the lines at hand.
const LEFT_TOL_EMS = 0.4
const INDENT_MAX_EMS = 4
const INFERRED_INDENT_MIN_EMS = 0.5
const ITEM_MAX_WIDTH_RATIO = 0.85
const ITEM_MAX_INDENT_EMS = 4
const EXACT_CENTER_EMS = 0.05
const ALMOST_LEFT_EMS = 0.2
const JUSTIFY_MIN_LINES = 4
const JUSTIFY_RIGHT_TOL_EMS = 0.3
/** Between the blanks of two lines: where text is not stretched, they are as wide as the font has them. */
const STRETCHED_BLANK_EMS = 0.05

const HARD_BREAK_MIN_LEFTOVER_EMS = 1
const HARD_BREAK_MIN_LEFTOVER_RATIO = 0.2
/** A share of the page's room, where no text reaches so far. */
const UNUSED_MIN_LEFTOVER_RATIO = 0.4
/** Titles are often broken so that their lines are alike. */
const CENTERED_BREAK_MIN_LEFTOVER_RATIO = 0.2
const HARD_BREAK_ZONE_PITCH_RATIO = 1.35
const PIN_STACK_MAX_LINES = 3
const HEADING_BREAK_MIN_SIZE_PT = 24
const HEADING_BREAK_MAX_LINES = 3

const HYPHEN_END = /[-‐\u00AD]\s*$/
const SOFT_HYPHEN_END = /\u00AD$/
const WORD_BREAK_END = /\p{Script=Latin}[-‐]$/u
const LOWER_CASE_START = /^\s*(?=\p{Script=Latin})\p{Ll}/u

export function bodyContextOf(lines: readonly IrLine[]): BodyContext {
  const { x0, x1 } = rectUnionAll(lines.map(line => line.box))
  return { bodyLeft: x0, bodyRight: x1 }
}

/**
 * Takes lines in reading order. With `pinOpenLeadedBreaks`, as on slides, a few lines far apart keep their breaks. The lines themselves
 * stay as they are.
 */
export function groupIntoBlocks(
  unmarked: readonly IrLine[],
  body: BodyContext = bodyContextOf(unmarked),
  { pinOpenLeadedBreaks = false } = {},
): IrTextBlock[] {
  const edge = wrapEdgeOf(unmarked, body)
  const lines = markVerseRuns(markTextHyphenation(unmarked), edge)
  const extent = bodyContextOf(lines)
  const wrap = { ...body, bodyLeft: Math.max(body.bodyLeft, extent.bodyLeft), bodyRight: Math.min(body.bodyRight, extent.bodyRight) }
  const fromRight = lines.filter(line => firstStrongDir([line]) === 'rtl').length
  return splitIntoParagraphs(lines, body, fromRight > lines.length / 2)
    .flatMap(group => splitRunOnItems(group, wrap, edge))
    .flatMap(group => blocksOf(group, body, wrap, pinOpenLeadedBreaks))
}

/** Where text wraps. A single line that reaches further than all others may have ended there by itself. */
function wrapEdgeOf(lines: readonly IrLine[], { bodyRight }: BodyContext): number {
  const furthest = lines.find(({ box }) => box.x1 >= bodyRight)
  if (!furthest) return bodyRight
  const nearly = bodyRight - medianFontSize(lines)
  return lines.some(line => line !== furthest && line.box.x1 >= nearly) ? bodyRight : Infinity
}

function markTextHyphenation(lines: readonly IrLine[]): IrLine[] {
  return lines.map((line, index) => {
    const next = lines[index + 1]
    return next && !line.endsWithHyphen && isTextHyphenation(line, next) ? { ...line, endsWithHyphen: true } : line
  })
}

function isTextHyphenation(line: IrLine, next: IrLine): boolean {
  if (!HYPHEN_END.test(line.spans.at(-1)!.text)) return false
  const text = lineText(line).trimEnd()
  return SOFT_HYPHEN_END.test(text) || (WORD_BREAK_END.test(text) && LOWER_CASE_START.test(lineText(next)))
}

/** Short flush lines that had room for more, as in an address, are paragraphs of their own. */
function splitRunOnItems(group: IrLine[], { bodyLeft, bodyRight }: BodyContext, edge: number): IrLine[][] {
  const first = group[0]!
  const em = medianFontSize(group)
  const isFlush = group.every(line => Math.abs(line.box.x0 - first.box.x0) <= LEFT_TOL_EMS * em)
  if (group.length === 1 || !isFlush || first.box.x0 >= bodyLeft + ITEM_MAX_INDENT_EMS * em) return [group]
  const right = Math.max(...group.map(line => line.box.x1))
  const hasItemEnd = group.slice(0, -1).some((line, index) => {
    const isNarrow = rectWidth(line.box) < ITEM_MAX_WIDTH_RATIO * (bodyRight - bodyLeft)
    return isNarrow && right - line.box.x1 >= roomForFirstWord(group[index + 1]!, em)
  })
  if (!hasItemEnd) return [group]
  const items: IrLine[][] = []
  for (const [index, line] of group.entries()) {
    const previous = group[index - 1]
    if (previous && isWrapped(previous, line, edge) && !areSentences(previous, line)) items.at(-1)!.push(line)
    else items.push([withoutBreak(line)])
  }
  return items
}

function blocksOf(group: IrLine[], body: BodyContext, wrap: BodyContext, pinOpenLeadedBreaks: boolean): IrTextBlock[] {
  const dir = firstStrongDir(group)
  const isHeading = !pinOpenLeadedBreaks && isInMiddle(group, body)
  const { align, firstLineIndentPt }: Format = isHeading ? { align: 'center', firstLineIndentPt: 0 } : inferFormat(group, body, dir)
  const lines = dir === 'ltr' ? markHardBreaks(group, align, body, wrap, pinOpenLeadedBreaks) : group
  // On a slide a text is a box. Elsewhere lines that were ended by hand are paragraphs, but for those of verse and large headings.
  const isParted = align === 'justify' || (align === 'left' && !pinOpenLeadedBreaks && !isHeadingOrVerse(group))
  const pieces = isParted ? splitAtBreaks(lines) : [lines]
  return pieces.map((piece, index) => ({
    kind: 'text',
    lines: piece,
    box: rectUnionAll(piece.map(line => line.box)),
    align,
    firstLineIndentPt: index === 0 ? firstLineIndentPt : 0,
    dir,
  }))
}

function isHeadingOrVerse(group: readonly IrLine[]): boolean {
  return group.some(line => line.hardBreakBefore) || group.every(line => lineFontSize(line) >= HEADING_BREAK_MIN_SIZE_PT)
}

function splitAtBreaks(lines: readonly IrLine[]): IrLine[][] {
  const pieces: IrLine[][] = []
  for (const line of lines) {
    const piece = pieces.at(-1)
    if (piece && !line.hardBreakBefore) piece.push(line)
    else pieces.push([pieces.length > 0 ? withoutBreak(line) : line])
  }
  return pieces
}

type Format = Pick<IrTextBlock, 'align' | 'firstLineIndentPt'>

/** Lines of a heading may be nearly as long as each other: only their common middle tells that they are centred. */
function isInMiddle(lines: readonly IrLine[], { bodyLeft, bodyRight }: BodyContext): boolean {
  const em = medianFontSize(lines)
  const centers = lines.map(line => rectCenterX(line.box))
  const lefts = lines.map(line => line.box.x0)
  const isApart = Math.min(...lefts) > bodyLeft + INDENT_MAX_EMS * em && spread(lefts) >= ALMOST_LEFT_EMS * em
  return isApart && spread(centers) <= EXACT_CENTER_EMS * em && Math.abs(centers[0]! - (bodyLeft + bodyRight) / 2) <= em
}

/** Text from the right is judged as its mirror image. */
function inferFormat(lines: readonly IrLine[], body: BodyContext, dir: IrTextBlock['dir']): Format {
  if (dir === 'ltr') return formatFromLeft(lines, body)
  const mirrored = lines.map(line => ({ ...line, box: { ...line.box, x0: -line.box.x1, x1: -line.box.x0 } }))
  const { align, firstLineIndentPt } = formatFromLeft(mirrored, { bodyLeft: -body.bodyRight, bodyRight: -body.bodyLeft })
  return { align: align === 'left' ? 'right' : align === 'right' ? 'left' : align, firstLineIndentPt }
}

function formatFromLeft(lines: readonly IrLine[], body: BodyContext): Format {
  const em = medianFontSize(lines)
  const tolerance = Math.max(em, 0.02 * (body.bodyRight - body.bodyLeft))
  return lines.length === 1 ? formatOfLine(lines[0]!, body, em, tolerance) : formatOfLines(lines, body, em, tolerance)
}

function formatOfLine({ box }: IrLine, { bodyLeft, bodyRight }: BodyContext, em: number, tolerance: number): Format {
  const left = box.x0 - bodyLeft
  const right = bodyRight - box.x1
  if (left > 2 * tolerance && right <= tolerance) return { align: 'right', firstLineIndentPt: 0 }
  if (left > 2 * tolerance && Math.abs(left - right) <= 2 * tolerance) return { align: 'center', firstLineIndentPt: 0 }
  return { align: 'left', firstLineIndentPt: left > tolerance && isIndent(left, em) ? left : 0 }
}

function formatOfLines(lines: readonly IrLine[], { bodyLeft, bodyRight }: BodyContext, em: number, tolerance: number): Format {
  const lefts = lines.map(line => line.box.x0)
  const rights = lines.map(line => line.box.x1)
  const isLeft = spread(lefts.slice(1)) <= tolerance
  const isRight = spread(rights) <= tolerance
  const isCentered = spread(lines.map(line => rectCenterX(line.box))) <= tolerance
  const floats = Math.min(...lefts) > bodyLeft + tolerance
  const isItem = beginsItem(lineText(lines[0]!))
  if (isCentered && spread(lefts) > tolerance && !isRight && floats && !isItem) return { align: 'center', firstLineIndentPt: 0 }
  if (!isLeft) return { align: isRight ? 'right' : isCentered ? 'center' : 'left', firstLineIndentPt: 0 }
  const fullRights = rights.slice(0, -1)
  const blanks = lines.flatMap(line => line.blankEms ?? [])
  const isStretched = spread(blanks) >= STRETCHED_BLANK_EMS && bodyRight - Math.max(...fullRights) <= JUSTIFY_RIGHT_TOL_EMS * em
  const isJustified =
    !isRight &&
    (lines.length >= JUSTIFY_MIN_LINES || isStretched) &&
    spread(fullRights) <= JUSTIFY_RIGHT_TOL_EMS * em &&
    rights.at(-1)! <= Math.max(...fullRights) + tolerance
  const indent = lefts[0]! - Math.min(...lefts.slice(1))
  return { align: isJustified ? 'justify' : 'left', firstLineIndentPt: isIndent(indent, em) ? indent : 0 }
}

function isIndent(indent: number, em: number): boolean {
  return indent > INFERRED_INDENT_MIN_EMS * em && indent < INDENT_MAX_EMS * em
}

function spread(values: readonly number[]): number {
  return Math.max(...values) - Math.min(...values)
}

/** Marks the lines that begin anew though the one before them had room. */
function markHardBreaks(
  group: IrLine[],
  align: IrTextBlock['align'],
  body: BodyContext,
  wrapped: BodyContext,
  pinOpenLeaded: boolean,
): IrLine[] {
  const wrap = align === 'center' ? body : wrapped
  const zone = bodyContextOf(group)
  const leftover = align === 'center' ? CENTERED_BREAK_MIN_LEFTOVER_RATIO : HARD_BREAK_MIN_LEFTOVER_RATIO
  const isHeading = group.length <= HEADING_BREAK_MAX_LINES && group.every(line => lineFontSize(line) >= HEADING_BREAK_MIN_SIZE_PT)
  return group.map((line, index) => {
    const previous = group[index - 1]
    if (!previous || previous.endsWithHyphen) return line
    const em = lineFontSize(previous)
    const needed = roomForFirstWord(line, em)
    const endsBefore = (edges: BodyContext, leftover: number): boolean => {
      const room = roomOn(previous, align, edges)
      return hasRoom(room, em, needed) && room >= leftover * (edges.bodyRight - edges.bodyLeft)
    }
    // Whole pages may hold short lines only. Those that begin in the middle of a sentence are a narrow text nevertheless.
    const mayBeShort = align !== 'center' && SENTENCE_START.test(lineText(line))
    const isOpenLeaded = previous.baseline - line.baseline >= HARD_BREAK_ZONE_PITCH_RATIO * em
    const isBreak =
      (isHeading && roomOn(previous, align, body) >= needed) ||
      endsBefore(wrap, leftover) ||
      (mayBeShort && endsBefore(body, UNUSED_MIN_LEFTOVER_RATIO)) ||
      (isOpenLeaded && pinOpenLeaded && group.length <= PIN_STACK_MAX_LINES) ||
      (isOpenLeaded && hasRoom(roomOn(previous, align, zone), em, needed))
    return isBreak ? { ...line, hardBreakBefore: true } : line
  })
}

function hasRoom(room: number, em: number, needed: number): boolean {
  return room > HARD_BREAK_MIN_LEFTOVER_EMS * em && room >= needed
}

function roomOn(line: IrLine, align: IrTextBlock['align'], body: BodyContext): number {
  const { box } = line
  const { bodyLeft, bodyRight } = body
  if (align === 'right') return box.x0 - bodyLeft
  return align === 'center' ? bodyRight - bodyLeft - rectWidth(box) : bodyRightAt(line, body) - box.x1
}
