// A table as a whole, such as the one in which VLOOKUP looks: people write its name alone, files and the engine want "Fees[]".

import type { Book } from '../book/book'
import { formulaTokens } from './tokens'

export function withBrackets(formula: string, book: Book): string {
  const tables = book.workbook.sheets.flatMap(sheet => book.feature(sheet, 'tables').flatMap(({ name }) => name?.toLowerCase() ?? []))
  if (tables.length === 0) return formula
  return formulaTokens(formula)
    .filter(({ kind, from, to }) => kind === 'word' && formula[to] !== '[' && tables.includes(formula.slice(from, to).toLowerCase()))
    .reduceRight((written, { to }) => `${written.slice(0, to)}[]${written.slice(to)}`, formula)
}

export function withoutBrackets(formula: string): string {
  // Texts in quotes may say anything.
  return formula.replaceAll(/("(?:[^"]|"")*")|(?<=[\p{L}\p{N}_.])\[\]/gu, (_, text: string | undefined) => text ?? '')
}
