// The numbers beside the lines of court papers and transcripts: 1 to 28 from the top of every page. They count places on the paper, so they
// mean nothing once the text wraps anew, and would stand in the middle of it.

import { approxEq, median } from '../measures'
import type { ExtractedChar } from '../records'
import { isVisibleCode } from '../text'

/** Fewer may be the rows of a table. */
const LEAST_LINES = 20
const SAME_EDGE_PT = 2
/** A share of the usual distance from one to the next. */
const PITCH_TOL_RATIO = 0.2
/** A share of the page's height, from the first to the last. */
const LEAST_HEIGHT_RATIO = 0.6
const DIGIT_0 = 0x30
const DIGIT_9 = 0x39

interface PlacedNumber {
  chars: ExtractedChar[]
  value: number
  baseline: number
  x1: number
}

/** The same list when there are none. */
export function withoutLineNumbers(chars: ExtractedChar[], pageHeightPt: number): ExtractedChar[] {
  const numbers = columnOf(numbersIn(chars))
  if (numbers.length < LEAST_LINES || numbers.some(({ value }, index) => value !== index + 1)) return chars
  const pitches = numbers.slice(1).map(({ baseline }, index) => numbers[index]!.baseline - baseline)
  const pitch = median(pitches)
  const isEven = pitches.every(other => approxEq(other, pitch, PITCH_TOL_RATIO * pitch))
  if (!isEven || numbers[0]!.baseline - numbers.at(-1)!.baseline < LEAST_HEIGHT_RATIO * pageHeightPt) return chars
  const own = new Set(numbers.flatMap(number => number.chars))
  // Rows of a table have a head above their numbers, or a text that begins where the table does.
  const right = numbers[0]!.x1
  const isBeside = chars.every(char => own.has(char) || !isVisibleCode(char.code) || char.box.x0 > right)
  return isBeside ? chars.filter(char => !own.has(char)) : chars
}

function numbersIn(chars: readonly ExtractedChar[]): PlacedNumber[] {
  const numbers: PlacedNumber[] = []
  let last: ExtractedChar | undefined
  for (const char of chars) {
    if (char.code >= DIGIT_0 && char.code <= DIGIT_9) {
      const isNext = last !== undefined && char.originY === last.originY && char.box.x0 - last.box.x1 < char.fontSize / 2
      const open = isNext ? numbers.at(-1) : undefined
      if (open?.chars.at(-1) === last && open) {
        open.chars.push(char)
        open.value = 10 * open.value + Number(char.text)
        open.x1 = char.box.x1
      } else numbers.push({ chars: [char], value: Number(char.text), baseline: char.originY, x1: char.box.x1 })
    }
    if (isVisibleCode(char.code)) last = char
  }
  return numbers
}

/** Those that end where the first ones at the left do, from the top. */
function columnOf(numbers: readonly PlacedNumber[]): PlacedNumber[] {
  const left = Math.min(...numbers.map(({ x1 }) => x1))
  return numbers.filter(({ x1 }) => x1 - left <= 2 * SAME_EDGE_PT).toSorted((a, b) => b.baseline - a.baseline)
}
