// A formula of a cell, and how far it is with its results.

import type { CellArea } from '../../contract'
import type { Home, Node } from '../formulas'
import type { Scalar } from '../values'

export interface CellPlace {
  sheet: number
  row: number
  column: number
}

export interface Formula extends CellPlace {
  /** Without "=". Of the file's formulas it is what the file has, whatever has moved since. */
  readonly text: string
  /** The cell in which it said that, if it stands in another by now. */
  written?: Home
  /** The formula's tree, and its cell, from before cells moved for the last time. */
  last?: Home & { tree: Node }
  /**
   * `cell`: one result. `area`: an older array formula, which fills the cells that it was entered into. `spill`: as many cells as it has
   * results.
   */
  readonly kind: 'cell' | 'area' | 'spill'
  /** What the file has as its result: it stays where nobody here knows a function. */
  readonly stored?: Scalar
  /** By the user of the program, and not by whoever made the file. */
  readonly isTyped?: boolean
  /** Null for one that cannot be read, undefined until somebody has tried. */
  tree?: Node | null
  /** Where its results lie. */
  area: CellArea
  /** `waiting`: it is being calculated, and needs itself when somebody asks for it. `gone`: it is in no cell any more. */
  state: 'stale' | 'waiting' | 'done' | 'gone'
  /** Which of `MARKS` are true of its results. */
  marks: number
  isCircular?: boolean
  /** What nobody here knows of it. */
  lack?: string
}

export const MARKS = {
  /** The result changes by itself. */
  volatile: 1,
  /** The result is the one that the file has stored. */
  kept: 2,
  /** The formula uses such a result. */
  unsure: 4,
}

export function* placesIn({ sheet, area }: Pick<Formula, 'sheet' | 'area'>): Generator<CellPlace> {
  for (let { startRow: row } = area; row <= area.endRow; row++)
    for (let { startColumn: column } = area; column <= area.endColumn; column++) yield { sheet, row, column }
}

export function cellArea(row: number, column: number): CellArea {
  return { startRow: row, startColumn: column, endRow: row, endColumn: column }
}
