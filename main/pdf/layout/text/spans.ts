// Characters become lines of spans: runs of one style and one script.

import { isNoSpaceScript, isRtlScript, median, growRect, rectWidth, type Rect, type Script } from '../measures'
import type { Direction, ExtractedChar, IrLine, IrSpan, RawLine } from '../records'
import { clusterCombiningMarks, groupIntoLines } from './lines'
import { lineHasRtl, normalizeArabicForms, reorderVisualToLogical } from './right-to-left'
import { partTurnedText, readTurned } from './turned-text'
import { charGap, groupIntoWords, type Word } from './words'

const FONT_SIZE_TOL = 0.1
const CHAR_SCALE_TOL = 0.015
const CHAR_SPACING_MIN_PT = 0.05
const TIGHTEST_EMS = 0.05
const CHAR_SPACING_MAX_EMS = 2
/** Words that stand this far apart show that tight letters are the fault of the font's widths. */
const SPACE_INK_HEALTHY_EMS = 0.18
const ARTIFACT_TRACKING_MIN_EMS = 0.15

/** A gap that no blank makes: in ems, and in times of the line's other gaps, which are wide where its text is stretched. */
const APART_MIN_EMS = 1.6
const APART_MIN_RATIO = 2.5

const LABEL_MAX_LENGTH = 8
const LABEL_GAP_EMS = 0.45

const BOLD_WEIGHT = 600
const BOLD_NAME = /bold|black|heavy|\bdemi\b/i

/** In the order of the stream, turned text after the rest. */
export function analyzeChars(chars: readonly ExtractedChar[]): IrLine[] {
  const { upright, turned } = partTurnedText(chars)
  return [...analyzeUpright(upright), ...turned.flatMap(run => readTurned(run, analyzeUpright))]
}

function analyzeUpright(chars: readonly ExtractedChar[]): IrLine[] {
  return analyzeLines(groupIntoLines(clusterCombiningMarks(normalizeArabicForms(chars))))
}

export function analyzeLines(lines: readonly RawLine[]): IrLine[] {
  return lines.flatMap(({ chars: line, box, baseline, endsWithHyphen }) => {
    const isRtl = lineHasRtl(line)
    const words = isRtl ? groupIntoWords(reorderVisualToLogical(line), { inferSpaces: false }) : groupIntoWords(line)
    const spans = buildSpans(words, isRtl ? undefined : wordsApart(words))
    if (spans.length === 0) return []
    const read: IrLine = { spans, box, baseline, endsWithHyphen, firstWordPt: firstWordWidth(words) }
    const blankEms = isRtl ? undefined : usualBlank(words)
    if (blankEms !== undefined) read.blankEms = blankEms
    const tag = words.find(({ chars }) => chars[0]?.tag)?.chars[0]?.tag
    if (tag) read.tag = tag
    return read
  })
}

/** A line in letters of one width, from the left edge of its text, with all of its blanks. */
export function analyzeTypedLine({ chars, box, baseline }: RawLine, left: number, letterPt: number): IrLine {
  const words = groupIntoWords(chars)
  const blanksAfter = (end: number, { chars: [first] }: Word) => Math.max(0, Math.round((first!.originX - end) / letterPt))
  const spaced = words.map((word, index) => {
    const last = words[index - 1]?.chars.at(-1)
    return last && word.spaceBefore ? { ...word, blanks: blanksAfter(last.originX + letterPt, word) } : word
  })
  // Any font of one width keeps the columns, as long as its letters stand as it has them.
  const spans = buildSpans(spaced)
  for (const span of spans) delete span.charSpacingPt
  const [first, ...others] = spans
  const indent = ' '.repeat(blanksAfter(left, words[0]!))
  return {
    spans: [{ ...first!, text: indent + first!.text }, ...others],
    box: { ...box, x0: left },
    baseline,
    endsWithHyphen: false,
    firstWordPt: firstWordWidth(words),
  }
}

function usualBlank(words: readonly Word[]): number | undefined {
  const blanks = words.slice(1).flatMap((word, index) => {
    const [before, after] = [words[index]!.chars.at(-1)!, word.chars[0]!]
    return word.spaceBefore ? charGap(before, after) / Math.max(1, after.fontSize) : []
  })
  return blanks.length > 0 ? median(blanks) : undefined
}

