// Columns of tables that formulas name, as in "Fees[Amount]" and "Fees[[#This Row],[Amount]]".

import { bracketEnd, formulaWords } from './formula-text'

/** New names by old ones, by the names of their tables. The old ones in small letters. */
export type ColumnRenames = ReadonlyMap<string, ReadonlyMap<string, string>>

/** Within brackets of its own, any name will do. */
const NEEDS_BRACKETS = /[^\p{L}\p{N}_ ]/u

/** Neither behind the name of a table nor before that of a sheet. */
const ALONE = /(?<![\p{L}\p{N}_.[\]'])\[([^[\]']+)\](?![\p{L}\p{N}_.\]'!])/gu
const TEXTS = /("(?:[^"]|"")*")/

/** Within a table, some programs leave out its name: "SUBTOTAL(109,[Amount])". `columns`: of the tables of that sheet. */
export function renameOwnColumns(formula: string, columns: ReadonlyMap<string, string>): string {
  if (!formula.includes('[')) return formula
  const renamed = (text: string): string =>
    text.replaceAll(ALONE, (all, old: string) => (columns.has(old.toLowerCase()) ? `[${renamedIn(old, columns)}]` : all))
  return formula
    .split(TEXTS)
    .map((piece, at) => (at % 2 === 0 ? renamed(piece) : piece))
    .join('')
}

export function renameColumnsInFormula(formula: string, renames: ColumnRenames): string {
  let written = ''
  let done = 0
  for (const { kind, from, to } of formulaWords(formula)) {
    const columns = kind === 'word' && formula[to] === '[' ? renames.get(formula.slice(from, to).toLowerCase()) : undefined
    if (!columns) continue
    const end = bracketEnd(formula, to)
    written += `${formula.slice(done, to)}[${renamedIn(formula.slice(to + 1, end - 1), columns)}]`
    done = end
  }
  return written + formula.slice(done)
}

/** One name, or a list of names and of words such as "#Totals", each in brackets. */
function renamedIn(named: string, columns: ReadonlyMap<string, string>): string {
  if (!named.includes('[')) {
    const name = columns.get(unescaped(named).toLowerCase())
    if (name === undefined) return named
    return NEEDS_BRACKETS.test(name) ? `[${escaped(name)}]` : name
  }
  let written = ''
  let done = 0
  for (let from = named.indexOf('['); from >= 0; from = named.indexOf('[', done)) {
    const end = bracketEnd(named, from)
    const old = named.slice(from + 1, end - 1)
    const name = columns.get(unescaped(old).toLowerCase())
    written += `${named.slice(done, from)}[${name === undefined ? old : escaped(name)}]`
    done = end
  }
  return written + named.slice(done)
}

function unescaped(name: string): string {
  return name.replaceAll(/'(.)/gsu, '$1')
}

function escaped(name: string): string {
  return name.replaceAll(/[[\]#']/g, "'$&")
}
