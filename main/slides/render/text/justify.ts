// Spreads a line over the whole width.

import type { TextMetrics } from '../../../fonts/text-metrics'
import type { TextRun } from './channels'

/**
 * Each match is a word with the blanks behind it, so the matches joined give the whole text again:
 * "a  b " becomes "a  " and "b ". The empty match at the end is filtered out by the caller.
 */
const WORDS = /[^ ]* *|^ +/g

/** Between words where there are blanks, else between letters; so is text from right to left. */
export function justified(runs: TextRun[], extra: number, metrics: TextMetrics): TextRun[] {
  const last = runs.at(-1)!
  // Blanks at the end of the last run don't count, as widening them would keep the last word off
  // the edge.
  const blanks = countOf(runs, blanksIn) - blanksIn(last) + blanksIn({ ...last, text: last.text.trimEnd() })
  return blanks > 0 && !runs.some(({ rtl }) => rtl) ? betweenWords(runs, extra / blanks, blanks, metrics) : betweenLetters(runs, extra)
}

/**
 * `left` runs out before the uncounted blanks at the end are reached. With 20 px for 4 blanks,
 * each fragment grows by 5 px per blank it holds, and everything behind it shifts by the sum so
 * far.
 */
function betweenWords(runs: TextRun[], share: number, blanks: number, metrics: TextMetrics): TextRun[] {
  let shift = 0
  let left = blanks
  return runs.flatMap(run => {
    const fragments = left > 0 && blanksIn(run) > 0 ? fragmentsOf(run, metrics) : [run]
    return fragments.map(fragment => {
      const served = Math.min(blanksIn(fragment), left)
      fragment.x += shift
      fragment.widthPx += served * share
      left -= served
      shift += served * share
      return fragment
    })
  })
}

/** A run holds several words where blanks keep them together. */
function fragmentsOf(run: TextRun, metrics: TextMetrics): TextRun[] {
  const texts = run.text.match(WORDS)!.filter(text => text !== '')
  if (texts.length === 1) return [run]
  const { fontFamily, bold, italic, letterSpacingPx = 0 } = run
  const style = { fontFamily, bold, italic, fontSizePx: run.letterSizePx ?? run.fontSizePx }
  const widths = texts.map(text => metrics.measure(text, style) + letterSpacingPx * Array.from(text).length)
  const sum = widths.reduce((total, width) => total + width, 0)
  let x = run.x
  return texts.map((text, index) => {
    // Words measured singly need not add up to the width of the run, so they are scaled to it: 30
    // and 50 in a run of 88 become 33 and 55.
    const widthPx = sum === 0 ? 0 : (widths[index]! * run.widthPx) / sum
    x += widthPx
    return { ...run, text, x: x - widthPx, widthPx }
  })
}

function betweenLetters(runs: TextRun[], extra: number): TextRun[] {
  const letters = countOf(runs, lettersIn)
  if (letters < 2) return runs
  // There is one gap fewer than letters: 20 px over 11 letters gives 2 px each. The last run's
  // width also includes the space behind its final letter.
  const justifyExtraPx = extra / (letters - 1)
  let before = 0
  for (const run of runs) {
    run.x += before * justifyExtraPx
    run.widthPx += lettersIn(run) * justifyExtraPx
    run.justifyExtraPx = justifyExtraPx
    before += lettersIn(run)
  }
  return runs
}

function countOf(runs: readonly TextRun[], count: (run: TextRun) => number): number {
  return runs.reduce((sum, run) => sum + count(run), 0)
}

function blanksIn({ text }: TextRun): number {
  return text.split(' ').length - 1
}

/**
 * Counts code points, so a character made of a surrogate pair is one letter.
 */
function lettersIn({ text }: TextRun): number {
  return Array.from(text).length
}
