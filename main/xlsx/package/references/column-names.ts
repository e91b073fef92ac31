// Columns of tables that formulas name. Files say "Fees[Amount]" and "Fees[[#This Row],[Amount]]"; people who write within the table leave its
// name out, and mean their own row by "@": "[@Amount]*2".

import { LONGEST_COLUMN_NAME } from '../../contract'
import { formulaWords } from './formula-text'

/** New names by old ones, by the names of their tables. Tables and old names in small letters. */
export type ColumnRenames = ReadonlyMap<string, ReadonlyMap<string, string>>

/** Within brackets of its own, any name will do. */
const NEEDS_BRACKETS = /[^\p{L}\p{N}_ ]/u
const OWN_ROW = /^\s*(?:\[\s*#this row\s*\]\s*[,;]\s*(?=\[)|#this row\s*$)/i
/** One name, without a blank or any other sign: only then people leave its brackets out behind "@". */
const SIMPLE_NAME = /^\[([\p{L}\p{N}_]+)\]$/u

/** `ownTable`: the one around the cell of the formula. What stands without a name outside of any table names nothing, and stays. */
export function withTableNames(formula: string, ownTable: string | undefined): string {
  return rewriteColumns(formula, (table = ownTable, named) => (table === undefined ? undefined : `${table}[${inFile(named)}]`))
}

/** As it is written within that table. */
export function withoutTableNames(formula: string, ownTable: string | undefined): string {
  return rewriteColumns(formula, (table, named) => {
    const isOwn = named !== '' && table !== undefined && table.toLowerCase() === ownTable?.toLowerCase()
    return `${isOwn ? '' : (table ?? '')}[${asWritten(named)}]`
  })
}

/**
 * What the columns are called under these headers: each gets a name of its own. Those that are as they were keep theirs, and blanks around a
 * name do not tell it from another.
 */
export function columnNamesFor(headers: readonly string[], old: readonly string[]): string[] {
  const keyOf = (text: string): string => text.trim().toLowerCase()
  const texts = headers.map(text => text.slice(0, LONGEST_COLUMN_NAME))
  const taken = new Set(texts.filter((text, at) => text === old[at]).map(keyOf))
  const freeName = (word: string, number: number): string => {
    const name = word.slice(0, LONGEST_COLUMN_NAME - String(number).length) + String(number)
    return taken.has(keyOf(name)) ? freeName(word, number + 1) : name
  }
  return texts.map((text, at) => {
    if (text === old[at] && keyOf(text) !== '') return text
    const name = keyOf(text) === '' ? freeName('Column', 1) : taken.has(keyOf(text)) ? freeName(text, 2) : text
    taken.add(keyOf(name))
    return name
  })
}

/** `own`: new names in the table around the formula, which may go without that table's name. */
export function renameColumnsInFormula(formula: string, renames: ColumnRenames, own?: ReadonlyMap<string, string>): string {
  return rewriteColumns(formula, (table, named) => {
    const columns = table === undefined ? own : renames.get(table.toLowerCase())
    return columns && `${table ?? ''}[${renamedIn(named, columns)}]`
  })
}

/** The same text for formulas that differ only in the columns that they name. */
export function withoutColumns(formula: string): string {
  return rewriteColumns(formula, () => '[]')
}

/** `write` gets the name of the table, if there is one, and what stands in the brackets. What it does not answer stays. */
function rewriteColumns(formula: string, write: (table: string | undefined, named: string) => string | undefined): string {
  if (!formula.includes('[')) return formula
  let written = ''
  let done = 0
  let word = { from: 0, to: -1 }
  for (const { kind, from, to } of formulaWords(formula, true)) {
    if (kind === 'word') word = { from, to }
    if (kind !== 'columns' || formula[to - 1] !== ']') continue
    const hasTable = word.to === from
    const text = write(hasTable ? formula.slice(word.from, from) : undefined, formula.slice(from + 1, to - 1))
    if (text === undefined) continue
    written += formula.slice(done, hasTable ? word.from : from) + text
    done = to
  }
  return written + formula.slice(done)
}

function inFile(named: string): string {
  // Where commas part decimals, people part names by semicolons.
  const text = named.trim().replaceAll(/\]\s*;\s*\[/g, '],[')
  if (!text.startsWith('@')) return text
  const columns = text.slice(1).trim()
  return columns === '' ? '#This Row' : `[#This Row],${columns.startsWith('[') ? columns : `[${columns}]`}`
}

function asWritten(named: string): string {
  const own = OWN_ROW.exec(named)?.[0]
  if (own === undefined) return named
  const columns = named.slice(own.length)
  return `@${SIMPLE_NAME.exec(columns)?.[1] ?? columns}`
}

/** One name, or a list of names and of words such as "#Totals", each in brackets. */
function renamedIn(named: string, columns: ReadonlyMap<string, string>): string {
  if (named.startsWith('@')) return `@${renamedIn(named.slice(1), columns)}`
  if (!named.startsWith('[')) {
    const name = columns.get(unescaped(named).toLowerCase())
    if (name === undefined) return named
    return NEEDS_BRACKETS.test(name) ? `[${escaped(name)}]` : name
  }
  return named.replaceAll(/\[((?:[^\]']|'.)*)\]/gsu, (all, old: string) => {
    const name = columns.get(unescaped(old).toLowerCase())
    return name === undefined ? all : `[${escaped(name)}]`
  })
}

function unescaped(name: string): string {
  return name.replaceAll(/'(.)/gsu, '$1')
}

function escaped(name: string): string {
  return name.replaceAll(/[[\]#']/g, "'$&")
}
