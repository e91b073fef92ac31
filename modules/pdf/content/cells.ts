// What the lines of a table tell of the texts between them.

import type { PdfTextEdit } from '../../../main/pdf/edit/channels'
import type { Box } from '../engine/messages'

const PADDING_PT = 2
/** Of a line's height: nearer to one side than this, and farther from the other, a text begins or ends there. */
const NEAR = 0.6
const FAR = 1
const SAME_GAP_PT = 1

export function isFlat([left, top, right, bottom]: Box): boolean {
  return bottom - top < right - left
}

/** Whether a line is drawn between two words. */
export function isParted([, , end]: Box, next: Box, rules: readonly Box[]): boolean {
  const middle = (next[1] + next[3]) / 2
  return rules.some(rule => !isFlat(rule) && rule[0] > end - 1 && rule[2] < next[0] + 1 && rule[1] < middle && rule[3] > middle)
}

/** How a text of one line stands in its cell, and the end of its room when that begins where the text does. */
export function placeInCell(
  [left, top, right, bottom]: Box,
  keeps: PdfTextEdit['keeps'],
  rules: readonly Box[],
): { keeps: PdfTextEdit['keeps']; roomTo: number } {
  const [across, middle] = [(left + right) / 2, (top + bottom) / 2]
  const sides = rules.filter(rule => !isFlat(rule) && rule[1] < middle && rule[3] > middle)
  const from = Math.max(...sides.filter(rule => rule[0] < across).map(rule => rule[2])) + PADDING_PT
  const to = Math.min(...sides.filter(rule => rule[0] > across).map(rule => rule[0])) - PADDING_PT
  const own = keptBetween(left - from, to - right, bottom - top) ?? keeps
  if (own === 'end') return { keeps: own, roomTo: left + right - from }
  if (own === 'middle') return { keeps: own, roomTo: left + 2 * Math.min(across - from, to - across) }
  return { keeps: undefined, roomTo: to }
}

/** Nothing where the sides do not tell. */
function keptBetween(before: number, after: number, height: number): PdfTextEdit['keeps'] | 'start' {
  if (before === Infinity || after === Infinity) return undefined
  if (after < NEAR * height && before > FAR * height) return 'end'
  if (before < NEAR * height && after > FAR * height) return 'start'
  return Math.abs(before - after) < SAME_GAP_PT && before > NEAR * height ? 'middle' : undefined
}
