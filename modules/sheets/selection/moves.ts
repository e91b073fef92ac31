// Where the keys lead from a cell: to its neighbour, to the edge of the data, and around in a selection.

import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import type { Lines } from '../grid/lines'
import type { Place } from '../model/steps'
import {
  areaOf,
  cellArea,
  contains,
  isOneCell,
  isOnlyCell,
  isWholeColumns,
  isWholeRows,
  lastRange,
  withMergedCells,
  type Selection,
} from '../model/selection'

export interface Ground {
  rows: Lines
  columns: Lines
  merged: readonly CellArea[]
}

export type Direction = 'up' | 'down' | 'left' | 'right'

const STEPS: Record<Direction, { axis: 'row' | 'column'; step: 1 | -1 }> = {
  up: { axis: 'row', step: -1 },
  down: { axis: 'row', step: 1 },
  left: { axis: 'column', step: -1 },
  right: { axis: 'column', step: 1 },
}

/** The next shown cell; merged cells are one. */
export function neighbour(place: Place, direction: Direction, ground: Ground): Place {
  const { axis, step } = STEPS[direction]
  const lines = axis === 'row' ? ground.rows : ground.columns
  const area = cellArea(place, ground.merged)
  const edge = step > 0 ? (axis === 'row' ? area.endRow : area.endColumn) : axis === 'row' ? area.startRow : area.startColumn
  const wanted = Math.min(lines.count - 1, Math.max(0, edge + step))
  const next = { ...place, [axis]: step > 0 ? lines.nextShown(wanted) : lines.previousShown(wanted) }
  const landed = cellArea(next, ground.merged)
  return isOneCell(landed) ? next : { row: landed.startRow, column: landed.startColumn }
}

/** The cell goes on to another place; the selection with it. */
export function selectOnly(place: Place, { merged }: Ground): Selection {
  const area = cellArea(place, merged)
  return { active: { row: area.startRow, column: area.startColumn }, ranges: [area] }
}

/** The corner of the last range that is farthest from the active cell: Shift moves it. */
export function freeCorner({ active, ranges }: Selection, { merged }: Ground): Place {
  const range = lastRange({ active, ranges })
  const { startRow, endRow, startColumn, endColumn } = cellArea(active, merged)
  return {
    row: range.endRow > endRow ? range.endRow : range.startRow < startRow ? range.startRow : active.row,
    column: range.endColumn > endColumn ? range.endColumn : range.startColumn < startColumn ? range.startColumn : active.column,
  }
}

/** Whole rows and columns stay whole, wherever in them the active cell is. */
export function extendTo({ active, ranges }: Selection, corner: Place, { merged }: Ground): Selection {
  const range = lastRange({ active, ranges })
  const area = {
    ...areaOf(active, corner),
    ...(isWholeColumns(range) && corner.row === LAST_ROW && { startRow: 0 }),
    ...(isWholeRows(range) && corner.column === LAST_COLUMN && { startColumn: 0 }),
  }
  return { active, ranges: [...ranges.slice(0, -1), withMergedCells(area, merged)] }
}

/** Enter and Tab walk around inside a selection, from its last cell to its first. */
export function walk(selection: Selection, direction: Direction, ground: Ground): Selection {
  const { active, ranges } = selection
  const areas = isOnlyCell(selection, ground.merged) ? [] : ranges
  if (areas.length === 0) return selectOnly(neighbour(active, direction, ground), ground)
  const { axis, step } = STEPS[direction]
  let at = areas.findLastIndex(range => contains(range, active))
  let range = areas[at]!
  let next = stepIn(active, range, axis, step, ground)
  if (!next) {
    at = (at + step + areas.length) % areas.length
    range = areas[at]!
    next = step > 0 ? { row: range.startRow, column: range.startColumn } : { row: range.endRow, column: range.endColumn }
  }
  const area = cellArea(next, ground.merged)
  // The active cell lies in the last range.
  return { active: { row: area.startRow, column: area.startColumn }, ranges: [...areas.slice(at + 1), ...areas.slice(0, at + 1)] }
}

