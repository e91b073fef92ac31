// A line of characters becomes words: by its spaces, by gaps measured against the line's own letter spacing, and by scripts that are
// written without spaces.

import { isNoSpaceScript, median } from '../measures'
import type { ExtractedChar } from '../records'
import { HYPHEN_MARKER, isBindingSpaceCode, isBullet, isSpaceCode, isVisibleCode } from './char-classes'

// Gaps, in ems.
const TRACKING_MAX_EMS = 0.15
const GENERATED_BOUNDARY_KEEP_EMS = 0.75
const SPACE_GAP_EMS = 0.18
const SPACE_EMS = 0.25
const TRACKED_GAP_EMS = 0.06
const TRACKED_SPACE_EMS = 0.1

const LETTER_SPACED_MIN_EMS = 0.5
const LETTER_SPACED_MAX_EMS = 2
const LETTER_SPACED_MIN_GAPS = 4
const LETTER_SPACED_UNIFORM_MIN = 0.75
/** Times the median gap. */
const LETTER_SPACED_BAND_LO = 0.55
const LETTER_SPACED_BAND_HI = 1.6

const TRACKED_PITCH_MIN_RATIO = 1.35
const TRACKED_PITCH_UNIFORM_MIN = 0.7
const TRACKED_PITCH_BAND = 0.25
const TRACKED_MIN_PAIRS = 6
/** Less is rounding. */
const TRACKED_MIN_OVERLAP_EMS = 0.02

export interface Word {
  /** Never a space. */
  chars: ExtractedChar[]
  spaceBefore: boolean
  /** No line ends at the space before it. */
  isBound?: boolean
  /** How many spaces, when not one. */
  blanks?: number
  /** How far the pen went for the one space before it, when the page drew that space. */
  spaceAdvancePt?: number
}

/** Takes the characters of one line in reading order. With `inferSpaces` off only the line's own spaces part words. */
export function groupIntoWords(chars: readonly ExtractedChar[], { inferSpaces = true } = {}): Word[] {
  const infers = inferSpaces && !isLetterSpacedLine(chars)
  const lineGap = medianCharGap(chars)
  const pitch = infers ? trackedPitchOf(chars) : undefined
  const words: Word[] = []
  let word: Word = { chars: [], spaceBefore: false }
  let last: ExtractedChar | undefined
  let spaces: ExtractedChar[] = []
  const close = () => {
    if (word.chars.length > 0) words.push(word)
  }
  for (const char of chars) {
    if (char.code === HYPHEN_MARKER) continue
    if (isSpaceCode(char.code)) {
      spaces.push(char)
      continue
    }
    if (spaces.length > 0 && isNeedless(spaces, last, char)) spaces = []
    const isInferred =
      infers &&
      last !== undefined &&
      word.chars.length > 0 &&
      (isSpaceBetween(last, char, lineGap, pitch) || (words.length === 0 && isAfterBullet(word, char)))
    const isApart = isNoSpaceScript(char.script) || (last !== undefined && isNoSpaceScript(last.script))
    if (spaces.length > 0 || isInferred || isApart) {
      close()
      word = { chars: [], spaceBefore: spaces.length > 0 || isInferred }
      const [space] = spaces
      if (spaces.length === 1 && !space!.isGenerated) word.spaceAdvancePt = char.originX - space!.originX
      if (space && isBindingSpaceCode(space.code) && spaces.every(({ code }) => isBindingSpaceCode(code))) word.isBound = true
      spaces = []
    }
    word.chars.push(char)
    last = char
  }
  close()
  return words
}

/** From the right edge of one character to the left edge of the next; negative when they overlap. */
export function charGap(previous: ExtractedChar, char: ExtractedChar): number {
  return char.looseBox.x0 - previous.looseBox.x1
}

/** The letter spacing of a line; 0 without any that counts. */
export function medianCharGap(chars: readonly ExtractedChar[]): number {
  const gaps: number[] = []
  let smallest = Infinity
  for (let index = 1; index < chars.length; index++) {
    const previous = chars[index - 1]!
    const char = chars[index]!
    if (isSpaceCode(previous.code) || isSpaceCode(char.code)) continue
    const gap = charGap(previous, char)
    const fontSize = Math.min(previous.fontSize, char.fontSize)
    smallest = Math.min(smallest, fontSize)
    if (gap > 0 && gap <= TRACKING_MAX_EMS * Math.max(1, fontSize)) gaps.push(gap)
  }
  let tracked = 0
  for (const gap of gaps) if (gap > TRACKED_GAP_EMS * smallest) tracked++
  return 2 * tracked < gaps.length ? 0 : median(gaps)
}

/** The gap above which two characters stand apart as words do. */
export function spaceGapThreshold(fontSize: number, lineGap: number): number {
  const plain = SPACE_GAP_EMS * fontSize
  return lineGap > TRACKED_GAP_EMS * fontSize ? Math.max(plain, lineGap + TRACKED_SPACE_EMS * fontSize) : plain
}

