// Where the keys of a text cursor lead on a page.

import type { PageText } from '../engine/messages'
import { lineAround, lineEdgeNear } from './selected-text'

export type CursorKey = 'ArrowLeft' | 'ArrowRight' | 'ArrowUp' | 'ArrowDown' | 'Home' | 'End'

const LINE_END = /[\r\n]/
/**
 * Apostrophes belong to a word, so "don't" is passed in one step.
 */
const WORD = /[\p{L}\p{N}_'’]/u
/**
 * The second code unit of a character that takes two. The cursor must not stop before it, or it
 * would stand inside the character.
 */
const SECOND_HALF = /[\uDC00-\uDFFF]/

/** Before the code unit at `at`, as all places. Nothing where the key leads to another page. */
export function stepFrom(page: PageText, at: number, key: CursorKey, isByWord = false): number | undefined {
  const { text } = page
  const [start, end] = lineAround(page, at)
  switch (key) {
    case 'Home':
      return start
    case 'End':
      return end
    case 'ArrowRight': {
      // By word, what is not a word is skipped first, then the word itself: in "The owner pays" 3
      // leads to 9, the end of "owner".
      let to = at
      if (isByWord) while (to < text.length && !WORD.test(text[to]!)) to++
      if (isByWord) while (to < text.length && WORD.test(text[to]!)) to++
      else if (at === end) to = afterLineEnds(text, at)
      else to += SECOND_HALF.test(text[at + 1] ?? '') ? 2 : 1
      // At the end of the text there is no step left, and undefined sends the caller to the next
      // page.
      return at < text.length && to <= text.length ? to : undefined
    }
    case 'ArrowLeft': {
      let to = at
      // The mirror of the way right: in "The owner pays" 9 leads to 4, and 4 leads to 0.
      if (isByWord) while (to > 0 && !WORD.test(text[to - 1]!)) to--
      if (isByWord) while (to > 0 && WORD.test(text[to - 1]!)) to--
      else if (at === start) to = beforeLineEnds(text, at)
      else to -= SECOND_HALF.test(text[at - 1]!) ? 2 : 1
      return at > 0 ? to : undefined
    }
    case 'ArrowUp':
    case 'ArrowDown': {
      const next = key === 'ArrowUp' ? beforeLineEnds(text, start) : afterLineEnds(text, end)
      // The first line has nothing above it, and a last line nothing but line ends below.
      if (key === 'ArrowUp' ? start === 0 : next >= text.length) return undefined
      return lineEdgeNear(page, next, cursorAt(page, at)?.x ?? 0)
    }
  }
}

/** Nothing on a page without text. */
export function cursorAt({ text, boxes }: PageText, at: number): { x: number; top: number; bottom: number } | undefined {
  // At the end of a line or of the text no letter follows, so the right edge of the letter before
  // counts.
  const isAfter = at > 0 && (at >= text.length || LINE_END.test(text[at]!))
  const letter = isAfter ? at - 1 : at
  if (letter >= text.length) return undefined
  // Each code unit has four numbers in boxes: letter 5 has those from 20 to 23.
  const [left, top, right, bottom] = boxes.subarray(letter * 4, letter * 4 + 4) as unknown as [number, number, number, number]
  return { x: isAfter ? right : left, top, bottom }
}

function afterLineEnds(text: string, at: number): number {
  // Passes all line ends in a row, so empty lines are skipped: in "a\r\n\r\nb" 1 leads to 5.
  let to = at
  while (to < text.length && LINE_END.test(text[to]!)) to++
  return to
}

function beforeLineEnds(text: string, at: number): number {
  let to = at
  while (to > 0 && LINE_END.test(text[to - 1]!)) to--
  return to
}
