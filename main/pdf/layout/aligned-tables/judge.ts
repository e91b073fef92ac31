// Text in columns is not always a table: it may be the columns of a page, or paragraphs side by side.

import { median, rectCenterY, rectHeight, rectWidth } from '../measures'
import type { PageShapes } from '../records'
import { isItemLabel } from '../../labels'
import { wordCountOf } from '../units'
import { COL_ALIGN_MIN_ROW_RATIO, entriesOf, type Candidate, type Entry } from './candidates'

/** Median width of entries to median gap between columns. */
const CONTENT_GAP_RATIO_MAX = 10
/** A share of its column's width, for an entry to be full. */
const PARA_FILL_MIN = 0.85
const PROSE_WIDTH_EMS = 10
const SENTENCE_WORDS_MIN = 5
const PARA_FULL_SHARE_MIN = 0.5
/** A share of the text at hand. */
const PAGE_COVER_RATIO = 0.7
const PAGE_COLUMN_MIN_WORDS = 4
const PAGE_COLUMN_WIDTH_RATIO = 0.8
/** How evenly the lines of a page follow each other. */
const PITCH_MAD_RATIO = 0.2
/** A share of the table's width. */
const EVIDENCE_SPAN_MIN = 0.5
export const STREAM_CONF_MIN = 0.5

/** Averages. How full columns are is told by the wide ones: one with nothing but "yes" is always full. */
interface EntryStats {
  fill: number
  widthEms: number
  words: number
  fullShare: number
}

function entryStats(candidate: Candidate): EntryStats {
  const { entries, columns, fontSize } = candidate
  const present = entries.flatMap(row =>
    row.flatMap((entry, column) => {
      if (!entry) return []
      const width = rectWidth(entry.box)
      const { lo, hi } = columns[column]!
      const words = entry.units.reduce((sum, unit) => sum + wordCountOf(unit), 0)
      const isWide = hi - lo >= PROSE_WIDTH_EMS * fontSize
      return { fill: width / Math.max(1, hi - lo), widthEms: width / Math.max(1, fontSize), words, isWide }
    }),
  )
  const wide = present.filter(entry => entry.isWide)
  return {
    fill: mean(wide.map(entry => entry.fill)),
    widthEms: mean(present.map(entry => entry.widthEms)),
    words: mean(present.map(entry => entry.words)),
    fullShare: mean(wide.map(entry => (entry.fill >= PARA_FILL_MIN ? 1 : 0))),
  }
}

function mean(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / Math.max(1, values.length)
}

/** Whether the columns stand too near to each other for the text in them. */
export function isTooDense(candidate: Candidate): boolean {
  const { columns } = candidate
  const gaps = columns.slice(1).map(({ lo }, index) => lo - columns[index]!.hi)
  return median(entriesOf(candidate).map(entry => rectWidth(entry.box))) / Math.max(0.1, median(gaps)) > CONTENT_GAP_RATIO_MAX
}

/** Labels, each with its item: a list, whose tabs look like a gap between columns. Items of other levels begin in other columns. */
export function isLabelledList({ entries }: Candidate): boolean {
  return entries.every(row => {
    const [first, ...others] = row.flatMap(entry => entry ?? [])
    return others.length === 0 ? row[0] === undefined : others.length === 1 && isLabel(first!)
  })
}

function isLabel({ units }: Entry): boolean {
  const label = units
    .flatMap(unit => unit.chars.map(char => char.text))
    .join('')
    .trim()
  return isItemLabel(label)
}

/** `unitCount` counts all text that was looked at. */
export function isProseColumns(candidate: Candidate, unitCount: number): boolean {
  const stats = entryStats(candidate)
  return (stats.fill >= PARA_FILL_MIN && isProse(stats)) || isPageColumns(candidate, stats, unitCount)
}

export function isMajorityFullProse(candidate: Candidate): boolean {
  const stats = entryStats(candidate)
  return isProse(stats) && stats.fullShare >= PARA_FULL_SHARE_MIN
}

function isProse({ widthEms, words }: EntryStats): boolean {
  return widthEms >= PROSE_WIDTH_EMS || words >= SENTENCE_WORDS_MIN
}

function isPageColumns({ rows }: Candidate, { widthEms, words }: EntryStats, unitCount: number): boolean {
  const pitches = rows.slice(1).map((row, index) => rows[index]!.baseline - row.baseline)
  const pitch = median(pitches)
  const isEven = pitch > 0 && median(pitches.map(other => Math.abs(other - pitch))) <= PITCH_MAD_RATIO * pitch
  const own = rows.reduce((sum, row) => sum + row.units.length, 0)
  return (
    own >= PAGE_COVER_RATIO * Math.max(1, unitCount) &&
    isEven &&
    widthEms >= PAGE_COLUMN_WIDTH_RATIO * PROSE_WIDTH_EMS &&
    words >= PAGE_COLUMN_MIN_WORDS
  )
}

/** From 0 to 1: more rows, better alignment, and rules or shading around them speak for a table. */
export function confidenceOf(candidate: Candidate, alignment: number, shapes: PageShapes): number {
  const { length } = candidate.rows
  const { hasRule, hasFill } = findEvidence(candidate, shapes)
  const rows = length >= 3 ? 0.15 + Math.min(0.1, 0.02 * (length - 3)) : 0
  const order = (0.15 * (alignment - COL_ALIGN_MIN_ROW_RATIO)) / (1 - COL_ALIGN_MIN_ROW_RATIO)
  return Math.min(1, 0.3 + rows + order + (hasRule ? 0.2 : 0) + (hasFill ? 0.15 : 0))
}

function findEvidence({ rows, box, fontSize }: Candidate, { strokes, fills }: PageShapes): { hasRule: boolean; hasFill: boolean } {
  const rowHeight = median(rows.map(row => rectHeight(row.box))) || fontSize
  const top = box.y1 + rowHeight
  const bottom = box.y0 - rowHeight
  const spans = (other: typeof box) => Math.min(other.x1, box.x1) - Math.max(other.x0, box.x0) >= EVIDENCE_SPAN_MIN * rectWidth(box)
  return {
    hasRule: strokes.some(({ box: rule, orientation }) => {
      const y = rectCenterY(rule)
      return orientation === 'h' && y >= bottom && y <= top && spans(rule)
    }),
    hasFill: fills.some(
      ({ box: fill }) => fill.y1 <= top && fill.y0 >= bottom - rowHeight && rectHeight(fill) <= 2.5 * rowHeight && spans(fill),
    ),
  }
}
