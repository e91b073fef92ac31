// Texts that belong together from side to side: terms and their definitions, a contract in two languages, parties and their roles. As
// columns of a page they would be read from top to bottom, and as lines they would run together.

import { intersectArea, median, mergeIntervals, rectCenterX, rectUnionAll, rectWidth, type Interval, type Rect } from '../measures'
import type { IrTable, IrTableCell, TextUnit, UnitRow } from '../records'
import { spaceTexts } from '../spacing'
import { analyzeChars, groupIntoBlocks } from '../text'
import { areAmounts, clusterUnitRows, lineBoxOf, wordCountOf } from '../units'
import { findStretches, type Stretch } from './stretches'

/** A multiple of the usual distance from line to line, where a text begins. */
const START_PITCH_RATIO = 1.25
/** The distance of lines within a paragraph. */
const MAX_PITCH_EMS = 1.7
/** A share of its column's width, for the last line of a text. */
const ENDED_EARLY_RATIO = 0.9
/** A share of all places where a text begins below another: those where the texts beside it do too. */
const SHARED_STARTS_MIN = 0.7
/** What letters take up of a line, in ems. */
const INK_EMS = 0.9
const PROSE_MIN_WORDS = 4
const PROSE_MIN_LINES = 3
const PROSE_MIN_ROWS = 3
/** With a text of several lines. */
const LONG_MIN_ROWS = 3
/** Without other rows to prove it, only a few short lines side by side. */
const SINGLE_MAX_LINES = 8
const SINGLE_GAP_MIN_EMS = 3
/** Texts side by side may have lines of their own heights. */
const NEAR_ROWS = 3
const SAME_EDGE_PT = 1.5
const PADDING_PT = 5.4
const CONFIDENCE = 0.9

/** What one row of the table has in each of its columns. */
type Cells = TextUnit[][]

/** With `isDrawnByCell` only texts that the page draws one cell after the other. */
export function detectParallelTexts(
  units: TextUnit[],
  claimedBoxes: readonly Rect[],
  { isDrawnByCell = false } = {},
): { tables: IrTable[]; remainingUnits: TextUnit[] } {
  const taken = new Set<TextUnit>()
  const tables: IrTable[] = []
  const allRows = clusterUnitRows(units)
  const pageLeft = Math.min(...units.map(unit => unit.box.x0))
  for (const { rows, gutters } of findStretches(allRows)) {
    const columns = splitAt(
      rows.flatMap(row => row.units),
      gutters,
    )
    const pitch = usualPitch(columns)
    const drawn = drawnRowsOf(columns)
    if (isDrawnByCell && !drawn) continue
    const parted = drawn ?? tableRowsOf(rows, gutters, pitch)
    const whole = columns.map((_, column) => parted.flatMap(row => row[column]!))
    const found = drawn || areRows(parted, pitch) ? parted : isSingleRow(whole, gutters) ? [whole] : []
    const own = found.flat(2)
    const box = own.length > 0 ? lineBoxOf(own) : undefined
    if (!box || claimedBoxes.some(claimed => intersectArea(claimed, box) > 0) || isCutOut(found, allRows, pitch)) continue
    tables.push(tableOf(found, gutters, box, pageLeft))
    for (const unit of own) taken.add(unit)
  }
  return { tables, remainingUnits: units.filter(unit => !taken.has(unit)) }
}

/** A few short lines on each side, as in the head of a gazette, when something else shows that they belong together. */
export function rowOfTexts(units: readonly TextUnit[]): IrTable | undefined {
  const spans = mergeIntervals(units.map(({ box }) => ({ lo: box.x0, hi: box.x1 })))
  const gutters = spans.slice(1).map(({ lo }, index) => ({ lo: spans[index]!.hi, hi: lo }))
  const row = splitAt(units, gutters)
  return gutters.length > 0 && areFewLines(row, gutters) ? tableOf([row], gutters, lineBoxOf(units), spans[0]!.lo) : undefined
}

function splitAt(units: readonly TextUnit[], gutters: Stretch['gutters']): Cells {
  const columns: Cells = [[], ...gutters.map(() => [])]
  for (const unit of units) columns[gutters.filter(({ lo, hi }) => (lo + hi) / 2 < rectCenterX(unit.box)).length]!.push(unit)
  return columns
}

/** From line to line within a column. */
function usualPitch(columns: Cells): number {
  const pitches = columns.flatMap(pitchesOf).toSorted((a, b) => a - b)
  const em = median(columns.flat().map(unit => unit.fontSize))
  return Math.min(pitches[Math.floor(pitches.length / 4)] ?? Infinity, MAX_PITCH_EMS * em)
}

function pitchesOf(units: readonly TextUnit[]): number[] {
  const baselines = [...new Set(units.map(unit => unit.baseline))].toSorted((a, b) => b - a)
  return baselines.slice(1).map((baseline, index) => baselines[index]! - baseline)
}

