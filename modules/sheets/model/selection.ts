// What is selected on a sheet.

import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { areaAround, columnToLetters, overlaps, toA1Address } from '../../../main/xlsx/package'
import type { Place } from './steps'

export interface Selection {
  /** Where the user types. It lies in the last range. */
  active: Place
  /** One more for each that was added with Ctrl. */
  ranges: readonly CellArea[]
}

export const FIRST_CELL: Selection = cellSelection({ row: 0, column: 0 })

export function cellSelection(place: Place): Selection {
  return { active: place, ranges: [areaOf(place, place)] }
}

/** The rectangle with these two corners. */
export function areaOf(one: Place, other: Place): CellArea {
  return {
    startRow: Math.min(one.row, other.row),
    endRow: Math.max(one.row, other.row),
    startColumn: Math.min(one.column, other.column),
    endColumn: Math.max(one.column, other.column),
  }
}

export function lastRange({ ranges }: Selection): CellArea {
  return ranges.at(-1)!
}

export function isWholeRows({ startColumn, endColumn }: CellArea): boolean {
  return startColumn === 0 && endColumn === LAST_COLUMN
}

export function isWholeColumns({ startRow, endRow }: CellArea): boolean {
  return startRow === 0 && endRow === LAST_ROW
}

export function isOneCell({ startRow, endRow, startColumn, endColumn }: CellArea): boolean {
  return startRow === endRow && startColumn === endColumn
}

/** None where an area was cut down to nothing. */
export function cellCount({ startRow, endRow, startColumn, endColumn }: CellArea): number {
  return Math.max(0, endRow - startRow + 1) * Math.max(0, endColumn - startColumn + 1)
}

export function contains({ startRow, endRow, startColumn, endColumn }: CellArea, { row, column }: Place): boolean {
  return row >= startRow && row <= endRow && column >= startColumn && column <= endColumn
}

export function containsArea(area: CellArea, { startRow, endRow, startColumn, endColumn }: CellArea): boolean {
  return contains(area, { row: startRow, column: startColumn }) && contains(area, { row: endRow, column: endColumn })
}

export function isSameArea(one: CellArea, other: CellArea): boolean {
  return (
    one.startRow === other.startRow &&
    one.endRow === other.endRow &&
    one.startColumn === other.startColumn &&
    one.endColumn === other.endColumn
  )
}

export function movedArea({ startRow, endRow, startColumn, endColumn }: CellArea, rows: number, columns: number): CellArea {
  return { startRow: startRow + rows, endRow: endRow + rows, startColumn: startColumn + columns, endColumn: endColumn + columns }
}

/** As formulas write it: "B5", "B5:C9", "B:C", "5:9". */
export function areaText(area: CellArea): string {
  const { startRow, endRow, startColumn, endColumn } = area
  if (isWholeColumns(area)) return `${columnToLetters(startColumn)}:${columnToLetters(endColumn)}`
  if (isWholeRows(area)) return `${startRow + 1}:${endRow + 1}`
  const start = toA1Address(startRow, startColumn)
  return isOneCell(area) ? start : `${start}:${toA1Address(endRow, endColumn)}`
}

/** Grown so that no merged cell is cut. */
export function withMergedCells(area: CellArea, merged: readonly CellArea[]): CellArea {
  const grown = merged.reduce((now, one) => (overlaps(one, now) ? areaAround([now, one]) : now), area)
  return isSameArea(grown, area) ? area : withMergedCells(grown, merged)
}

/** The merged area that a cell belongs to, or the cell alone. */
export function cellArea(place: Place, merged: readonly CellArea[]): CellArea {
  return merged.find(area => contains(area, place)) ?? areaOf(place, place)
}

/** Whether a cell cannot be seen because it is merged into another. */
export function coveredIn(merged: readonly CellArea[]): (place: Place) => boolean {
  return place => merged.some(area => contains(area, place) && (place.row !== area.startRow || place.column !== area.startColumn))
}

/** Whether nothing beside the active cell is selected. Merged cells are one. */
export function isOnlyCell({ active, ranges }: Selection, merged: readonly CellArea[]): boolean {
  return ranges.length === 1 && isSameArea(ranges[0]!, cellArea(active, merged))
}

/**
 * Merged cells are one, whose first cell is the active one: nobody can write into the others. Where that is not selected, as in a column
 * below a title, the next cell of the selection is active.
 */
export function withWholeCell(selection: Selection, merged: readonly CellArea[]): Selection {
  const { active, ranges } = selection
  const range = lastRange(selection)
  for (let place = active; ;) {
    const area = cellArea(place, merged)
    const first = { row: area.startRow, column: area.startColumn }
    const isActive = first.row === active.row && first.column === active.column
    if (isActive && (isOneCell(area) || !isOneCell(range))) return selection
    if (contains(range, first) && !isOneCell(range)) return { active: first, ranges }
    const next = [
      { row: area.endRow + 1, column: place.column },
      { row: place.row, column: area.endColumn + 1 },
    ].find(one => contains(range, one))
    if (!next) return { active: first, ranges: [...ranges.slice(0, -1), withMergedCells(range, merged)] }
    place = next
  }
}

/** The numbers of rows or columns. */
export function placesIn(start: number, end: number): number[] {
  return Array.from({ length: end - start + 1 }, (_, index) => start + index)
}

/** From the first to the last of neighbouring rows or columns, which are in order. */
export function stretchesOf(places: readonly number[]): [from: number, to: number][] {
  const stretches: [number, number][] = []
  for (const place of places) {
    const last = stretches.at(-1)
    if (last?.[1] === place - 1) last[1] = place
    else stretches.push([place, place])
  }
  return stretches
}
