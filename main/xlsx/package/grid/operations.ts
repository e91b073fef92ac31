// What a user did to the rows, columns and merged cells of one sheet, in order. Each operation counts its positions after those
// before it.

import type { WorkbookStructuralOp } from '../../contract'
import type { ShiftingOp } from '../references/shifts'

type WithoutSheet<T> = T extends unknown ? Omit<T, 'sheetId'> : never

export type StructuralOp = WithoutSheet<WorkbookStructuralOp>
type MergeOp = Extract<StructuralOp, { range: unknown }>
/** Changes a span of rows or columns without moving anything. */
export type AttributeOp = Extract<StructuralOp, { start: number }>

export function isShifting(op: StructuralOp): op is ShiftingOp {
  return 'index' in op
}

export function isMerge(op: StructuralOp): op is MergeOp {
  return 'range' in op
}

export function isRowAttribute(op: StructuralOp): op is AttributeOp {
  return op.kind === 'set-row-size' || op.kind === 'set-rows-hidden' || op.kind === 'set-rows-outline'
}

export function isColumnAttribute(op: StructuralOp): op is AttributeOp {
  return op.kind === 'set-col-size' || op.kind === 'set-cols-hidden' || op.kind === 'set-cols-outline' || op.kind === 'set-col-style'
}