/**
 * A table is drawn cell by cell, and a page of columns column by column: where the pen comes back to the first column again and again, that
 * is a row. Where it goes from line to line over all columns, that tells nothing.
 */
function drawnRowsOf(columns: Cells): Cells[] | undefined {
  const units = columns.flatMap((cells, column) => cells.map(unit => ({ unit, column })))
  const rows: Cells[] = []
  let last = Infinity
  for (const { unit, column } of units.toSorted((a, b) => a.unit.lineIndex - b.unit.lineIndex || a.column - b.column)) {
    if (column < last) rows.push(columns.map(() => []))
    rows.at(-1)![column]!.push(unit)
    last = column
  }
  const own = rows.slice(0, rows.findLastIndex(isShared) + 1)
  const areApart = own.slice(1).every((row, index) => {
    const [above, below] = [own[index]!, row].map(cells => cells.flat().map(unit => unit.baseline)) as [number[], number[]]
    return Math.max(...below) < Math.min(...above)
  })
  const isTable = own.filter(isShared).length >= Math.max(PROSE_MIN_ROWS, SHARED_STARTS_MIN * own.length)
  const isLong = own.filter(row => isShared(row) && row.some(cell => cell.length > 1)).length >= LONG_MIN_ROWS
  return areApart && isTable && isLong && columns.filter(isProse).length > 1 ? own : undefined
}

/** Without the rows at the end that have text on one side only: those are ordinary paragraphs. */
function tableRowsOf(rows: readonly UnitRow[], gutters: Stretch['gutters'], pitch: number): Cells[] {
  const groups: TextUnit[][] = []
  let bottom = Infinity
  for (const [index, row] of rows.entries()) {
    const em = Math.max(...row.units.map(unit => unit.fontSize))
    const isApart = bottom - row.box.y1 >= START_PITCH_RATIO * pitch - INK_EMS * em
    if (groups.length > 0 && !isApart && !areAmounts(row.units) && !fillsGap(row, rows[index - 1]!, gutters))
      groups.at(-1)!.push(...row.units)
    else groups.push([...row.units])
    bottom = Math.min(bottom, row.box.y0)
  }
  const cells = groups.map(group => splitAt(group, gutters))
  return cells.slice(0, cells.findLastIndex(isShared) + 1)
}

/** A text begins beside another, in a column that had none in the line above. */
function fillsGap(row: UnitRow, above: UnitRow, gutters: Stretch['gutters']): boolean {
  const [own, previous] = [splitAt(row.units, gutters), splitAt(above.units, gutters)]
  return isShared(own) && own.some((units, column) => units.length > 0 && previous[column]!.length === 0)
}

function isShared(row: Cells): boolean {
  return row.filter(units => units.length > 0).length > 1
}

function areRows(rows: readonly Cells[], pitch: number): boolean {
  if (rows.length < 2) return false
  const columns = rows[0]!.map((_, column) => rows.map(row => row[column]!))
  const shared = rows.filter(isShared).length
  if (columns.every(cells => isProse(cells.flat())) && shared < PROSE_MIN_ROWS) return false
  return shared >= SHARED_STARTS_MIN * rows.length && sharedStarts(columns, pitch) >= SHARED_STARTS_MIN
}

function isProse(units: readonly TextUnit[]): boolean {
  return units.length >= PROSE_MIN_LINES && median(units.map(wordCountOf)) >= PROSE_MIN_WORDS
}

/** In the columns of a page texts begin anywhere: within a cell, and where a row cuts another text in two. */
function sharedStarts(columns: readonly Cells[], pitch: number): number {
  let all = 0
  let shared = 0
  const areProse = columns.every(cells => isProse(cells.flat()))
  for (const cells of columns) {
    const { x0, x1 } = rectUnionAll(cells.flat().map(unit => unit.box))
    const isApart = (above: TextUnit, unit: TextUnit) => above.baseline - unit.baseline > START_PITCH_RATIO * pitch
    const endedEarly = ({ box }: TextUnit) => box.x1 - x0 <= ENDED_EARLY_RATIO * (x1 - x0)
    let last: TextUnit | undefined
    for (const units of cells.filter(({ length }) => length > 0)) {
      const isStart = last && (isApart(last, units[0]!) || endedEarly(last))
      const inside = units.slice(1).filter((unit, index) => isApart(units[index]!, unit) || (areProse && endedEarly(units[index]!)))
      all += (last ? 1 : 0) + inside.length
      shared += isStart ? 1 : 0
      last = units.at(-1)
    }
  }
  return all === 0 ? 0 : shared / all
}

