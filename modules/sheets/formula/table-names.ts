// Tables in formulas. People write "Fees" for the whole of one, such as that in which VLOOKUP looks, and within a table "[@Amount]" for the cell
// of their own row. Files and the engine want "Fees[]" and "Fees[[#This Row],[Amount]]".

import { withTableNames, withoutTableNames } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { contains } from '../model/selection'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { formulaTokens } from './tokens'

/** `place`: of the cell that holds the formula. */
export function formulaInFile(formula: string, book: Book, sheet: Sheet, place: Place): string {
  const tables = book.workbook.sheets.flatMap(one => book.feature(one, 'tables').flatMap(({ name }) => name?.toLowerCase() ?? []))
  if (tables.length === 0) return formula
  const whole = formulaTokens(formula)
    .filter(({ kind, from, to }) => kind === 'word' && formula[to] !== '[' && tables.includes(formula.slice(from, to).toLowerCase()))
    .reduceRight((written, { to }) => `${written.slice(0, to)}[]${written.slice(to)}`, formula)
  return withTableNames(whole, tableAt(book, sheet, place))
}

export function formulaAsWritten(formula: string, book: Book, sheet: Sheet, place: Place): string {
  const short = withoutTableNames(formula, formula.includes('[') ? tableAt(book, sheet, place) : undefined)
  // Texts in quotes may say anything.
  return short.replaceAll(/("(?:[^"]|"")*")|(?<=[\p{L}\p{N}_.])\[\]/gu, (_, text: string | undefined) => text ?? '')
}

/** The name of the table in which the cell lies. */
export function tableAt(book: Book, sheet: Sheet, place: Place): string | undefined {
  return book.feature(sheet, 'tables').find(({ range, name }) => name !== undefined && contains(range, place))?.name
}
