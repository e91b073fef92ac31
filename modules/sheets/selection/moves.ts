// Where the keys lead from a cell: to its neighbour, to the edge of the data, and around in a selection.

import type { CellArea } from '../../../main/xlsx/contract'
import type { Lines } from '../grid/lines'
import type { Place } from '../model/steps'
import { areaOf, cellArea, contains, isOneCell, isSameArea, lastRange, withMergedCells, type Selection } from './selection'

export interface Ground {
  rows: Lines
  columns: Lines
  merged: readonly CellArea[]
}

export type Direction = 'up' | 'down' | 'left' | 'right'

export const STEPS: Record<Direction, { axis: 'row' | 'column'; step: 1 | -1 }> = {
  up: { axis: 'row', step: -1 },
  down: { axis: 'row', step: 1 },
  left: { axis: 'column', step: -1 },
  right: { axis: 'column', step: 1 },
}

/** The next shown cell; merged cells are one. */
export function neighbour(place: Place, direction: Direction, ground: Ground, count = 1): Place {
  const { axis, step } = STEPS[direction]
  const lines = axis === 'row' ? ground.rows : ground.columns
  const area = cellArea(place, ground.merged)
  const edge = step > 0 ? (axis === 'row' ? area.endRow : area.endColumn) : axis === 'row' ? area.startRow : area.startColumn
  const wanted = Math.min(lines.count - 1, Math.max(0, edge + step * count))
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

export function extendTo({ active, ranges }: Selection, corner: Place, { merged }: Ground): Selection {
  return { active, ranges: [...ranges.slice(0, -1), withMergedCells(areaOf(active, corner), merged)] }
}

/** Enter and Tab walk around inside a selection, from its last cell to its first. */
export function walk(selection: Selection, direction: Direction, ground: Ground): Selection {
  const { active, ranges } = selection
  const areas = ranges.length > 1 || !isOnlyCell(selection, ground) ? ranges : []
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

export function isOnlyCell({ active, ranges }: Selection, { merged }: Ground): boolean {
  return ranges.length === 1 && isSameArea(ranges[0]!, cellArea(active, merged))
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
  const filledAt = async (at: number): Promise<boolean> => isFilled({ ...from, [axis]: at })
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
  const hasAny = async (places: Iterable<Place>): Promise<boolean> => {
    for (const place of places) if (await isFilled(place)) return true
    return false
  }
  for (let isGrowing = true; isGrowing;) {
    isGrowing = false
    const { startRow, endRow, startColumn, endColumn } = area
    const rows = (column: number) => column >= 0 && column <= used.endColumn && line(startRow - 1, endRow + 1, row => ({ row, column }))
    const columns = (row: number) => row >= 0 && row <= used.endRow && line(startColumn - 1, endColumn + 1, column => ({ row, column }))
    const sides: [Iterable<Place> | false, Partial<CellArea>][] = [
      [columns(startRow - 1), { startRow: startRow - 1 }],
      [columns(endRow + 1), { endRow: endRow + 1 }],
      [rows(startColumn - 1), { startColumn: startColumn - 1 }],
      [rows(endColumn + 1), { endColumn: endColumn + 1 }],
    ]
    for (const [places, grown] of sides) {
      if (!places || !(await hasAny(places))) continue
      area = { ...area, ...grown }
      isGrowing = true
    }
  }
  return area
}

function* line(from: number, to: number, placeAt: (at: number) => Place): Generator<Place> {
  for (let at = Math.max(0, from); at <= to; at++) yield placeAt(at)
}