/** Undefined beyond the range's last cell. */
function stepIn(from: Place, range: CellArea, axis: 'row' | 'column', step: 1 | -1, { merged, rows, columns }: Ground): Place | undefined {
  const across = axis === 'row' ? 'column' : 'row'
  const [start, end] = axis === 'row' ? [range.startRow, range.endRow] : [range.startColumn, range.endColumn]
  const [startAcross, endAcross] = axis === 'row' ? [range.startColumn, range.endColumn] : [range.startRow, range.endRow]
  let place = from
  for (;;) {
    place = { ...place, [axis]: place[axis] + step }
    if (place[axis] > end || place[axis] < start) {
      place = { ...place, [axis]: step > 0 ? start : end, [across]: place[across] + step }
      if (place[across] > endAcross || place[across] < startAcross) return undefined
    }
    const area = cellArea(place, merged)
    const isFirst = area.startRow === place.row && area.startColumn === place.column
    if (isFirst && !rows.isHidden(place.row) && !columns.isHidden(place.column)) return place
  }
}

/**
 * Ctrl with an arrow: the last filled cell before an empty one, or the next filled cell after empty ones, or the sheet's end.
 * `isFilled` may have to ask the file.
 */
export async function dataEdge(
  from: Place,
  direction: Direction,
  ground: Ground,
  used: CellArea,
  isFilled: (place: Place) => boolean | Promise<boolean>,
): Promise<Place> {
  const { axis, step } = STEPS[direction]
  const lines = axis === 'row' ? ground.rows : ground.columns
  const last = step > 0 ? lines.previousShown(lines.count - 1) : lines.nextShown(0)
  const lastUsed = axis === 'row' ? used.endRow : used.endColumn
  const next = (at: number): number => (step > 0 ? lines.nextShown(at + 1) : lines.previousShown(at - 1))
  const filledAt = (at: number): boolean | Promise<boolean> => isFilled({ ...from, [axis]: at })
  let at = from[axis]
  if (at === last) return from
  const runsOn = (await filledAt(at)) && (await filledAt(next(at)))
  while (at !== last) {
    const after = next(at)
    if (step > 0 && at > lastUsed) return { ...from, [axis]: last }
    const isNextFilled = await filledAt(after)
    if (runsOn && !isNextFilled) return { ...from, [axis]: at }
    at = after
    if (!runsOn && isNextFilled) return { ...from, [axis]: at }
  }
  return { ...from, [axis]: last }
}

/** The filled cells around a cell, as far as they touch each other. */
export async function dataBlock(from: Place, used: CellArea, isFilled: (place: Place) => boolean | Promise<boolean>): Promise<CellArea> {
  let area = areaOf(from, from)
  /** How far the line beyond each side was found empty: a long list would else ask for all of it at each of its rows. */
  const known = new Map<keyof CellArea, { line: number; from: number; to: number }>()
  const isEmpty = async (side: keyof CellArea, line: number, start: number, end: number): Promise<boolean> => {
    const before = known.get(side)
    for (let at = start; at <= end; at++) {
      if (before?.line === line && at >= before.from && at <= before.to) at = before.to
      else if (await isFilled(side.endsWith('Row') ? { row: line, column: at } : { row: at, column: line })) return false
    }
    known.set(side, { line, from: start, to: end })
    return true
  }
  for (let isGrowing = true; isGrowing;) {
    isGrowing = false
    for (const side of ['startRow', 'endRow', 'startColumn', 'endColumn'] as const) {
      const line = area[side] + (side.startsWith('start') ? -1 : 1)
      const [first, last] = side.endsWith('Row') ? (['startColumn', 'endColumn'] as const) : (['startRow', 'endRow'] as const)
      const isOutside = line < 0 || line > (side.endsWith('Row') ? used.endRow : used.endColumn)
      if (isOutside || (await isEmpty(side, line, Math.max(0, area[first] - 1), area[last] + 1))) continue
      area = { ...area, [side]: line }
      isGrowing = true
    }
  }
  return area
}