/** Whether one of the texts begins above the table or goes on below it. */
function isCutOut(rows: readonly Cells[], allRows: readonly UnitRow[], pitch: number): boolean {
  const [first, last] = [rows[0]!, rows.at(-1)!].map(row => new Set(row.flat())) as [Set<TextUnit>, Set<TextUnit>]
  const from = allRows.findIndex(row => row.units.some(unit => first.has(unit)))
  const to = allRows.findLastIndex(row => row.units.some(unit => last.has(unit))) + 1
  const unitsOf = (near: readonly UnitRow[]) => near.flatMap(row => row.units)
  const above = unitsOf(allRows.slice(Math.max(0, from - NEAR_ROWS), from))
  const below = unitsOf(allRows.slice(to, to + NEAR_ROWS))
  return rows[0]!.some((_, column) => {
    const units = rows.flatMap(row => row[column]!)
    if (units.length === 0) return false
    const { x0, x1 } = rectUnionAll(units.map(unit => unit.box))
    const isFull = ({ box }: TextUnit) => box.x1 - x0 > ENDED_EARLY_RATIO * (x1 - x0)
    const goesOn = (unit: TextUnit, next: TextUnit) =>
      unit.baseline - next.baseline <= START_PITCH_RATIO * pitch && Math.abs(unit.box.x0 - next.box.x0) < unit.fontSize && isFull(unit)
    const [top, bottom] = [units[0]!, units.at(-1)!]
    return above.some(unit => goesOn(unit, top)) || below.some(unit => goesOn(bottom, unit))
  })
}

function isSingleRow(row: Cells, gutters: readonly Interval[]): boolean {
  return isShared(row) && !row.some(isProse) && areFewLines(row, gutters)
}

function areFewLines(row: Cells, gutters: readonly Interval[]): boolean {
  const em = Math.max(0, ...row.flat().map(unit => unit.fontSize))
  return row.every(units => units.length <= SINGLE_MAX_LINES) && gutters.every(({ lo, hi }) => hi - lo >= SINGLE_GAP_MIN_EMS * em)
}

function tableOf(rows: readonly Cells[], gutters: readonly Interval[], box: Rect, pageLeft: number): IrTable {
  const texts = rows[0]!.map((_, column) => rows.flatMap(row => row[column]!))
  const aligns = texts.map((units, column) => alignOf(units, column > 0 && column === gutters.length))
  // Text from the left begins at the edge of its cell; other text gets the white beside it.
  const between = gutters.map(({ lo, hi }, index) =>
    aligns[index + 1] === 'left' ? Math.max((lo + hi) / 2, hi - PADDING_PT) : (lo + hi) / 2,
  )
  // Such lines would wrap in a column as wide as the longest of them.
  const spare = aligns[0] === 'left' ? 0 : Math.min(box.x0 - pageLeft, (gutters[0]!.hi - gutters[0]!.lo) / 2)
  const xs = [box.x0 - spare, ...between, box.x1]
  const tops = rows.map(row => lineBoxOf(row.flat()).y1)
  const cells = rows.map((row, index) =>
    row.map((units, column): IrTableCell => {
      const cell = { x0: xs[column]!, x1: xs[column + 1]!, y0: tops[index + 1] ?? box.y0, y1: tops[index]! }
      const textBox = rectUnionAll(texts[column]!.map(unit => unit.box))
      return { box: cell, gridSpan: 1, blocks: blocksOf(units, textBox, aligns[column]!, rows.length === 1) }
    }),
  )
  return {
    kind: 'table',
    box: { ...box, x0: xs[0]! },
    colWidthsPt: cells[0]!.map(cell => rectWidth(cell.box)),
    rows: cells,
    confidence: CONFIDENCE,
  }
}

/** A single line in the last column ends where the text of the page does. */
function alignOf(units: readonly TextUnit[], isLast: boolean): 'left' | 'center' | 'right' {
  const isEven = (edgeOf: (box: Rect) => number) => {
    const edges = units.map(unit => edgeOf(unit.box))
    return Math.max(...edges) - Math.min(...edges) <= SAME_EDGE_PT
  }
  if (units.length === 1) return isLast ? 'right' : 'left'
  if (isEven(box => box.x0)) return 'left'
  return isEven(box => box.x1) ? 'right' : isEven(rectCenterX) ? 'center' : 'left'
}

function blocksOf(
  units: readonly TextUnit[],
  { x0, x1 }: Rect,
  align: 'left' | 'center' | 'right',
  isSingleRow: boolean,
): IrTableCell['blocks'] {
  const rows = clusterUnitRows(units).map(row => row.units)
  // Lines that are centred or end alike were never wrapped, and those of an address neither.
  const texts = align === 'left' && !isSingleRow ? [rows.flat()] : rows
  const edges = { bodyLeft: x0, bodyRight: x1 }
  const blocks = texts.flatMap(text => groupIntoBlocks(analyzeChars(text.flatMap(unit => unit.chars)), edges))
  if (align !== 'left') for (const block of blocks) block.align = align
  spaceTexts(blocks)
  return blocks
}
