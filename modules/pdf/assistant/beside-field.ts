// What is printed beside a field. Many forms call their fields "p1-t1", and say what they mean only to the eye.

import type { Box, FormField, PageText } from '../engine/messages'

const MOST_LETTERS = 120
/** Between two words of one label, in heights of their letters. */
const MOST_GAP = 1
const WORD_GAP = 0.15
/** Labels above a field stand so close, and begin where it does. */
const ABOVE_PT = 14
const ALIGNED_PT = 6
const NEAR_PT = 30
const ROUNDING_PT = 3
/** A field of several lines is called by what stands beside its first one. */
const LINE_PT = 18

/** Words in a row that belong together. */
export interface PrintedRun {
  words: string
  box: Box
}

/** Empty where nothing is near. */
export function wordsBeside(
  { box, kind }: Pick<FormField, 'box' | 'kind'>,
  runs: readonly PrintedRun[],
  fields: readonly Pick<FormField, 'box'>[],
): string {
  const [left, top, right, bottom] = box
  const line = runs.filter(({ box: [, high, , low] }) => {
    const middle = (high + low) / 2
    return middle > top - ROUNDING_PT && middle < Math.min(bottom, top + LINE_PT) + ROUNDING_PT
  })
  const others = fields.filter(field => field.box !== box && field.box[1] < bottom && field.box[3] > top)
  const isFree = (from: number, to: number): boolean =>
    !others.some(({ box: [start, , end] }) => start >= from - ROUNDING_PT && end <= to + ROUNDING_PT)
  const before = line
    .filter(run => run.box[2] <= left + ROUNDING_PT && isFree(run.box[2], left))
    .toSorted((one, other) => other.box[2] - one.box[2])
  const behind = line
    .filter(run => run.box[0] >= right - ROUNDING_PT && isFree(right, run.box[0]))
    .toSorted((one, other) => one.box[0] - other.box[0])
  const above = runs
    .filter(
      ({ box: [start, , , low] }) =>
        low <= top + ROUNDING_PT && low > top - ABOVE_PT && start > left - ALIGNED_PT && start < (left + right) / 2,
    )
    .filter(run => !leadsToOther(run, fields))
    .toSorted((one, other) => other.box[3] - one.box[3])
  const isBox = kind === 'checkbox' || kind === 'radio'
  const [found] = isBox ? [...behind, ...before] : [...above, ...before, ...behind]
  return found?.words ?? ''
}

/** Words before a field on their own line are about that one, and not about what stands below them. */
function leadsToOther({ box: [, high, end, low] }: PrintedRun, fields: readonly Pick<FormField, 'box'>[]): boolean {
  const middle = (high + low) / 2
  return fields.some(
    ({ box: [left, top, , bottom] }) => top < middle && bottom > middle && left > end - ROUNDING_PT && left < end + NEAR_PT,
  )
}

export function printedRuns({ text, boxes }: PageText): PrintedRun[] {
  const runs: PrintedRun[] = []
  for (const [at, sign] of Array.from({ length: text.length }, (_, place) => [place, text[place]!] as const)) {
    const [left = 0, top = 0, right = 0, bottom = 0] = boxes.subarray(at * 4, at * 4 + 4)
    if (/\s/.test(sign) || bottom <= top) continue
    const last = runs.at(-1)
    const height = bottom - top
    const gap = last ? left - last.box[2] : 0
    const isOnLine = last && Math.abs((last.box[1] + last.box[3] - top - bottom) / 2) < height / 2
    if (!last || !isOnLine || gap > MOST_GAP * height || gap < -height) {
      runs.push({ words: sign, box: [left, top, right, bottom] })
      continue
    }
    const [start, high, end, low] = last.box
    last.words += gap > WORD_GAP * height ? ` ${sign}` : sign
    last.box = [start, Math.min(high, top), Math.max(end, right), Math.max(low, bottom)]
  }
  // Dots lead the eye to the field.
  return runs.flatMap(({ words, box }) => {
    const told = words.replaceAll(/(?:[.…_]\s?){3,}/g, ' ').trim()
    return /[\p{L}\p{N}]/u.test(told) ? { words: told.slice(-MOST_LETTERS), box } : []
  })
}
