// A run of rows with its columns: what may be a table.

import { median, mergeIntervals, rectCenterX, rectUnionAll, type Interval, type Rect } from '../measures'
import type { TextUnit, UnitRow } from '../records'
import { cellColumns, headedColumns } from './cell-columns'
import { STREAM_MIN_ROWS, isTableRow } from './runs'

const RUN_SPLIT_MAX_DEPTH = 2
/** White between columns. */
const VALLEY_MIN_EMS = 0.4
/** A share of a column's entries that share an edge or a centre. */
export const COL_ALIGN_MIN_ROW_RATIO = 0.6
const ALIGN_TOL_EMS = 0.4
/** A share of a column's entries that begin with a label. */
const KV_COLUMN_MIN_SHARE = 0.6
const KEY = /^[^:：]{1,40}[:：]/

/** What one row has in one column. */
export interface Entry {
  units: TextUnit[]
  box: Rect
}

export interface Candidate {
  rows: UnitRow[]
  box: Rect
  /** From left to right. */
  columns: Interval[]
  /** For each row, its entry in each column. */
  entries: (Entry | undefined)[][]
  fontSize: number
}

/** Rows whose columns do not fit are cut at their widest gap; those of a workbook also where their entries do not line up. */
export function collectCandidates(rows: readonly UnitRow[], areCells: boolean, depth = 0): Candidate[] {
  const piece = rows.slice(rows.findIndex(isTableRow), rows.findLastIndex(isTableRow) + 1)
  if (piece.length < STREAM_MIN_ROWS || !piece.some(isTableRow)) return []
  const candidate = solveColumns(piece, areCells)
  const maySplit = depth < RUN_SPLIT_MAX_DEPTH && piece.length >= 2 * STREAM_MIN_ROWS
  const isPoor = candidate && areCells && !isKeyValueGrid(candidate) && minAlignment(candidate) < COL_ALIGN_MIN_ROW_RATIO
  if (candidate && !(isPoor && maySplit)) return [candidate]
  if (!maySplit) return []
  const gaps = piece.slice(1).map((row, index) => piece[index]!.box.y0 - row.box.y1)
  const cut = gaps.indexOf(Math.max(...gaps)) + 1
  return [piece.slice(0, cut), piece.slice(cut)].flatMap(part => collectCandidates(part, areCells, depth + 1))
}

/** Nothing when all text stands in one column. */
function solveColumns(rows: UnitRow[], areCells: boolean): Candidate | undefined {
  const units = rows.flatMap(row => row.units)
  const fontSize = median(units.map(unit => unit.fontSize)) || 12
  const spans = units.map(({ box }) => ({ lo: box.x0, hi: box.x1 }))
  const columns = areCells ? cellColumns(rows, fontSize) : (headedColumns(rows) ?? mergeIntervals(spans, VALLEY_MIN_EMS * fontSize))
  if (columns.length < 2) return undefined
  const columnOf = ({ box }: TextUnit) =>
    Math.max(
      0,
      columns.findLastIndex(({ lo }) => lo <= box.x0),
    )
  const entries = rows.map(row =>
    columns.map((_, column) => {
      const own = row.units.filter(unit => columnOf(unit) === column)
      return own.length > 0 ? { units: own, box: rectUnionAll(own.map(unit => unit.box)) } : undefined
    }),
  )
  return { rows, box: rectUnionAll(units.map(unit => unit.box)), columns, entries, fontSize }
}

export function entriesOf({ entries }: Candidate, column?: number): Entry[] {
  return entries.flatMap(row => (column === undefined ? row : [row[column]]).flatMap(entry => entry ?? []))
}

/** The alignment of the column whose entries line up worst. */
export function minAlignment(candidate: Candidate): number {
  return Math.min(...candidate.columns.map((_, column) => alignmentOf(entriesOf(candidate, column), candidate.fontSize)))
}

function alignmentOf(entries: readonly Entry[], fontSize: number): number {
  if (entries.length < 2) return 1
  const shares = [({ x0 }: Rect) => x0, ({ x1 }: Rect) => x1, rectCenterX].map(positionOf => {
    const positions = entries.map(entry => positionOf(entry.box))
    const middle = median(positions)
    return positions.filter(position => Math.abs(position - middle) <= ALIGN_TOL_EMS * fontSize).length / positions.length
  })
  return Math.max(...shares)
}

/** Labels with values in every column. */
export function isKeyValueGrid(candidate: Candidate): boolean {
  return candidate.columns.every((_, column) => {
    const entries = entriesOf(candidate, column)
    return entries.length > 0 && entries.filter(entry => KEY.test(textOf(entry))).length >= KV_COLUMN_MIN_SHARE * entries.length
  })
}

function textOf({ units }: Entry): string {
  return units
    .map(unit => unit.chars.map(char => char.text).join(''))
    .join(' ')
    .trim()
}