/** Display text with even, wide gaps between its letters: they part no words. */
export function isLetterSpacedLine(chars: readonly ExtractedChar[]): boolean {
  if (!hasWideGaps(chars)) return false
  const sizes: number[] = []
  const gaps: number[] = []
  let last: ExtractedChar | undefined
  for (const char of chars.toSorted((a, b) => a.looseBox.x0 - b.looseBox.x0)) {
    if (isSpaceCode(char.code)) last = undefined
    if (!isVisibleCode(char.code)) continue
    sizes.push(char.fontSize)
    if (last) gaps.push(charGap(last, char))
    last = char
  }
  if (gaps.length < LETTER_SPACED_MIN_GAPS) return false
  const em = Math.max(1, median(sizes))
  const gap = median(gaps)
  if (gap < LETTER_SPACED_MIN_EMS * em || gap > LETTER_SPACED_MAX_EMS * em) return false
  const isEven = (other: number) => other >= LETTER_SPACED_BAND_LO * gap && other <= LETTER_SPACED_BAND_HI * gap
  return gaps.filter(isEven).length >= LETTER_SPACED_UNIFORM_MIN * gaps.length
}

/** Nearly all lines are told apart by this alone. */
function hasWideGaps(chars: readonly ExtractedChar[]): boolean {
  let wide = 0
  for (let index = 1; index < chars.length; index++) {
    if (Math.abs(charGap(chars[index - 1]!, chars[index]!)) >= (LETTER_SPACED_MIN_EMS / 2) * chars[index]!.fontSize) wide++
  }
  return wide >= LETTER_SPACED_MIN_GAPS && wide >= chars.length / 4
}

/** How far the pen goes for each character, on a line whose glyph boxes overlap so that gaps say nothing. */
function trackedPitchOf(chars: readonly ExtractedChar[]): number | undefined {
  if (!hasOverlaps(chars)) return undefined
  const steps: number[] = []
  let overlaps = 0
  let last: ExtractedChar | undefined
  for (const char of chars) {
    if (!isVisibleCode(char.code)) continue
    if (last && !isNoSpaceScript(last.script) && !isNoSpaceScript(char.script)) {
      if (charGap(last, char) < -TRACKED_MIN_OVERLAP_EMS * char.fontSize) overlaps++
      steps.push(char.originX - last.originX)
    }
    last = char
  }
  if (steps.length < TRACKED_MIN_PAIRS || overlaps < steps.length / 2) return undefined
  const pitch = median(steps)
  const isEven = (step: number) => Math.abs(step - pitch) <= TRACKED_PITCH_BAND * pitch
  return pitch > 0 && steps.filter(isEven).length >= TRACKED_PITCH_UNIFORM_MIN * steps.length ? pitch : undefined
}

/** Nearly all lines have none. */
function hasOverlaps(chars: readonly ExtractedChar[]): boolean {
  let last: ExtractedChar | undefined
  for (const char of chars) {
    if (!isVisibleCode(char.code)) continue
    if (last && charGap(last, char) < -TRACKED_MIN_OVERLAP_EMS * char.fontSize) return true
    last = char
  }
  return false
}

/** PDFium inserts spaces into text that has none, such as Chinese. They stay where such text meets other text across a wide gap. */
function isNeedless(spaces: readonly ExtractedChar[], last: ExtractedChar | undefined, char: ExtractedChar): boolean {
  if (spaces.length === 1 && isDrawnOver(spaces[0]!, char)) return true
  if (spaces.some(space => !space.isGenerated)) return false
  const isAfter = last !== undefined && isNoSpaceScript(last.script)
  const isBefore = isNoSpaceScript(char.script)
  if (!isAfter && !isBefore) return false
  const isBoundary = last !== undefined && isAfter !== isBefore
  return !isBoundary || charGap(last, char) < GENERATED_BOUNDARY_KEEP_EMS * Math.max(1, Math.min(last.fontSize, char.fontSize))
}

/** The pen went back over the space: a word that was divided at the end of a line, before the text was changed. */
function isDrawnOver(space: ExtractedChar, char: ExtractedChar): boolean {
  // The box of a leaning letter is as wide as its slant.
  const width = Math.min(space.looseBox.x1 - space.looseBox.x0, SPACE_EMS * space.fontSize)
  return !space.isGenerated && width > 0 && Math.abs(char.originX - space.originX) < width / 4
}

/** Signs of symbol fonts are as wide as their room. */
function isAfterBullet({ chars: [bullet, ...others] }: Word, char: ExtractedChar): boolean {
  if (!bullet || others.length > 0 || !isBullet(bullet.text, bullet.fontFamily, char.fontFamily)) return false
  return char.box.x0 - bullet.box.x1 >= SPACE_GAP_EMS * char.fontSize
}

function isSpaceBetween(previous: ExtractedChar, char: ExtractedChar, lineGap: number, pitch: number | undefined): boolean {
  if (isNoSpaceScript(previous.script) || isNoSpaceScript(char.script)) return false
  if (pitch !== undefined && char.originX - previous.originX >= TRACKED_PITCH_MIN_RATIO * pitch) return true
  const fontSize = Math.max(1, Math.min(previous.fontSize, char.fontSize) || Math.max(previous.fontSize, char.fontSize))
  return charGap(previous, char) > spaceGapThreshold(fontSize, lineGap)
}
