// An accepted candidate becomes a table.

import { isNearWhite } from '../backgrounds'
import { holdsCenterOf, intersectArea, median, rectArea, rectCenterX, rectUnionAll, rectWidth, type Interval, type Rect } from '../measures'
import type { IrTable, IrTableCell, ShapeFill, UnitRow } from '../records'
import { analyzeChars, groupIntoBlocks, isVerseStack } from '../text'
import { areAmounts, clusterUnitRows, isAmount, wordCountOf } from '../units'
import { buildStackCell } from '../zones'
import { entriesOf, type Candidate, type Entry } from './candidates'

/** A share of a cell, for its shading. */
const CELL_FILL_MIN_COVER = 0.6
/** From line to line within a cell, and from row to row against that. */
const MAX_LINE_PITCH_EMS = 1.6
const ROW_PITCH_RATIO = 1.25
const SAME_START_EMS = 0.4
/** A share of its column's width. */
const FULL_LINE_MIN = 0.75
const VERSE_COL_MIN_WORDS = 3
const VERSE_ORPHAN_PITCH_EMS = 1.9

/**
 * A row of cells for each row of text, but for the lines that only go on in some of the cells above them. A text that runs over empty cells
 * takes their room, unless `areCells`: rows of a workbook are sorted, which merged cells prevent.
 */
export function buildTable(candidate: Candidate, fills: readonly ShapeFill[], confidence: number, areCells = false): IrTable {
  return tableOfRows({ ...candidate, ...withWholeCells(candidate) }, fills, confidence, areCells)
}

export function tableOfRows(candidate: Candidate, fills: readonly ShapeFill[], confidence: number, areCells = false): IrTable {
  const { box, rows, entries } = candidate
  const xs = columnBoundaries(candidate)
  const ys = [box.y1, ...rows.slice(1).map((row, index) => (rows[index]!.box.y0 + row.box.y1) / 2), box.y0]
  const cells = entries.map((row, index) => {
    let end = 0
    return row.flatMap((entry, column): IrTableCell[] => {
      if (column < end) return []
      end = column + 1
      while (!areCells && entry && end < row.length && !row[end] && entry.box.x1 > xs[end]!) end++
      const cell = { x0: xs[column]!, y0: ys[index + 1]!, x1: xs[end]!, y1: ys[index]! }
      const fill = cellFillOf(cell, fills)
      return [{ box: cell, gridSpan: end - column, blocks: entry ? blocksOf(entry) : [], ...(fill && { fill }) }]
    })
  })
  return { kind: 'table', box, colWidthsPt: widthsOf(xs), rows: cells, confidence }
}

/** With the lines below in which a text of its last row goes on. `free` are the rows that no table has, from the top. */
export function withLastLine(candidate: Candidate, free: readonly UnitRow[]): Candidate {
  const { rows, entries, columns, fontSize } = candidate
  const last = rows.at(-1)!
  const next = free.find(row => row.baseline < last.baseline)
  const [unit] = next?.units ?? []
  if (!next || !unit || next.units.length > 1) return candidate
  const pitch = last.baseline - next.baseline
  // The other lines of a cell are no rows.
  const rowPitch = median(rows.slice(1).flatMap((row, index) => (row.units.length > 1 ? rows[index]!.baseline - row.baseline : [])))
  if (pitch > MAX_LINE_PITCH_EMS * fontSize || rowPitch < ROW_PITCH_RATIO * pitch) return candidate
  const goesOn = (entry: Entry | undefined, { lo, hi }: Interval) =>
    entry !== undefined &&
    Math.abs(entry.box.x0 - unit.box.x0) <= SAME_START_EMS * fontSize &&
    rectWidth(entry.box) >= FULL_LINE_MIN * (hi - lo) &&
    unit.box.x1 <= hi
  const column = columns.findIndex((interval, index) => goesOn(entries.at(-1)![index], interval))
  if (column < 0) return candidate
  const rest = columns.map((_, index) => (index === column ? { units: [unit], box: unit.box } : undefined))
  const longer = { ...candidate, rows: [...rows, next], entries: [...entries, rest], box: rectUnionAll([candidate.box, next.box]) }
  return withLastLine(longer, free)
}

