// Formulas as people write them, and as files and the engine want them. People write "fees!A1" for a cell of the sheet "Fees", "Fees" for the whole
// of a table, such as that in which VLOOKUP looks, and within a table "[@Amount]" for the cell of their own row.

import {
  SheetMap,
  unknownColumn,
  formulaWords,
  renameSheetInFormula,
  unquoteSheetName,
  withTableNames,
  withoutTableNames,
} from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { contains } from '../model/selection'
import type { Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'
import { faultOf, finished, formulaTokens, type FormulaFault } from './tokens'

const SPILLED = /("(?:[^"]|"")*")|\bANCHORARRAY\(([^()]+)\)/g

interface Fault {
  fault: FormulaFault
  at: number
}

type InFile = (formula: string, sheet: Sheet, place: Place) => string

/** For the formulas of cells at these places. */
export function writingInFile(book: Book): InFile {
  const { sheets } = book.workbook
  const names = sheetNames(book.workbook)
  const tables = sheets.flatMap(sheet => book.feature(sheet, 'tables').flatMap(({ name }) => name?.toLowerCase() ?? []))
  const isWhole = (formula: string, from: number, to: number): boolean =>
    formula[to] !== '[' && tables.includes(formula.slice(from, to).toLowerCase())
  return (formula, sheet, place) => {
    const named = formula.includes('!') ? withSheetNames(formula, names) : formula
    const whole = tables.some(name => named.toLowerCase().includes(name))
      ? formulaTokens(named)
          .filter(({ kind, from, to }) => kind === 'word' && isWhole(named, from, to))
          .reduceRight((text, { to }) => `${text.slice(0, to)}[]${text.slice(to)}`, named)
      : named
    return whole.includes('[') ? withTableNames(whole, tableAt(book, sheet, place)) : whole
  }
}

export function formulaAsWritten(formula: string, book: Book, sheet: Sheet, place: Place): string {
  const spilled = formula.replaceAll(SPILLED, (all, text: string | undefined, cell: string) => (text === undefined ? `${cell}#` : all))
  if (!spilled.includes('[')) return spilled
  // Texts in quotes may say anything.
  return withoutTableNames(spilled, tableAt(book, sheet, place)).replaceAll(
    /("(?:[^"]|"")*")|(?<=[\p{L}\p{N}_.])\[\]/gu,
    (_, text: string | undefined) => text ?? '',
  )
}

/** A formula that is entered, typed or not: with the brackets that it lacks, or with what keeps it from being one. */
export function readFormula(text: string, book: Book, sheet: Sheet, place: Place): { formula: string; fault?: Fault } {
  const formula = finished(text)
  const fault = faultOf(formula) ?? sheetFault(formula, book.workbook) ?? columnFault(formula, book, sheet, place)
  return { formula, ...(fault && { fault }) }
}

/** A table or a column that is not there, or "[@Amount]" outside of any table: such a file would be a damaged one, too. */
function columnFault(formula: string, book: Book, sheet: Sheet, place: Place): Fault | undefined {
  if (!formula.includes('[')) return undefined
  const tables = book.workbook.sheets.flatMap(one => book.feature(one, 'tables'))
  const known = new Map(tables.flatMap(({ name, columns = [] }) => (name === undefined ? [] : [[name.toLowerCase(), columns] as const])))
  const unknown = unknownColumn(formula, known, tableAt(book, sheet, place))
  return unknown && { fault: 'column-unknown', at: unknown.from }
}

/** Cells of a sheet that is not there, or of another file by its name: other programs would take the whole workbook for a damaged one. */
export function sheetFault(formula: string, workbook: Workbook): Fault | undefined {
  const unknown = formula.includes('!') ? unknownSheets(formula, sheetNames(workbook)) : []
  return unknown[0] && { fault: 'sheet-unknown', at: unknown[0].from }
}

/** As the sheets are called; what names none of them says so. */
function withSheetNames(formula: string, names: SheetMap<string>): string {
  const known = unknownSheets(formula, names).reduceRight((text, { from, to }) => `${text.slice(0, from)}#REF!${text.slice(to)}`, formula)
  return renameSheetInFormula(known, names)
}

function sheetNames({ sheets }: Workbook): SheetMap<string> {
  return new SheetMap(sheets.map(({ name }) => [name, name]))
}

function unknownSheets(formula: string, names: SheetMap<string>): { from: number; to: number }[] {
  return Array.from(formulaWords(formula)).flatMap(({ kind, from, to }) => {
    const text = formula.slice(from, to)
    if (kind === 'sheet') {
      const areKnown = unquoteSheetName(text.slice(0, -1))
        .split(':')
        .every(name => names.has(name))
      return areKnown ? [] : { from, to }
    }
    // Files number the others that they read.
    const isNamed = kind === 'foreign' && /^'?(?:\[(?!\d+\])|[^'[#][^[#]*\[)/.test(text)
    return isNamed ? { from, to } : []
  })
}

/** The name of the table in which the cell lies. */
function tableAt(book: Book, sheet: Sheet, place: Place): string | undefined {
  return book.feature(sheet, 'tables').find(({ range, name }) => name !== undefined && contains(range, place))?.name
}
