// Rows and columns that are inserted, removed or moved, and what becomes of a position or a span.

import { LAST_COLUMN, LAST_ROW } from '../../contract'
import { RefusedError } from '../refused-error'

/** Refuses a change of rows or columns. Nothing of the save is written. */
export class StructuralShiftError extends RefusedError {}

/** What names removed cells, or lies half in moved rows, no save takes: until the change is taken back, the old one stays. */
export function unlessRefused<T>(old: T, follow: () => T): T {
  try {
    return follow()
  } catch (error) {
    if (error instanceof StructuralShiftError) return old
    throw error
  }
}

export type Axis = 'row' | 'column'

export type ShiftingOp =
  | { kind: 'insert-rows' | 'remove-rows' | 'insert-cols' | 'remove-cols'; index: number; count: number }
  | { kind: 'move-rows'; index: number; count: number; before: number }

interface Span {
  start: number
  end: number
}

/** A move exchanges two blocks, `first` right above `second`. Spans include their end. */
export type Shift =
  | { kind: 'insert'; boundary: number; count: number }
  | { kind: 'remove'; deleted: Span }
  | { kind: 'swap'; first: Span; second: Span }

/** All shifts of one sheet, in their order. Those of one axis do not touch the other. */
export interface SheetShifts {
  row: readonly Shift[]
  column: readonly Shift[]
}

export const LAST_INDEX = { row: LAST_ROW, column: LAST_COLUMN } as const

export function axisOf(kind: ShiftingOp['kind']): Axis {
  return kind === 'insert-cols' || kind === 'remove-cols' ? 'column' : 'row'
}

export function toShift(op: ShiftingOp): Shift {
  const block = { start: op.index, end: op.index + op.count - 1 }
  if (op.kind === 'insert-rows' || op.kind === 'insert-cols') return { kind: 'insert', boundary: op.index, count: op.count }
  if (op.kind !== 'move-rows') return { kind: 'remove', deleted: block }
  if (op.before >= op.index && op.before <= op.index + op.count) {
    throw new StructuralShiftError('A row move has a target inside the moved block — aborted.')
  }
  return op.before > op.index
    ? { kind: 'swap', first: block, second: { start: block.end + 1, end: op.before - 1 } }
    : { kind: 'swap', first: { start: op.before, end: op.index - 1 }, second: block }
}

export function toSheetShifts(ops: readonly ShiftingOp[]): SheetShifts {
  const shifts = { row: [] as Shift[], column: [] as Shift[] }
  for (const op of ops) shifts[axisOf(op.kind)].push(toShift(op))
  return shifts
}

/** Null when the position is removed. Positions may leave the sheet on the way; the caller looks at where they end. */
export function movePosition(position: number, shifts: readonly Shift[]): number | null {
  let at = position
  for (const shift of shifts) {
    if (shift.kind === 'insert') {
      if (at >= shift.boundary) at += shift.count
    } else if (shift.kind === 'remove') {
      if (isWithin(at, shift.deleted)) return null
      if (at > shift.deleted.end) at -= lengthOf(shift.deleted)
    } else if (isWithin(at, shift.first)) at += lengthOf(shift.second)
    else if (isWithin(at, shift.second)) at -= lengthOf(shift.first)
  }
  return at
}

/** Like movePosition, but a removed position ends up at the edge of what is left. */
export function clampedPosition(position: number, shift: Shift): number {
  return movePosition(position, [shift]) ?? (shift.kind === 'remove' ? shift.deleted.start : position)
}

/**
 * Null when nothing is left of the span. It grows with what is inserted inside, and shrinks by what is removed.
 * A move that would tear it apart is refused.
 */
export function moveRange(start: number, end: number, shifts: readonly Shift[], last: number): Span | null {
  // All rows are all rows, whatever is inserted or removed: "A1:A1048576" is another way to write "A:A".
  if (start === 0 && end === last) return { start, end }
  let span = { start, end }
  for (const shift of shifts) {
    if (shift.kind === 'insert') span = { start: pushed(span.start, shift), end: pushed(span.end, shift) }
    else if (shift.kind === 'remove') span = withoutDeleted(span, shift.deleted)
    else span = swapped(span, shift)
    if (span.start > span.end) return null
  }
  // A range down to the last row is pushed beyond it by every insertion. Readers refuse files with such ranges.
  return span.start > last ? null : { start: span.start, end: Math.min(span.end, last) }
}

function pushed(position: number, { boundary, count }: Shift & { kind: 'insert' }): number {
  return position >= boundary ? position + count : position
}

function withoutDeleted({ start, end }: Span, deleted: Span): Span {
  const count = lengthOf(deleted)
  return {
    start: start > deleted.end ? start - count : Math.min(start, deleted.start),
    end: end > deleted.end ? end - count : Math.min(end, deleted.start - 1),
  }
}

function swapped(span: Span, { first, second }: Shift & { kind: 'swap' }): Span {
  const { start, end } = span
  const isOutside = end < first.start || start > second.end
  const coversBoth = start <= first.start && end >= second.end
  if (isOutside || coversBoth) return span
  if (start >= first.start && end <= first.end) return { start: start + lengthOf(second), end: end + lengthOf(second) }
  if (start >= second.start && end <= second.end) return { start: start - lengthOf(first), end: end - lengthOf(first) }
  throw new StructuralShiftError('A range partially overlaps the moved rows — the move cannot be saved.', { code: 'range-torn' })
}

function isWithin(position: number, span: Span): boolean {
  return position >= span.start && position <= span.end
}

function lengthOf(span: Span): number {
  return span.end - span.start + 1
}