/** A line of the row above stands nearer to it than the next row does, and begins nothing new. */
function withWholeCells({ rows, entries, fontSize }: Candidate): Pick<Candidate, 'rows' | 'entries'> {
  const joined: Pick<Candidate, 'rows' | 'entries'> = { rows: [], entries: [] }
  const pitchTo = (index: number) => (rows[index] && rows[index - 1] ? rows[index - 1]!.baseline - rows[index]!.baseline : 0)
  const countOf = (row: readonly unknown[]) => row.filter(Boolean).length
  let start = 0
  for (const [index, row] of rows.entries()) {
    const own = entries[index]!
    const above = joined.entries.at(-1)
    const pitch = pitchTo(index)
    const next = Math.max(pitchTo(index + 1), pitchTo(start))
    const isRest =
      above !== undefined &&
      pitch <= MAX_LINE_PITCH_EMS * fontSize &&
      next >= ROW_PITCH_RATIO * pitch &&
      countOf(own) < countOf(above) &&
      !own.some((entry, column) => isAmountEntry(entry) && isAmountEntry(above[column])) &&
      !areAmounts(own.flatMap(entry => entry?.units ?? [])) &&
      own.every((entry, column) => !entry || above[column])
    if (!isRest) {
      joined.rows.push(row)
      joined.entries.push(own)
      start = index
      continue
    }
    const last = joined.rows.at(-1)!
    joined.rows[joined.rows.length - 1] = { ...last, units: [...last.units, ...row.units], box: rectUnionAll([last.box, row.box]) }
    joined.entries[joined.entries.length - 1] = above.map((entry, column) => {
      const rest = own[column]
      return entry && rest ? { units: [...entry.units, ...rest.units], box: rectUnionAll([entry.box, rest.box]) } : entry
    })
  }
  return joined
}

/** Below each other, two of them are never one text. */
function isAmountEntry(entry: Entry | undefined): boolean {
  return entry !== undefined && entry.units.every(isAmount)
}

function blocksOf({ units }: Entry): IrTableCell['blocks'] {
  return groupIntoBlocks(analyzeChars(clusterUnitRows(units).flatMap(row => row.units.flatMap(unit => unit.chars))))
}

function columnBoundaries({ box, columns }: Candidate): number[] {
  return [box.x0, ...columns.slice(1).map(({ lo }, index) => (columns[index]!.hi + lo) / 2), box.x1]
}

function widthsOf(xs: readonly number[]): number[] {
  return xs.slice(1).map((x, index) => x - xs[index]!)
}

function cellFillOf(cell: Rect, fills: readonly ShapeFill[]): string | undefined {
  return fills.find(
    ({ box, color }) =>
      holdsCenterOf(box, cell) && !isNearWhite(color) && intersectArea(cell, box) >= CELL_FILL_MIN_COVER * Math.max(1, rectArea(cell)),
  )?.color
}

/** Columns of verse side by side: their lines belong together from top to bottom. */
export function isVerseColumns(candidate: Candidate): boolean {
  return candidate.columns.every((_, column) => {
    const entries = entriesOf(candidate, column)
    const words = median(entries.map(({ units }) => units.reduce((sum, unit) => sum + wordCountOf(unit), 0)))
    if (entries.length < candidate.rows.length || words < VERSE_COL_MIN_WORDS) return false
    const lines = analyzeChars(entries.flatMap(({ units }) => units.flatMap(unit => unit.chars)))
    return isVerseStack(lines.toSorted((a, b) => b.baseline - a.baseline))
  })
}

/** With the rows just above and below that have no text in some column. `free` are the rows that no table has. */
export function withVerseOrphans(candidate: Candidate, free: readonly UnitRow[]): Candidate {
  const { columns, fontSize } = candidate
  let { rows, box } = candidate
  const reach = VERSE_ORPHAN_PITCH_EMS * fontSize
  const fits = (row: UnitRow) =>
    row.units.length <= columns.length &&
    row.units.every(unit => rectCenterX(unit.box) >= box.x0 - fontSize && rectCenterX(unit.box) <= box.x1 + fontSize)
  const isNear = (row: UnitRow) => {
    const above = row.baseline - rows[0]!.baseline
    const below = rows.at(-1)!.baseline - row.baseline
    return (above > 0 && above <= reach) || (below > 0 && below <= reach)
  }
  for (let found = free.filter(row => isNear(row) && fits(row)); found.length > 0;) {
    rows = [...rows, ...found].toSorted((a, b) => b.baseline - a.baseline)
    box = rectUnionAll([box, ...found.map(row => row.box)])
    found = free.filter(row => !rows.includes(row) && isNear(row) && fits(row))
  }
  return { ...candidate, rows, box }
}

/** One row, in which each column is a cell of lines. */
export function buildVerseTable(candidate: Candidate, confidence: number): IrTable {
  const { box } = candidate
  const xs = columnBoundaries(candidate)
  const units = candidate.rows.flatMap(row => row.units)
  const cells = widthsOf(xs).map((_, column) => {
    const [x0, x1] = [xs[column]!, xs[column + 1]!]
    const end = column === xs.length - 2 ? x1 + 1 : x1
    const own = units.filter(unit => rectCenterX(unit.box) >= x0 && rectCenterX(unit.box) < end)
    return buildStackCell(own, { ...box, x0, x1 }, { allowVAlignCenter: false })
  })
  return { kind: 'table', box, colWidthsPt: widthsOf(xs), rows: [cells], confidence }
}
