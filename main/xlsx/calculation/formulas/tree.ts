// A formula as a tree. Formulas that say the same of their own surroundings share one, so cells without "$" are told from the formula's
// own cell.

import type { Scalar } from '../values'

export type Node =
  | { kind: 'constant'; value: Scalar }
  | Reference
  | TableReference
  | { kind: 'name'; name: string; sheet?: string }
  | { kind: 'call'; name: string; given: readonly Node[] }
  /** What `LAMBDA` has made, called at once. */
  | { kind: 'invocation'; made: Node; given: readonly Node[] }
  | { kind: 'operation'; sign: string; left: Node; right: Node }
  | { kind: 'negation' | 'percent'; of: Node }
  /** "@", which wants one value. */
  | { kind: 'single'; of: Node }
  /** "#", which wants all results of a formula. */
  | { kind: 'results'; of: Node }
  | { kind: 'list'; rows: readonly (readonly Node[])[] }
  | { kind: 'areas'; parts: readonly Node[] }

export interface Reference {
  kind: 'reference'
  /** As formulas name it, in small letters: "jan:mar" are several. */
  sheet?: string
  startRow: number
  startColumn: number
  endRow: number
  endColumn: number
  /** Which of `RELATIVE` are told from the formula's own cell. */
  relative: number
}

/** `Sales[[#Totals],[Price]]`. Without a name it is the table around the formula. */
export interface TableReference {
  kind: 'table'
  name?: string
  /** In small letters: "#totals", and "#this row" for "@". */
  items: readonly string[]
  columns: readonly string[]
}

export const RELATIVE = { startRow: 1, startColumn: 2, endRow: 4, endColumn: 8 }

/** An argument that is left out between its commas. */
export const NOTHING: Node = { kind: 'constant', value: null }

export class UnreadableFormula extends Error {}
