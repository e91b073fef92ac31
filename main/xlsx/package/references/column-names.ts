// Columns of tables that formulas name. Files say "Fees[Amount]" and "Fees[[#This Row],[Amount]]"; people who write within the table leave its
// name out, and mean their own row by "@": "[@Amount]*2".

import { LONGEST_COLUMN_NAME } from '../../contract'
import { formulaWords } from './formula-text'

/** New names by old ones, by the names of their tables. Tables and old names in small letters. */
export type ColumnRenames = ReadonlyMap<string, ReadonlyMap<string, string>>

/** Within brackets of its own, any name will do. */
const NEEDS_BRACKETS = /[^\p{L}\p{N}_ ]/u
const OWN_ROW = /^\s*(?:\[\s*#this row\s*\]\s*[,;]\s*(?=\[)|#this row\s*$)/i
const WORDS = new Set(['#all', '#data', '#headers', '#totals', '#this row'])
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

/** `renames`: new names of tables by old ones, in small letters. */
export function renameTablesInFormula(formula: string, renames: ReadonlyMap<string, string>): string {
  return rewriteColumns(formula, (table, named) => {
    const name = table && renames.get(table.toLowerCase())
    return name && `${name}[${named}]`
  })
}

/** `write` gets what a formula reads of each table: words such as "#totals", and columns. None stand for all. What it does not answer stays. */
export function withTableCells(
  formula: string,
  write: (table: string, words: readonly string[], columns: readonly string[]) => string | undefined,
): string {
  return rewriteColumns(formula, (table, named) => {
    if (table === undefined) return undefined
    const [words, columns]: [string[], string[]] = [[], []]
    for (const name of namesIn(named)) {
      if (WORDS.has(name.toLowerCase())) words.push(name.toLowerCase())
      else columns.push(unescaped(name))
    }
    return write(table, words, columns)
  })
}

/** `gone`: the names of tables that are no more, in small letters. */
export function withoutTables(formula: string, gone: ReadonlySet<string>): string {
  return rewriteColumns(formula, table => (table !== undefined && gone.has(table.toLowerCase()) ? '#REF!' : undefined))
}

/** `gone`: the names of columns that are no more, as `columnKey` has them, by those of their tables in small letters. */
export function withoutTableColumns(formula: string, gone: ReadonlyMap<string, ReadonlySet<string>>, ownTable: string | undefined): string {
  return rewriteColumns(formula, (table = ownTable, named) => {
    const columns = table === undefined ? undefined : gone.get(table.toLowerCase())
    return columns && namesIn(named).some(name => columns.has(columnKey(unescaped(name)))) ? '#REF!' : undefined
  })
}

/** The same text for formulas that differ only in the columns that they name. */
export function withoutColumns(formula: string): string {
  return rewriteColumns(formula, () => '[]')
}

/** Where a formula names a table that is not there, or a column that its table lacks. `tables`: columns by the names of tables, in small letters. */
export function unknownColumn(
  formula: string,
  tables: ReadonlyMap<string, readonly string[]>,
  ownTable: string | undefined,
): { from: number; to: number } | undefined {
  return Array.from(columnReferences(formula)).find(({ table = ownTable, named }) => {
    const columns = table === undefined ? undefined : tables.get(table.toLowerCase())?.map(columnKey)
    return (
      !columns ||
      !namesIn(named).every(name => (name.startsWith('#') ? WORDS.has(name.toLowerCase()) : columns.includes(columnKey(unescaped(name)))))
    )
  })
}

/** Columns are told apart without regard to capital letters, and to how their headings are wrapped. */
export function columnKey(name: string): string {
  return name.toLowerCase().replaceAll(/\r\n?|\n/g, ' ')
}

interface ColumnReference {
  from: number
  to: number
  table?: string
  /** What stands in the brackets. */
  named: string
}

function* columnReferences(formula: string): Generator<ColumnReference> {
  if (!formula.includes('[')) return
  let last = { kind: '', from: 0, to: -1 }
  for (const word of formulaWords(formula, true)) {
    const { kind, from, to } = word
    const [isBehind, before] = [last.to === from, last]
    last = word
    // The tables of other workbooks are nobody's business here.
    if (kind !== 'columns' || formula[to - 1] !== ']' || (isBehind && before.kind === 'foreign')) continue
    const hasTable = isBehind && before.kind === 'word'
    yield {
      from: hasTable ? before.from : from,
      to,
      named: formula.slice(from + 1, to - 1),
      ...(hasTable && { table: formula.slice(before.from, from) }),
    }
  }
}

/** `write` gets the name of the table, if there is one, and what stands in the brackets. What it does not answer stays. */
function rewriteColumns(formula: string, write: (table: string | undefined, named: string) => string | undefined): string {
  let written = ''
  let done = 0
  for (const { from, to, table, named } of columnReferences(formula)) {
    const text = write(table, named)
    if (text === undefined) continue
    written += formula.slice(done, from) + text
    done = to
  }
  return written + formula.slice(done)
}

/** The names of columns, and words such as "#Totals". */
function namesIn(named: string): string[] {
  const text = named.trim().replace(/^@\s*/, '')
  if (!text.startsWith('[')) return text === '' ? [] : [text]
  return Array.from(text.matchAll(/\[((?:[^\]']|'.)*)\]/gsu), ([, name]) => name!)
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
