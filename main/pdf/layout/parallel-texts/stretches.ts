// Neighbouring rows of text that one strip of white parts from top to bottom.

import { complementIntervals, intersectIntervals, mergeIntervals, type Interval } from '../measures'
import type { TextUnit, UnitRow } from '../records'
import { isItemLabel } from '../../labels'

// Widths and heights in ems.
const GUTTER_MIN_EMS = 0.9
/** Enough between lines that the page draws one after the other, again and again at the same place: tables without rules are drawn so. */
const DRAWN_GUTTER_MIN_EMS = 0.15
const DRAWN_MIN_ROWS = 3
/** A strip that is too narrow by a hair is a little wider beside most lines. */
const NARROW_MAX_EMS = 1.2
/** A strip as wide as this is never an accident of justified text. */
const GUTTER_FIRM_EMS = 3
const ROW_GAP_MAX_EMS = 2.5
/** White from line to line in one text. */
const LINE_GAP_MAX_EMS = 0.6
const SAME_EDGE_EMS = 0.2

export interface Stretch {
  rows: UnitRow[]
  /** From left to right. */
  gutters: Interval[]
}

/** From the top. Rows with text on one side only belong to a stretch as long as they leave its strips free. */
export function findStretches(rows: readonly UnitRow[]): Stretch[] {
  const stretches: Stretch[] = []
  const leastEms = hasDrawnGutter(rows) ? DRAWN_GUTTER_MIN_EMS : GUTTER_MIN_EMS
  for (let from = 0, to = 1; from < rows.length; from = to++) {
    let gutters = gapsOf(rows[from]!, leastEms)
    if (gutters.length === 0) continue
    for (; to < rows.length && isNear(rows[to]!, rows[to - 1]!); to++) {
      const left = narrowed(gutters, rows[to]!, leastEms)
      const isLost = (gutter: Interval) => !left.some(other => other.lo < gutter.hi && other.hi > gutter.lo)
      if (left.length === 0 || gutters.some(gutter => widthOf(gutter) >= GUTTER_FIRM_EMS * emOf(rows[to]!) && isLost(gutter))) break
      gutters = left
    }
    const end = stretches.at(-1)?.rows.at(-1)
    const own = rows.slice(firstRow(rows, from, rows.indexOf(end!) + 1, gutters, leastEms), to)
    stretches.push({ rows: own, gutters: commonGaps(own, leastEms) })
  }
  return stretches
}

function hasDrawnGutter(rows: readonly UnitRow[]): boolean {
  const gaps = rows.flatMap(row =>
    row.units.slice(1).flatMap((unit, index) => {
      const before = row.units[index]!
      const gap = { lo: before.box.x1, hi: unit.box.x0 }
      const isNarrow = widthOf(gap) >= DRAWN_GUTTER_MIN_EMS * emOf(row) && widthOf(gap) < NARROW_MAX_EMS * emOf(row)
      return isNarrow && before.lineIndex !== unit.lineIndex ? { ...gap, em: emOf(row) } : []
    }),
  )
  const common = { lo: Math.max(...gaps.map(({ lo }) => lo)), hi: Math.min(...gaps.map(({ hi }) => hi)) }
  const width = widthOf(common) / (gaps[0]?.em ?? 1)
  return gaps.length >= DRAWN_MIN_ROWS && width >= DRAWN_GUTTER_MIN_EMS && width < GUTTER_MIN_EMS
}

/** Lines of different sizes side by side may have no baseline in common until further down. */
function firstRow(rows: readonly UnitRow[], from: number, least: number, gutters: readonly Interval[], leastEms: number): number {
  let first = from
  let left = [...gutters]
  for (let at = from - 1; at >= least && rows[at]!.box.y0 - rows[at + 1]!.box.y1 <= LINE_GAP_MAX_EMS * emOf(rows[at + 1]!); at--) {
    const free = narrowed(left, rows[at]!, leastEms)
    if (free.length < left.length) break
    left = free
    first = at
  }
  const above = rows.slice(first, from).flatMap(row => row.units)
  const isBeside = left.some(({ lo, hi }) => above.some(({ box }) => box.x1 <= lo) && above.some(({ box }) => box.x0 >= hi))
  if (isBeside) return first
  // An address at the right may begin higher than the name beside it, which is larger.
  while (first < from && !rows.slice(first, from).every((row, at) => goesOnBeside(row, rows[first + at + 1]!, left))) first++
  return first
}

function goesOnBeside({ units }: UnitRow, below: UnitRow, gutters: readonly Interval[]): boolean {
  return units.every(
    ({ box, fontSize }) =>
      gutters.some(({ hi }) => box.x0 >= hi) &&
      below.units.some(other => {
        const isFlush = Math.min(Math.abs(other.box.x0 - box.x0), Math.abs(other.box.x1 - box.x1)) <= SAME_EDGE_EMS * fontSize
        return isFlush && other.fontSize === fontSize && other.box.x0 >= gutters.at(-1)!.lo
      }),
  )
}

/** The first row may have had no text in some column. */
function commonGaps(rows: readonly UnitRow[], leastEms: number): Interval[] {
  const reached = mergeIntervals(rows.flatMap(({ units }) => units.map(({ box }) => ({ lo: box.x0, hi: box.x1 }))))
  const gaps = reached.slice(1).map(({ lo }, index) => ({ lo: reached[index]!.hi, hi: lo }))
  return gaps.filter(gap => widthOf(gap) >= leastEms * Math.max(...rows.map(emOf)))
}

function isNear(row: UnitRow, above: UnitRow): boolean {
  return above.box.y0 - row.box.y1 <= ROW_GAP_MAX_EMS * Math.min(emOf(row), emOf(above))
}

function emOf({ units }: UnitRow): number {
  return Math.max(1, ...units.map(unit => unit.fontSize))
}

/** A label belongs to the text behind it. */
function gapsOf(row: UnitRow, leastEms: number): Interval[] {
  const { units } = row
  return units.slice(1).flatMap((unit, index) => {
    const gap = { lo: units[index]!.box.x1, hi: unit.box.x0 }
    return widthOf(gap) < leastEms * emOf(row) || isLabel(units[index]!) ? [] : gap
  })
}

function isLabel({ chars }: TextUnit): boolean {
  const text = chars
    .map(char => char.text)
    .join('')
    .trim()
  return text.length <= 1 || isItemLabel(text)
}

function narrowed(gutters: readonly Interval[], row: UnitRow, leastEms: number): Interval[] {
  const reached = mergeIntervals(row.units.map(({ box }) => ({ lo: box.x0, hi: box.x1 })))
  const free = complementIntervals(reached, gutters[0]!.lo, gutters.at(-1)!.hi)
  return intersectIntervals(gutters, free).filter(gutter => widthOf(gutter) >= leastEms * emOf(row))
}

function widthOf({ lo, hi }: Interval): number {
  return hi - lo
}
