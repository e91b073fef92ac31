/*
 * Writes a sheet's qualifier before references that have none, so that they still mean its cells
 * elsewhere.
 */
import { formatSheetQualifier, parseFormula } from '../../../main/xlsx/package'

/** The same formula for a cell of another sheet. */
export function withQualifiers(formula: string, sheet: string): string {
  let out = ''
  let copiedTo = 0
  for (const reference of parseFormula(formula).references) {
    if (reference.sheet !== undefined) continue
    out += `${formula.slice(copiedTo, reference.from)}${formatSheetQualifier(sheet)}!`
    // The reference itself is copied with the next piece, or at the end.
    copiedTo = reference.from
  }
  return out + formula.slice(copiedTo)
}
