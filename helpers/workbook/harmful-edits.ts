// Some formulas that the user writes break the engine down, such as EDATE with a billion months. The one that was new is taken for the
// culprit and answered with an error from then on, so that all others are still calculated.

import type { SidecarRecalcEdit } from '../../main/xlsx/contract'

const ERROR = '#NUM!'

export class HarmfulEdits {
  readonly #harmful = new Set<string>()
  /** Those that were there when all went well. */
  #harmless = new Set<string>()
  /** Taken for the culprit, until all goes well without it. */
  #suspect: string | undefined

  without(edits: readonly SidecarRecalcEdit[]): SidecarRecalcEdit[] {
    return edits.map(edit => (this.#harmful.has(keyOf(edit)) ? { ...edit, input: ERROR } : edit))
  }

  allWentWell(edits: readonly SidecarRecalcEdit[]): void {
    this.#suspect = undefined
    this.#harmless = new Set(edits.filter(isFormula).map(edit => keyOf(edit)))
  }

  /** Whether it is worth another try. False when nobody can tell which formula it was, or when it goes no better without it. */
  blame(edits: readonly SidecarRecalcEdit[]): boolean {
    const [fresh, ...more] = edits.filter(edit => isFormula(edit) && !this.#harmless.has(keyOf(edit)))
    if (this.#suspect !== undefined) this.#harmful.delete(this.#suspect)
    this.#suspect = this.#suspect === undefined && fresh && more.length === 0 ? keyOf(fresh) : undefined
    if (this.#suspect !== undefined) this.#harmful.add(this.#suspect)
    return this.#suspect !== undefined
  }
}

function isFormula({ input }: SidecarRecalcEdit): boolean {
  return input.startsWith('=')
}

function keyOf({ sheet, row, column, input }: SidecarRecalcEdit): string {
  return JSON.stringify([sheet, row, column, input])
}