/** As far as a line has to hold together. An ideograph is a word. Some programs write all spaces as binding ones. */
function firstWordWidth(words: readonly Word[]): number {
  const isNext = ({ chars: [first], spaceBefore }: Word, at: number): boolean => at > 0 && (spaceBefore || isNoSpaceScript(first!.script))
  let next = words.findIndex(isNext)
  if (words[next]?.isBound && words.some(({ spaceBefore, isBound }) => spaceBefore && !isBound))
    next = words.findIndex((word, at) => isNext(word, at) && !word.isBound)
  const boxes = words.slice(0, next < 0 ? undefined : next).flatMap(({ chars }) => chars.map(char => char.box))
  return Math.max(...boxes.map(box => box.x1)) - Math.min(...boxes.map(box => box.x0))
}

function isBoldChar({ fontWeight, fontFamily }: ExtractedChar): boolean {
  return fontWeight >= BOLD_WEIGHT || BOLD_NAME.test(fontFamily)
}

function sameStyle(a: ExtractedChar, b: ExtractedChar): boolean {
  return (
    a.fontFamily === b.fontFamily &&
    Math.abs(a.fontSize - b.fontSize) <= FONT_SIZE_TOL &&
    a.italic === b.italic &&
    a.color === b.color &&
    a.highlight === b.highlight &&
    a.underline === b.underline &&
    a.strike === b.strike &&
    a.invisible === b.invisible &&
    // Both are of one family, so a bold name makes both bold.
    (a.fontWeight >= BOLD_WEIGHT === b.fontWeight >= BOLD_WEIGHT || BOLD_NAME.test(a.fontFamily))
  )
}

/** A span while it grows, with what was measured between its characters. */
interface OpenSpan {
  anchor: ExtractedChar
  last: ExtractedChar
  text: string
  box: Rect
  script: Script
  isApart?: boolean
  scales: number[]
  /** How much further than its own width the pen went for each character. */
  trackings: number[]
  inkGaps: number[]
  wordInkGaps: number[]
  spaceAdvances: number[]
}

/** Those that stand far from the one before. */
function wordsApart(words: readonly Word[]): ReadonlySet<Word> {
  const gaps = words.map((word, index) => {
    const [last, first] = [words[index - 1]?.chars.at(-1), word.chars[0]!]
    return last && word.spaceBefore ? (first.box.x0 - last.box.x1) / Math.max(1, first.fontSize) : 0
  })
  const usual = median(gaps.filter(gap => gap > 0 && gap < APART_MIN_EMS))
  return new Set(words.filter((_, index) => gaps[index]! >= Math.max(APART_MIN_EMS, APART_MIN_RATIO * usual)))
}

/** The spans of one line. */
function buildSpans(words: readonly Word[], apart?: ReadonlySet<Word>): IrSpan[] {
  const spans: IrSpan[] = []
  let open: OpenSpan | undefined
  /** A space that no span has taken, because a reference to a note came before it. */
  let hasSpace = false
  /** The character before, when nothing came between. */
  let tracked: ExtractedChar | undefined
  let isApart = false
  const close = () => {
    if (open) spans.push(finishSpan(open))
    open = tracked = undefined
  }
  for (const word of words) {
    if (word.spaceBefore) {
      const isAfterLabel = open !== undefined && spans.length === 0 && open.text.length <= LABEL_MAX_LENGTH && isFarFrom(open.last, word)
      if (open) addSpace(open, word)
      else hasSpace = spans.length > 0
      isApart = !isAfterLabel && apart?.has(word) === true
      if (isAfterLabel || isApart) close()
      tracked = undefined
    }
    for (const char of word.chars) {
      if (char.noteRef !== undefined) {
        close()
        spans.push({ ...finishSpan(openSpan(char)), noteRef: char.noteRef })
        continue
      }
      if (open && (!sameStyle(open.last, char) || isOtherScript(open.script, char.script))) close()
      if (open) extendSpan(open, char)
      else {
        open = { ...openSpan(char), isApart }
        isApart = false
        if (hasSpace) open.text = ` ${open.text}`
        hasSpace = false
      }
      if (tracked) measureTracking(open, tracked, char)
      tracked = char
    }
  }
  close()
  return spans
}

