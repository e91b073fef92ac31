// Where one paragraph ends and the next begins.

import { approxEq, median, rectCenterX, type Rect } from '../measures'
import type { IrLine } from '../records'
import { areLinesOfAddress, isAddressLine } from './address-lines'
import { beginsItem, beginsItemBelow, countsOn, endsWithAbbreviation, readLabels } from '../../labels'
import { lineFontSize, lineText, roomForFirstWord } from './line-measures'

// An em is the font size of the lines at hand.
const SIZE_BREAK_RATIO = 1.25
/** A multiple of the usual gap, and in ems. */
const GAP_USUAL_RATIO = 1.5
const GAP_SPARE_EMS = 0.25
const GAP_MIN_EMS = 0.4
const GAP_MAX_EMS = 1.8
/** Between lines that are half as far again from each other as usual. Where none is full, wider gaps are those between paragraphs. */
const WIDE_GAP_EMS = 0.8
const SAME_GAP_EMS = 0.1
const LOOSE_GAP_MAX_EMS = 1.2
/** What letters take up above and below the baseline, whichever letters a line has. */
const ASCENT_EMS = 0.7
const DESCENT_EMS = 0.2
const SAME_EDGE_EMS = 0.4
/** Text of an item may end some way before the edge of the body. */
const SPARE_ROOM_EMS = 3
const INDENT_MIN_EMS = 0.8
const INDENT_MAX_EMS = 4
/** No sum or date is as long. */
const LONG_EMS = 15
/** Where neither an indent nor a hanging text begins. */
const FURTHER_IN_EMS = 10
/** Justified words stand nearer to each other. */
const LABEL_GAP_EMS = 0.9
const MOST_ADDRESS_LINES = 4
/** Lines on either side that tell how far text may reach. */
const NEIGHBOURS = 2

