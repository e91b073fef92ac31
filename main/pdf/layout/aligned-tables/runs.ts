// Rows of the page that may belong to one table.

import { median, rectHeight, rectUnionAll, rectWidth } from '../measures'
import type { TextUnit, UnitRow } from '../records'
import { isAmount } from '../units'

export const STREAM_MIN_ROWS = 2
const STREAM_MIN_COLS = 2
/** White between rows, in heights of the higher one. */
export const ROW_GAP_MAX_RATIO = 1.6
const SPARSE_GAP_MAX_RATIO = 3.5
/** Rows with fewer pieces may stand as far apart when they follow each other evenly. */
const WIDE_ROW_MIN_UNITS = 3
const SAME_PITCH = 0.1
const GOES_ON = /^\s*\p{Ll}/u
const KV_GAP_MAX_RATIO = 4
const KV_MIN_UNIT_GAP_EMS = 2.5
/** Rows with so many pieces are hardly anything but a table. */
const SPARSE_MIN_UNITS = 5
const PITCH_CONT_RATIO = 1.35
/** A share of the run's width. */
const ABSORB_MAX_WIDTH_RATIO = 0.5
const ABSORB_X_TOL_PT = 2
/** Against the lines within a cell. */
const ROW_PITCH_RATIO = 1.25

export interface RunOptions {
  maxRowGapRatio: number
  /** Rows of a single piece join only runs with many columns. */
  strongRunsOnly: boolean
  /** Rows of labels with values may stand far apart. */
  relaxKeyValue: boolean
}

export function isTableRow(row: UnitRow): boolean {
  return row.units.length >= STREAM_MIN_COLS
}

/** Rows come from the top. */
export function findRuns(rows: readonly UnitRow[], options: RunOptions): UnitRow[][] {
  const runs: UnitRow[][] = []
  let run: UnitRow[] = []
  const close = () => {
    const closed = withoutTail(run)
    if (closed.length >= STREAM_MIN_ROWS) runs.push(closed)
  }
  for (const [at, row] of rows.entries()) {
    const isStrong = isStrongRun(run)
    const isNear = isNextRow(run, row, isStrong, options) || isWideRow([run.at(-2), run.at(-1), row, rows[at + 1]])
    const joins = isTableRow(row)
      ? run.length === 0 || isNear
      : run.length > 0 &&
        isNear &&
        (((isStrong || !options.strongRunsOnly) && rowFitsRun(row, run)) ||
          isHeadingWithin(row, run, rows[at + 1]) ||
          isRestOfCell(row, run, rows.slice(at + 1)))
    if (joins) run.push(row)
    else {
      close()
      run = isTableRow(row) ? [row] : []
    }
  }
  close()
  return runs
}

function withoutTail(run: readonly UnitRow[]): UnitRow[] {
  return run.slice(0, run.findLastIndex(isTableRow) + 1)
}

function isStrongRun(run: readonly UnitRow[]): boolean {
  return run.length > 0 && median(run.map(row => row.units.length)) >= SPARSE_MIN_UNITS
}

function isNextRow(run: readonly UnitRow[], row: UnitRow, isStrong: boolean, { maxRowGapRatio, relaxKeyValue }: RunOptions): boolean {
  const previous = run.at(-1)
  if (!previous) return false
  const gap = (previous.box.y0 - row.box.y1) / Math.max(rectHeight(previous.box), rectHeight(row.box))
  const both = (holds: (row: UnitRow) => boolean) => holds(previous) && holds(row)
  if (gap <= maxRowGapRatio) return true
  if (gap <= SPARSE_GAP_MAX_RATIO && both(({ units }) => units.length >= SPARSE_MIN_UNITS)) return true
  if (gap <= SPARSE_GAP_MAX_RATIO && isSumOf(run, row)) return true
  if (relaxKeyValue && gap <= KV_GAP_MAX_RATIO && both(isKeyValueRow)) return true
  const pitch = median(run.slice(1).map((next, index) => run[index]!.box.y1 - next.box.y1))
  return isStrong && pitch > 0 && previous.box.y1 - row.box.y1 <= PITCH_CONT_RATIO * pitch
}

