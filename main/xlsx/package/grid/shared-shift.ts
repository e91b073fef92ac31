// Shared formulas under a change of rows and columns. The cells of a group follow from its anchor only as long as all of them
// move alike: a running total whose middle gets a new row does not. Those that no longer follow get formulas of their own.

import {
  parseFormula,
  refersAlike,
  shiftFormula,
  translateFormula,
  writeFormula,
  type ParsedFormula,
  type ShiftContext,
} from '../references/formula-references'

export interface CellPlace {
  row: number
  column: number
}

interface Anchor {
  place: CellPlace
  formula: ParsedFormula
  /** After the change. Undefined when the anchor's cell is removed. */
  moved?: { place: CellPlace; formula: ParsedFormula }
}

export class SharedGroups {
  readonly #context: ShiftContext
  readonly #anchors = new Map<string, Anchor>()

  constructor(context: ShiftContext) {
    this.#context = context
  }

  /** Answers the anchor's new formula, or undefined when its cell is removed. */
  addAnchor(group: string, text: string, place: CellPlace, newPlace: CellPlace | undefined): string | undefined {
    const formula = parseFormula(text)
    const moved = newPlace && { place: newPlace, formula: shiftFormula(formula, this.#context) }
    this.#anchors.set(group, { place, formula, moved })
    return moved && writeFormula(moved.formula)
  }

  /** The number of a group may be used again, for formulas that do not change. */
  forget(group: string): void {
    this.#anchors.delete(group)
  }

  /**
   * The formula that a cell of the group needs for itself, or undefined when it still follows from the anchor.
   * Null when it cannot be told: the cell then keeps its last result.
   */
  ownFormula(group: string, place: CellPlace, newPlace: CellPlace): string | undefined | null {
    const anchor = this.#anchors.get(group)
    if (!anchor) return undefined
    const old = translateFormula(anchor.formula, place.row - anchor.place.row, place.column - anchor.place.column)
    if (!old) return anchor.moved ? undefined : null
    const own = shiftFormula(old, this.#context)
    const { moved } = anchor
    const followed = moved && translateFormula(moved.formula, newPlace.row - moved.place.row, newPlace.column - moved.place.column)
    return followed && refersAlike(own, followed) ? undefined : writeFormula(own)
  }
}