/** Arabic, Hebrew and the like have no capitals. */
export const SENTENCE_START = /^\s*[\p{Lu}\p{Lt}\p{Lo}\p{N}"'“„«(]/u
const RUNS_ON = /^\s*\p{Ll}/u
const SENTENCE_END = /[.:;!?؛؟]['"”»)]?\s*$/

/** Dots or a line to fill in lead to the end of a row. */
const LEADER_END = /(?:\s*[.…_·]){5,}\s*▶?\s*$/u

const BULLET = /^[^\p{L}\p{N}\s"'“„«([]\s/u

/** A share of the ends that the tags of a document tell. */
const MOST_WRONG = 0.1

/** How far the text around the lines reaches. */
export interface BodyContext {
  bodyLeft: number
  bodyRight: number
  /** Pictures that lines end at. */
  beside?: readonly Rect[]
}

/** Whether one ends a sentence and the other may begin one. */
export function areSentences(line: IrLine, next: IrLine): boolean {
  return SENTENCE_START.test(lineText(next)) && endsSentence(line)
}

function endsSentence(line: IrLine): boolean {
  const text = lineText(line)
  return SENTENCE_END.test(text) && !endsWithAbbreviation(text)
}

/** Lines in reading order. Where text runs from the right, the right edge is where lines start. */
export function splitIntoParagraphs(lines: readonly IrLine[], body: BodyContext, isRtl: boolean): IrLine[][] {
  const { bodyLeft, bodyRight } = body
  const text = lines.map((line): Line => {
    const { x0, x1 } = line.box
    const room = isRtl ? x0 - bodyLeft : bodyRightAt(line, body) - x1
    return { line, em: lineFontSize(line), start: isRtl ? -x1 : x0, end: isRtl ? -x0 : x1, room }
  })
  const usual = usualGapEms(text)
  const page: Page = {
    text,
    bodyStart: isRtl ? -bodyRight : bodyLeft,
    maxGapEms: Math.min(Math.max(GAP_USUAL_RATIO * usual, usual + GAP_SPARE_EMS, GAP_MIN_EMS), GAP_MAX_EMS),
  }
  const indent = commonIndent(page)
  const areTagged = haveSoundTags(page)
  const isNext = (index: number, group: readonly Line[]): boolean => {
    const isSame = areTagged ? isOfSameText(text[index]!, text[index - 1]!) : undefined
    if (isSame === undefined || (!isSame && runsOn(page, index))) return beginsParagraph(page, index, group, indent)
    return !isSame || isEndedByHand(page, index)
  }
  const groups: Line[][] = []
  for (const index of text.keys()) {
    const group = groups.at(-1)
    if (group && !isNext(index, group)) group.push(text[index]!)
    else groups.push([text[index]!])
  }
  return groups.map(group => group.map(({ line }) => (areTagged ? line : withoutTag(line))))
}

export function bodyRightAt({ box }: IrLine, { bodyRight, beside = [] }: BodyContext): number {
  const next = beside.filter(other => other.x0 >= box.x1 && other.y0 < box.y1 && other.y1 > box.y0)
  return Math.min(bodyRight, ...next.map(other => other.x0))
}

interface Line {
  line: IrLine
  em: number
  start: number
  end: number
  /** To the edge of the body, or to what stands before it. */
  room: number
}

interface Page {
  text: readonly Line[]
  bodyStart: number
  maxGapEms: number
}

function withoutTag(line: IrLine): IrLine {
  if (!line.tag) return line
  const { tag: _, ...rest } = line
  return rest
}

/** As far as the document tells. */
function isOfSameText({ line }: Line, previous: Line): boolean | undefined {
  return line.tag && previous.line.tag ? line.tag === previous.line.tag : undefined
}

/** Some programs make a paragraph of each line. */
function haveSoundTags(page: Page): boolean {
  const ends = [...page.text.keys()].slice(1).filter(index => isOfSameText(page.text[index]!, page.text[index - 1]!) === false)
  return ends.filter(index => runsOn(page, index)).length <= MOST_WRONG * ends.length
}

/** A full line whose sentence goes on in the next one, which no tag can part. */
function runsOn(page: Page, index: number): boolean {
  const [previous, line] = [page.text[index - 1]!, page.text[index]!]
  const isFlush = isFull(previous, line) && isSameEdge(line.start, previous.start, line.em) && !isFarther(page, index)
  return isFlush && RUNS_ON.test(lineText(line.line)) && !endsSentence(previous.line)
}

function gapAbove(line: Line, above: Line): number {
  return above.line.baseline - DESCENT_EMS * above.em - line.line.baseline - ASCENT_EMS * line.em
}

function isFarther({ text, maxGapEms }: Page, index: number): boolean {
  const [previous, line] = [text[index - 1]!, text[index]!]
  return gapAbove(line, previous) > maxGapEms * Math.max(line.em, previous.em)
}

/** Between lines of one paragraph, as far as full lines tell: on a page of short paragraphs most gaps are those between them. */
function usualGapEms(text: readonly Line[]): number {
  const gaps = text
    .slice(1)
    .map((line, index) => ({
      ems: gapAbove(line, text[index]!) / Math.max(line.em, text[index]!.em),
      isBelowFull: isFull(text[index]!, line),
    }))
    .filter(({ ems }) => ems > 0)
  const belowFull = gaps.flatMap(({ ems, isBelowFull }) => (isBelowFull ? ems : [])).toSorted((a, b) => a - b)
  const usual = median(gaps.map(({ ems }) => ems))
  return Math.min(usual, belowFull[Math.floor(belowFull.length / 4)] ?? WIDE_GAP_EMS)
}

function isFull(line: Line, next: Line): boolean {
  return line.em === next.em && line.room < roomForFirstWord(next.line, line.em)
}

function beginsParagraph(page: Page, index: number, group: readonly Line[], indent: number | undefined): boolean {
  const line = page.text[index]!
  const previous = page.text[index - 1]!
  const em = Math.max(line.em, previous.em)
  if (isOfOtherSize(line, previous) || isOfAddress(page, index)) return true
  if (isFarther(page, index) && !isLoose(page, index, em)) return true
  if (isApart(line, previous, em)) return true
  if (isFlushWithEnd(page, index, em) || LEADER_END.test(lineText(previous.line))) return true
  if (isOutsideItem(page, index, group[0]!, em) || hasNextLabel(line, previous, group[0]!)) return true
  // Of verse.
  if (line.line.hardBreakBefore) return false
  const isIndented = indent !== undefined && isSameEdge(line.start, page.bodyStart + indent, em) && !isHanging(page, index)
  return isIndented || isAfterFirstIndent(page, index, em) || isNextItem(line, group, em) || endedEarly(page, index, group[0]!, em)
}

/** What stands further out than its bullet is no part of an item, unless that is full and none hangs: then the bullets are indented. */
function isOutsideItem(page: Page, index: number, first: Line, em: number): boolean {
  const line = page.text[index]!
  if (line.start >= first.start - SAME_EDGE_EMS * em || !BULLET.test(lineText(first.line))) return false
  return page.text[index - 1]!.room >= roomForFirstWord(line.line, em) || hasHangingItem(page)
}

/** "2." comes after a sentence of "1.", also where that ends in a full line. */
function hasNextLabel({ line }: Line, previous: Line, first: Line): boolean {
  return endsSentence(previous.line) && countsOn(readLabels(lineText(first.line)), readLabels(lineText(line)))
}

/** Within a paragraph: lines around it reach further, or one was left empty. */
function isEndedByHand(page: Page, index: number): boolean {
  const [previous, line] = [page.text[index - 1]!, page.text[index]!]
  const needed = roomForFirstWord(line.line, line.em)
  if (isOfOtherSize(line, previous) || isOfAddress(page, index)) return true
  return isFarther(page, index) || (previous.room >= needed && farthestEnd(page, index) - previous.end >= needed)
}

function isOfOtherSize({ em }: Line, previous: Line): boolean {
  return Math.max(em, previous.em) / Math.min(em, previous.em) >= SIZE_BREAK_RATIO
}

/** Addresses in sentences have a comma before the town, or go on in small letters. */
function isOfAddress(page: Page, index: number): boolean {
  const around = page.text.slice(index - 1, index + MOST_ADDRESS_LINES).map(({ line }) => lineText(line))
  const [before, text] = around as [string, string]
  if (areLinesOfAddress(around)) return true
  if (/[,;]\s*$/.test(before)) return false
  const [isOne, isBelowOne] = [isAddressLine(text), isAddressLine(before)]
  return SENTENCE_START.test(text) ? isOne || isBelowOne : isOne && isBelowOne
}

/** Lines of a text that is set wider than others: a full one goes on in the next, and what stands around them is no nearer. */
function isLoose(page: Page, index: number, em: number): boolean {
  const { text } = page
  const [previous, line, next] = [text[index - 1]!, text[index]!, text[index + 1]]
  const gap = gapAbove(line, previous)
  const above = text[index - 2]
  const around = [...(above ? [gapAbove(previous, above)] : []), ...(next ? [gapAbove(next, line)] : [])]
  const isNearest = around.every(other => other >= gap - SAME_GAP_EMS * em)
  // Headings below each other begin like sentences, and stand nearer to each other by chance.
  const isEven = around.length === 0 || around.some(other => other <= gap + SAME_GAP_EMS * em)
  return (
    isNearest &&
    (isEven || !SENTENCE_START.test(lineText(line.line))) &&
    gap <= LOOSE_GAP_MAX_EMS * em &&
    isSameEdge(line.start, previous.start, em) &&
    !areSentences(previous.line, line.line) &&
    !beginsItem(lineText(line.line)) &&
    !endedEarly(page, index, previous, em)
  )
}

function hasHangingItem({ text }: Page): boolean {
  return text.slice(1).some((line, index) => BULLET.test(lineText(text[index]!.line)) && isIndent(line.start - text[index]!.start, line.em))
}

/** No line wraps to where the one before has not been, nor from the middle of the page to its edge. */
function isApart(line: Line, previous: Line, em: number): boolean {
  if (line.start - previous.end >= INDENT_MAX_EMS * em) return true
  const isCentered = approxEq(rectCenterX(line.line.box), rectCenterX(previous.line.box), SAME_EDGE_EMS * em)
  // Nor from a heading that ended early to the text that stands further in below it.
  const leastEms = previous.room >= roomForFirstWord(line.line, em) ? INDENT_MAX_EMS : FURTHER_IN_EMS
  return line.start - previous.start >= leastEms * em && !isCentered && !isSameEdge(line.end, previous.end, em)
}

/** Lines that only end alike, such as sums below a bill, and what begins at the edge after them. */
function isFlushWithEnd({ text, bodyStart }: Page, index: number, em: number): boolean {
  const line = text[index]!
  const previous = text[index - 1]!
  const hadRoom = previous.start - bodyStart >= roomForFirstWord(line.line, em) + INDENT_MAX_EMS * em
  const isCentered = approxEq(rectCenterX(line.line.box), rectCenterX(previous.line.box), SAME_EDGE_EMS * em)
  // A quotation begins further in, too, and may have an indent of its own. Where only the second line has one, both end there by themselves.
  const isRagged = line.start > previous.start && isSameEdge(line.end, previous.end, em) && !beginsItem(lineText(previous.line))
  const isLong = !isRagged && previous.end - previous.start >= LONG_EMS * em && Math.abs(line.start - previous.start) < INDENT_MAX_EMS * em
  return hadRoom && !isCentered && !isLong && Math.abs(line.start - previous.start) > SAME_EDGE_EMS * em
}

function isSameEdge(a: number, b: number, em: number): boolean {
  return approxEq(a, b, SAME_EDGE_EMS * em)
}

/** How far first lines are indented, if lines between text at the edge show that they are. */
function commonIndent(page: Page): number | undefined {
  const { text, bodyStart } = page
  const indents = text.flatMap((line, index) => {
    const [previous, next] = [text[index - 1], text[index + 1]]
    // A text that stands further in than its headings ends above the next one.
    if (previous && isSameEdge(previous.start, line.start, line.em)) return []
    const indent = line.start - bodyStart
    const isFirst = isIndent(indent, line.em) && next && isSameEdge(next.start, bodyStart, line.em) && !isHanging(page, index)
    return isFirst ? indent : []
  })
  return indents.length > 1 ? median(indents) : undefined
}

function isIndent(indent: number, em: number): boolean {
  return indent > INDENT_MIN_EMS * em && indent < INDENT_MAX_EMS * em
}

/** Whether the line belongs to an item whose first line begins further out: then the line before it is full. */
function isHanging(page: Page, index: number): boolean {
  const { text } = page
  const { start, em, line: own } = text[index]!
  const previous = text[index - 1]
  if (previous && previous.room >= roomForFirstWord(own, em) + SPARE_ROOM_EMS * em) return false
  const outer = text.findLast((line, place) => place < index && !isSameEdge(line.start, start, em))
  return outer !== undefined && outer.start < start && beginsItem(lineText(outer.line))
}

/** A full line further in than the one before it. */
function isAfterFirstIndent(page: Page, index: number, em: number): boolean {
  const line = page.text[index]!
  const previous = page.text[index - 1]!
  const isFull = line.end >= farthestEnd(page, index) - 2 * em
  return isSameEdge(previous.start, page.bodyStart, em) && isIndent(line.start - previous.start, em) && isFull && !isHanging(page, index)
}

/** Back to where the paragraph began or further out, after lines that stand further in. */
function isNextItem(line: Line, group: readonly Line[], em: number): boolean {
  const previous = group.at(-1)!
  if (group.length < 2 || previous.start <= line.start + INDENT_MIN_EMS * em) return false
  const areFlush = group.every(other => isSameEdge(other.start, previous.start, em))
  const isCentered = !areFlush && approxEq(rectCenterX(line.line.box), rectCenterX(previous.line.box), SAME_EDGE_EMS * em)
  return !isCentered && line.start <= group[0]!.start + SAME_EDGE_EMS * em
}

/**
 * The line before had room for this line's first word. How far it might have reached is told by the lines around, since text may run
 * beside a picture; where a sentence or an item begins, by the edge of the body.
 */
function endedEarly(page: Page, index: number, first: Line, em: number): boolean {
  const line = page.text[index]!
  const previous = page.text[index - 1]!
  const needed = roomForFirstWord(line.line, em)
  const isItem = beginsItemBelow(lineText(line.line), { first: lineText(first.line), before: lineText(previous.line) })
  const isIndented = isSameEdge(previous.start, page.bodyStart, em) && isIndent(line.start - previous.start, em)
  if (isLabelApart(line)) return true
  const isFlush = isSameEdge(line.start, previous.start, em) || isSameEdge(line.start, page.bodyStart, em) || isIndented
  if (previous.line.endsWithHyphen || !(isFlush || isItem)) return false
  return previous.room >= needed && (isItem || areSentences(previous.line, line.line) || farthestEnd(page, index) - previous.end >= needed)
}

/** A tab parts it from its text, wherever the line before ends. */
function isLabelApart({ line: { spans }, em }: Line): boolean {
  const [label, text] = spans
  return text !== undefined && beginsItem(label!.text) && !/\S\s+\S/.test(label!.text) && text.box.x0 - label!.box.x1 >= LABEL_GAP_EMS * em
}

/**
 * The farthest end of the lines around: text may run beside a picture. What starts elsewhere, such as a header, tells nothing, and beside
 * two lines that start together, such as those of a quotation, what is indented in another way neither.
 */
function farthestEnd({ text }: Page, index: number): number {
  const [previous, line] = [text[index - 1]!, text[index]!]
  const around = text.slice(Math.max(0, index - 1 - NEIGHBOURS), index + 1 + NEIGHBOURS)
  const toleranceEms = isSameEdge(previous.start, line.start, line.em) ? SAME_EDGE_EMS : INDENT_MAX_EMS
  const alike = around.filter(({ start }) => approxEq(start, line.start, toleranceEms * line.em))
  return Math.max(previous.end, ...alike.map(({ end }) => end))
}
