// The columns of a workbook's page. Its cells stand close to each other, and long texts run over the empty cells beside them.

import { mergeIntervals, type Interval } from '../measures'
import type { TextUnit, UnitRow } from '../records'

/** Between a head and the amounts below it, which stand at the other edge of their column. */
const ONE_COLUMN_GAP_EMS = 3
const MIN_HEADS = 3
const DIGIT = /\d/

export function cellColumns(rows: readonly UnitRow[], fontSize: number): Interval[] {
  const headed = headedColumns(rows)
  if (headed) return headed
  const cells = cellsOf(rows)
  const columns = mergeIntervals(cells.flat().map(spanOf), 0)
  for (let at = 1; at < columns.length;) {
    const [left, right] = [columns[at - 1]!, columns[at]!]
    const areBoth = cells.some(row => row.some(unit => isIn(left, unit)) && row.some(unit => isIn(right, unit)))
    if (areBoth || right.lo - left.hi > ONE_COLUMN_GAP_EMS * fontSize) at++
    else columns.splice(at - 1, 2, { lo: left.lo, hi: right.hi })
  }
  return columns
}

/** Nothing when the first row holds no heads. */
export function headedColumns(rows: readonly UnitRow[]): Interval[] | undefined {
  const cells = cellsOf(rows)
  return columnsBelowHeads(cells, mergeIntervals(cells.flat().map(spanOf), 0))
}

function cellsOf(rows: readonly UnitRow[]): TextUnit[][] {
  return rows.map(({ units }) => units.filter(unit => !runsOver(unit, rows)))
}

function isIn({ lo, hi }: Interval, unit: TextUnit): boolean {
  return unit.box.x0 >= lo && unit.box.x0 <= hi
}

/** A head at the left of its column belongs to the amounts at the right of it, however near the next head stands to them. */
function columnsBelowHeads(cells: readonly TextUnit[][], spans: readonly Interval[]): Interval[] | undefined {
  const [heads = [], ...rows] = cells
  const isHead =
    heads.length >= MIN_HEADS && rows.every(row => countCells(row) <= heads.length) && !heads.some(head => DIGIT.test(textOf(head)))
  if (!isHead || spans.some(span => heads.filter(head => isIn(span, head)).length > 1)) return undefined
  const areTogether = (one: readonly Interval[], other: Interval): boolean =>
    rows.some(row => row.some(unit => isIn(other, unit)) && row.some(unit => one.some(span => isIn(span, unit))))
  const columns: Interval[][] = spans.filter(span => heads.some(head => isIn(span, head))).map(span => [span])
  for (const span of spans.filter(other => columns.every(([own]) => own !== other))) {
    const next = columns.findIndex(([own]) => own!.lo > span.lo)
    const [left, right] = next < 0 ? [columns.at(-1), undefined] : [columns[next - 1], columns[next]]
    const owner = [left, right].find(column => column && !areTogether(column, span))
    // A column without a head.
    if (!owner) return undefined
    owner.push(span)
  }
  return columns.map(parts => ({ lo: Math.min(...parts.map(({ lo }) => lo)), hi: Math.max(...parts.map(({ hi }) => hi)) }))
}

function textOf({ chars }: TextUnit): string {
  return chars.map(({ text }) => text).join('')
}

function runsOver({ box }: TextUnit, rows: readonly UnitRow[]): boolean {
  return rows.some(({ units }) => countCells(units.filter(other => other.box.x0 < box.x1 && other.box.x1 > box.x0)) > 1)
}

/** The lines of a cell may be several texts. */
function countCells(units: readonly TextUnit[]): number {
  return units.length < 2 ? units.length : mergeIntervals(units.map(spanOf), 0).length
}

function spanOf({ box }: TextUnit): Interval {
  return { lo: box.x0, hi: box.x1 }
}
