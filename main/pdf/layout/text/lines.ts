// A stream of characters becomes lines: by its order, the baselines, and the steps back of the pen.

import {
  growRect,
  isCombiningMark,
  isRtlScript,
  median,
  rectArea,
  rectCenterX,
  rectUnion,
  verticalOverlapRatio,
  type Rect,
} from '../measures'
import type { ExtractedChar, RawLine } from '../records'
import { HYPHEN_MARKER, isNewlineCode, isSpaceCode, isVisibleCode } from './char-classes'

/** In ems of the larger of two characters. */
const BASELINE_TOL_RATIO = 0.45
const X_REGRESSION_EMS = 1.5
/** Marks above and below the line still belong to it. */
const SAME_LINE_MIN_OVERLAP = 0.5
const SAME_PLACE_PT = 0.1
const NUMBER_GAP_EMS = 1
const GUESSED_MAX_PT = 3
/** Against the letters of the line. */
const RAISED_MAX_SIZE = 0.8
const RAISED_MIN_EMS = 0.2
const RAISED_MAX_EMS = 0.6
const LETTER = /\p{L}/u

/** Folds each combining mark into the character that it is drawn onto. Arabic and Hebrew letters get theirs later, by their places. */
export function clusterCombiningMarks(chars: readonly ExtractedChar[]): readonly ExtractedChar[] {
  if (!chars.some(char => isCombiningMark(char.code))) return chars
  const clustered: ExtractedChar[] = []
  for (const char of chars) {
    const last = clustered.at(-1)
    if (last && isCombiningMark(char.code) && isVisibleCode(last.code) && !isRtlScript(last.script) && !isRtlScript(char.script)) {
      const box = rectArea(char.box) > 0 ? rectUnion(last.box, char.box) : last.box
      clustered[clustered.length - 1] = { ...last, text: last.text + char.text, box }
    } else clustered.push(char)
  }
  return clustered
}

interface OpenLine {
  chars: ExtractedChar[]
  /** Follows the characters, so that a slanted line stays one. */
  baseline: number
  /** The box of the visible characters. */
  box?: Rect
  lastVisible?: ExtractedChar
  /** The line's characters come from the right, and a number or a foreign word among them turns the pen around. */
  isRtl: boolean
}

/** Lines come in the order of the stream. */
export function groupIntoLines(chars: readonly ExtractedChar[]): RawLine[] {
  const lines: RawLine[] = []
  let open: OpenLine | undefined
  let isBroken = false
  // PDFium inserts line breaks where it sees them, which also happens within a line.
  let isMaybeBroken = false
  const close = () => {
    let line = open?.box && finalizeLine(open.chars, open.box)
    open = undefined
    if (!line) return
    while (lines.length > 0 && isNumberBefore(lines.at(-1)!, line)) {
      const before = lines.pop()!
      line = finalizeLine([...before.chars, ...line.chars], rectUnion(before.box, line.box))
    }
    const last = lines.at(-1)
    if (last && (areInterleaved(last, line) || isRaisedWithin(last, line) || isRaisedWithin(line, last)))
      lines[lines.length - 1] = interleaved(last, line)
    else lines.push(line)
  }
  for (const char of chars) {
    if (char.code <= 0) continue
    if (isNewlineCode(char.code)) {
      if (char.isGenerated) isMaybeBroken = true
      else isBroken = true
      continue
    }
    if (!open && isSpaceCode(char.code)) continue
    const isVisible = isVisibleCode(char.code)
    // Blanks that begin the next line are none of this one, over whose letters they may stand.
    if (open && !isVisible && isMaybeBroken && !onBaseline(open, char)) continue
    if (open && (isBroken || (isVisible && ((isMaybeBroken && !onBaseline(open, char)) || !sameLine(open, char))))) close()
    if (isVisible || !open) isBroken = isMaybeBroken = false
    open ??= { chars: [], baseline: char.originY, isRtl: false }
    open.chars.push(char)
    // Where words are divided, the hyphen reaches the edge of the text.
    if (char.code === HYPHEN_MARKER && open.box && rectArea(char.box) > 0) growRect(open.box, { ...open.box, x1: char.box.x1 })
    if (isVisible) {
      if (open.box) growRect(open.box, char.box)
      else open.box = { ...char.box }
      open.baseline = (open.baseline + char.originY) / 2
      open.lastVisible = char
      open.isRtl ||= isRtlScript(char.script)
    }
  }
  close()
  return lines
}

