// Verse, and whatever else is set line by line: its breaks belong to the text.

import { isNoSpaceScript } from '../measures'
import type { IrLine } from '../records'
import { beginsItem } from '../../labels'
import { isWrapped, lineFontSize, lineText, medianFontSize, roomForFirstWord } from './line-measures'

const VERSE_MIN_LINES = 3
/** Lines that reach the right edge, as nearly all of a wrapped paragraph do. */
const VERSE_MAX_NEAR_FULL_SHARE = 1 / 3
/** Lines that would have taken the next word. */
const VERSE_MIN_EVIDENCE_SHARE = 0.5
const VERSE_MAX_PITCH_EMS = 1.9
const VERSE_LEFT_TOL_EMS = 0.5
const SIZE_BREAK_RATIO = 1.1

const VERSE_PUNCT_MIN_LINES = 4
const VERSE_PUNCT_MIN_SHARE = 0.8
const VERSE_PUNCT_MAX_NEAR_FULL_SHARE = 1 / 2
const VERSE_END = /[.,;:!?…—–"'»«)\]]\s*$/

/** Breaks within verse are kept, but for those of a line that was too long: text wraps at `edge`. */
export function markVerseRuns(lines: readonly IrLine[], edge: number): IrLine[] {
  const marked = [...lines]
  for (let from = 0, to = 1; from < lines.length; from = to++) {
    while (to < lines.length && isVerseChain(lines[to - 1]!, lines[to]!)) to++
    if (!isVerseRun(lines.slice(from, to))) continue
    for (let index = from + 1; index < to; index++) {
      if (!isWrapped(lines[index - 1]!, lines[index]!, edge)) marked[index] = { ...lines[index]!, hardBreakBefore: true }
    }
  }
  return marked
}

/** Whether all of the lines are one piece of verse. */
export function isVerseStack(lines: readonly IrLine[]): boolean {
  return lines.slice(1).every((line, index) => isVerseChain(lines[index]!, line)) && isVerseRun(lines)
}

function isVerseChain(line: IrLine, next: IrLine): boolean {
  const sizes = [lineFontSize(line), lineFontSize(next)]
  const em = Math.max(...sizes)
  const pitch = line.baseline - next.baseline
  return (
    !line.endsWithHyphen &&
    em / Math.max(1, Math.min(...sizes)) < SIZE_BREAK_RATIO &&
    Math.abs(line.box.x0 - next.box.x0) <= VERSE_LEFT_TOL_EMS * em &&
    pitch > 0 &&
    pitch <= VERSE_MAX_PITCH_EMS * em &&
    ![...line.spans, ...next.spans].some(span => isNoSpaceScript(span.script) || span.dir === 'rtl')
  )
}

function isVerseRun(run: readonly IrLine[]): boolean {
  if (run.length < VERSE_MIN_LINES || run.some(line => beginsItem(lineText(line)))) return false
  const em = medianFontSize(run)
  const right = Math.max(...run.map(line => line.box.x1))
  const nearFull = run.filter(line => line.box.x1 >= right - em).length / run.length
  const inner = run.slice(0, -1)
  const shareOf = (holds: (line: IrLine, index: number) => boolean) => inner.filter(holds).length / inner.length
  const endedEarly = (line: IrLine, index: number) => right - line.box.x1 >= Math.max(em, roomForFirstWord(run[index + 1]!, em))
  if (nearFull <= VERSE_MAX_NEAR_FULL_SHARE && shareOf(endedEarly) > VERSE_MIN_EVIDENCE_SHARE) return true
  return (
    run.length >= VERSE_PUNCT_MIN_LINES &&
    nearFull <= VERSE_PUNCT_MAX_NEAR_FULL_SHARE &&
    shareOf(line => VERSE_END.test(lineText(line))) >= VERSE_PUNCT_MIN_SHARE
  )
}
