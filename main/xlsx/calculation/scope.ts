// What a formula, or a part of it, is calculated with.

import type { Node } from './formulas'
import type { Context } from './functions'
import type { Area, Fail, Value } from './values'

export type Names = ReadonlyMap<string, Value>

export interface Scope extends Context {
  run(node: Node): Value
  /** Runs what may call itself. */
  calling<Result>(run: () => Result): Result
  /** The same with what `LET` and `LAMBDA` name. */
  naming(names: Names): Scope
  /** The same where several results have room. */
  readonly inArrays: Scope
  readonly names: Names
  /** Undefined for a text that is no formula. */
  read(formula: string): Node | undefined
  /** Where the results of the formula in a cell lie. */
  resultsOf(cell: Area): Area | Fail
}

/** A function that does not calculate all that it is given, makes names, or answers cells instead of what they hold. */
export type Form = (given: readonly Node[], scope: Scope) => Value