/** Amounts that end where those above them do, such as the totals of a statement, which stand a little lower. */
function isSumOf(run: readonly UnitRow[], { units }: UnitRow): boolean {
  const amounts = units.filter(isAmount)
  const endsLike = ({ box }: TextUnit): boolean =>
    run.some(row => row.units.some(other => isAmount(other) && Math.abs(other.box.x1 - box.x1) <= ABSORB_X_TOL_PT))
  return amounts.length > 1 && amounts.length >= units.length - 1 && amounts.every(endsLike)
}

/** Whether the third row stands as far below the second as others with as many pieces stand apart. */
function isWideRow([first, second, third, fourth]: (UnitRow | undefined)[]): boolean {
  const hasPieces = (row: UnitRow | undefined): row is UnitRow => row !== undefined && row.units.length >= WIDE_ROW_MIN_UNITS
  if (!hasPieces(second) || !hasPieces(third)) return false
  const pitch = second.baseline - third.baseline
  const others = [
    ...(hasPieces(first) ? [first.baseline - second.baseline] : []),
    ...(hasPieces(fourth) ? [third.baseline - fourth.baseline] : []),
  ]
  const gap = (second.box.y0 - third.box.y1) / Math.max(rectHeight(second.box), rectHeight(third.box))
  return gap <= SPARSE_GAP_MAX_RATIO && others.some(other => Math.abs(other / pitch - 1) <= SAME_PITCH)
}

/** Labels with values far from them. */
function isKeyValueRow({ units }: UnitRow): boolean {
  const em = median(units.map(unit => unit.fontSize)) || 12
  const gaps = units.slice(1).map((unit, index) => unit.box.x0 - units[index]!.box.x1)
  return gaps.length > 0 && Math.min(...gaps) >= KV_MIN_UNIT_GAP_EMS * em
}

/** A row with a label only, such as "Expenses" in a bill, between others that begin where it does. */
function isHeadingWithin(row: UnitRow, run: readonly UnitRow[], next: UnitRow | undefined): boolean {
  const before = run.findLast(isTableRow)
  const isBeside = (other: UnitRow | undefined) =>
    other !== undefined &&
    isTableRow(other) &&
    Math.abs(other.units[0]!.box.x0 - row.box.x0) <= ABSORB_X_TOL_PT &&
    row.box.x1 < other.box.x1
  if (!isBeside(before) || !isBeside(next) || !hasAmounts(before!) || !hasAmounts(next!)) return false
  // The second line of a cell stands nearer to the first, or goes on in the middle of a sentence.
  const isEven = Math.abs((run.at(-1)!.baseline - row.baseline) / (row.baseline - next!.baseline) - 1) <= SAME_PITCH
  return isEven && !GOES_ON.test(row.units[0]!.chars.map(({ text }) => text).join(''))
}

/** The further lines of a cell stand nearer to each other than the next row does. */
function isRestOfCell({ units: [rest], baseline }: UnitRow, run: readonly UnitRow[], below: readonly UnitRow[]): boolean {
  const above = run.findLast(isTableRow)!
  const next = below.find(isTableRow)
  if (!next || !hasAmounts(above) || !hasAmounts(next)) return false
  const beginsWith = (one: TextUnit, other: TextUnit) => Math.abs(one.box.x0 - other.box.x0) <= ABSORB_X_TOL_PT
  const at = above.units.findIndex(unit => beginsWith(unit, rest!))
  const isWithin = at >= 0 && rest!.box.x1 <= (above.units[at + 1]?.box.x0 ?? Infinity)
  const others = below.slice(0, below.indexOf(next))
  const last = others.at(-1)?.baseline ?? baseline
  const isNearer = last - next.baseline >= ROW_PITCH_RATIO * (run.at(-1)!.baseline - baseline)
  return isWithin && isNearer && others.every(({ units }) => beginsWith(units[0]!, rest!)) && beginsWith(above.units[0]!, next.units[0]!)
}

function hasAmounts({ units }: UnitRow): boolean {
  return units.length > 2 || isAmount(units.at(-1)!)
}

/** A cell that runs on in a line of its own. */
function rowFitsRun(row: UnitRow, run: readonly UnitRow[]): boolean {
  const span = rectUnionAll(run.map(other => other.box))
  return (
    rectWidth(row.box) <= ABSORB_MAX_WIDTH_RATIO * rectWidth(span) &&
    row.box.x0 >= span.x0 - ABSORB_X_TOL_PT &&
    row.box.x1 <= span.x1 + ABSORB_X_TOL_PT
  )
}
