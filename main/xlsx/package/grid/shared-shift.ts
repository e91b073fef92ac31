// Shared formulas under a change of rows and columns. The cells of a group follow from its anchor only as long as all of them
// move alike: a running total whose middle gets a new row does not. Those that no longer follow get formulas of their own.

import type { SharedFormula, SharedFormulas } from '../cells/shared-formulas'
import {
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

interface MovedAnchor {
  place: CellPlace
  formula: ParsedFormula
}

export class SharedGroups {
  readonly #formulas: SharedFormulas
  readonly #context: ShiftContext
  readonly #placeAfter: (place: CellPlace) => CellPlace | undefined
  readonly #movesOwnSheet: boolean
  readonly #moved = new Map<SharedFormula, MovedAnchor | undefined>()

  /** `placeAfter` tells where a cell is after the change, and nothing where its formula is gone. */
  constructor(formulas: SharedFormulas, context: ShiftContext, placeAfter: (place: CellPlace) => CellPlace | undefined) {
    this.#formulas = formulas
    this.#context = context
    this.#placeAfter = placeAfter
    this.#movesOwnSheet = context.home !== undefined && context.sheets.has(context.home)
  }

  /**
   * The formula that a cell of the group needs for itself, or undefined when it still follows from the anchor.
   * Null when it cannot be told: the cell then keeps its last result. `at` is where it stands in the text.
   */
  ownFormula(group: string, at: number, place: CellPlace, newPlace: CellPlace): string | undefined | null {
    const anchor = this.#formulas.anchorOf(group, at)
    // Formulas that name no sheet change only with their own.
    if (!anchor || (!this.#movesOwnSheet && !anchor.formula.text.includes('!'))) return undefined
    const moved = this.#movedAnchor(anchor)
    const old = translateFormula(anchor.formula, place.row - anchor.row, place.column - anchor.column)
    if (!old) return moved ? undefined : null
    const own = shiftFormula(old, this.#context)
    const followed = moved && translateFormula(moved.formula, newPlace.row - moved.place.row, newPlace.column - moved.place.column)
    return followed && refersAlike(own, followed) ? undefined : writeFormula(own)
  }

  #movedAnchor(anchor: SharedFormula): MovedAnchor | undefined {
    if (!this.#moved.has(anchor)) {
      const place = this.#placeAfter(anchor)
      this.#moved.set(anchor, place && { place, formula: shiftFormula(anchor.formula, this.#context) })
    }
    return this.#moved.get(anchor)
  }
}