/** The tab after a label: where the text behind it begins is worth knowing. */
function isFarFrom({ box, fontSize }: ExtractedChar, { chars: [first] }: Word): boolean {
  return first !== undefined && first.box.x0 - box.x1 >= LABEL_GAP_EMS * fontSize
}

function isOtherScript(script: Script, other: Script): boolean {
  return script !== 'common' && other !== 'common' && script !== other
}

function openSpan(char: ExtractedChar): OpenSpan {
  return {
    anchor: char,
    last: char,
    text: char.text,
    box: { ...char.box },
    script: char.script,
    scales: [char.hscale],
    trackings: [],
    inkGaps: [],
    wordInkGaps: [],
    spaceAdvances: [],
  }
}

function extendSpan(span: OpenSpan, char: ExtractedChar): void {
  if (span.script === 'common') span.script = char.script
  span.text += char.text
  growRect(span.box, char.box)
  span.scales.push(char.hscale)
  span.last = char
}

function addSpace(span: OpenSpan, { chars, spaceAdvancePt = 0, blanks = 1 }: Word): void {
  span.text += ' '.repeat(blanks)
  const first = chars.find(char => char.text !== '')
  if (first) span.wordInkGaps.push(first.box.x0 - span.last.box.x1)
  if (spaceAdvancePt > 0) span.spaceAdvances.push(spaceAdvancePt)
}

function measureTracking({ trackings, inkGaps }: OpenSpan, previous: ExtractedChar, char: ExtractedChar): void {
  const advance = char.originX - previous.originX
  const width = rectWidth(previous.looseBox)
  if (advance <= 0 || advance > CHAR_SPACING_MAX_EMS * previous.fontSize || width <= 0) return
  trackings.push(advance - width)
  if (rectWidth(previous.box) > 0 && rectWidth(char.box) > 0) inkGaps.push(char.box.x0 - previous.box.x1)
}

function finishSpan(open: OpenSpan): IrSpan {
  const { text, box, anchor, script, scales } = open
  const { fontSize, fontFamily, italic, color, highlight, underline, strike, invisible } = anchor
  const charScale = median(scales)
  const charSpacingPt = spacingOf(open)
  return {
    text,
    box,
    fontSize,
    fontFamily,
    bold: isBoldChar(anchor),
    italic,
    color,
    dir: dirOf(script),
    script,
    ...(highlight && { highlight }),
    ...(underline && { underline }),
    ...(strike && { strike }),
    ...(invisible && { invisible }),
    ...(charScale > 0 && Math.abs(charScale - 1) >= CHAR_SCALE_TOL && { charScale }),
    ...(charSpacingPt !== undefined && { charSpacingPt }),
    ...(open.isApart && { isApart: true }),
  }
}

function dirOf(script: Script): Direction {
  return isRtlScript(script) ? 'rtl' : 'ltr'
}

function spacingOf(span: OpenSpan): number | undefined {
  if (!span.trackings.some(tracking => Math.abs(tracking) >= CHAR_SPACING_MIN_PT)) return undefined
  const tracking = median(span.trackings)
  const isKept = span.trackings.length >= 2 && Math.abs(tracking) >= CHAR_SPACING_MIN_PT
  if (!isKept || (tracking < 0 && isFaultOfFont(span, tracking))) return undefined
  // What is measured may be the difference to a font that stands in for one that the file does not bring.
  return Math.max(tracking, -TIGHTEST_EMS * span.anchor.fontSize)
}

/** Where letters overlap by their font's widths but words stand apart as usual, the widths are wrong and not the spacing. */
function isFaultOfFont({ anchor, inkGaps, wordInkGaps, spaceAdvances }: OpenSpan, tracking: number): boolean {
  const em = Math.max(1, anchor.fontSize)
  const healthy = SPACE_INK_HEALTHY_EMS * em
  const wordGap = wordInkGaps.length > 0 ? median(wordInkGaps) : -Infinity
  if (wordGap >= healthy) return true
  const overhang = Math.min(0, median(inkGaps))
  return tracking <= -ARTIFACT_TRACKING_MIN_EMS * em && (median(spaceAdvances) >= healthy || wordGap - overhang >= healthy)
}