/** Letters that a font lacks are drawn after all others of their line, into the gaps that these have left. */
function areInterleaved(line: RawLine, next: RawLine): boolean {
  if (Math.abs(line.baseline - next.baseline) > SAME_PLACE_PT || line.box.x0 >= next.box.x1 || next.box.x0 >= line.box.x1) return false
  const [drawn, others] = [line, next].map(({ chars }) => chars.filter(char => isVisibleCode(char.code)))
  return !others!.some(({ box }) => drawn!.some(char => char.box.x0 < rectCenterX(box) && char.box.x1 > rectCenterX(box)))
}

/** The number of a note, or an exponent, that is drawn before its line or behind it. */
function isRaisedWithin(small: RawLine, { chars, box, baseline }: RawLine): boolean {
  const em = chars[0]!.fontSize
  const height = small.baseline - baseline
  return (
    small.chars.every(({ fontSize }) => fontSize <= RAISED_MAX_SIZE * em) &&
    height >= RAISED_MIN_EMS * em &&
    height <= RAISED_MAX_EMS * em &&
    small.box.x0 > box.x0 &&
    small.box.x1 < box.x1
  )
}

/** A number that begins a line from the right: only what follows it tells that the pen has to turn around. */
function isNumberBefore(line: RawLine, next: RawLine): boolean {
  const gap = line.box.x0 - next.box.x1
  return (
    Math.abs(line.baseline - next.baseline) <= SAME_PLACE_PT &&
    Math.abs(gap) <= NUMBER_GAP_EMS * line.chars[0]!.fontSize &&
    !line.chars.some(({ text }) => LETTER.test(text)) &&
    next.chars.some(({ script }) => isRtlScript(script))
  )
}

/** Some spaces are in the place of the letters that were missing. */
function interleaved(line: RawLine, next: RawLine): RawLine {
  const all = [...line.chars, ...next.chars]
  const letters = all.filter(char => isVisibleCode(char.code))
  const isFilled = (x: number): boolean => letters.some(({ looseBox }) => looseBox.x0 < x && looseBox.x1 > x)
  // PDFium inserts a space where it sees the gap; beside what fills that, words are told by the gaps that are left.
  const isGuessed = ({ isGenerated, looseBox }: ExtractedChar): boolean =>
    isGenerated && [line, next].some(({ box }) => Math.abs(box.x0 - looseBox.x0) <= GUESSED_MAX_PT)
  const chars = all.filter(char => isVisibleCode(char.code) || !(isFilled(char.looseBox.x0 + SAME_PLACE_PT) || isGuessed(char)))
  return finalizeLine(
    chars.toSorted((a, b) => a.originX - b.originX),
    rectUnion(line.box, next.box),
  )
}

/** Takes a line with a visible character. */
function finalizeLine(chars: ExtractedChar[], box: Rect): RawLine {
  const visible = chars.filter(char => isVisibleCode(char.code))
  const last = chars.findLast(char => isVisibleCode(char.code) || isHyphen(char))!
  return {
    chars,
    baseline: median(visible.map(char => char.originY)),
    box,
    endsWithHyphen: isHyphen(last),
  }
}

function isHyphen(char: ExtractedChar): boolean {
  return char.code === HYPHEN_MARKER || char.isHyphen
}

function onBaseline({ baseline, lastVisible }: OpenLine, char: ExtractedChar): boolean {
  if (!lastVisible) return true
  const tolerance = BASELINE_TOL_RATIO * emOf(char, lastVisible)
  return Math.abs(char.originY - lastVisible.originY) <= tolerance || Math.abs(char.originY - baseline) <= tolerance
}

function sameLine(line: OpenLine, char: ExtractedChar): boolean {
  const { box, lastVisible } = line
  if (!lastVisible) return true
  const isNear = onBaseline(line, char) || (rectArea(char.box) > 0 && verticalOverlapRatio(char.box, box!) >= SAME_LINE_MIN_OVERLAP)
  const mayStepBack = line.isRtl || isRtlScript(char.script)
  return isNear && (mayStepBack || char.originX >= lastVisible.originX - X_REGRESSION_EMS * emOf(char, lastVisible))
}

function emOf(a: ExtractedChar, b: ExtractedChar): number {
  return Math.max(a.fontSize, b.fontSize, 1)
}
