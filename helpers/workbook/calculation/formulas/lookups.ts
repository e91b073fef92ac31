// Look-ups in whole columns. The older functions of the engine go through every row that a sheet could have, and take the empty ones
// for numbers. Its younger ones stop at the last that is filled.

import { columnToLetters, parseFormula } from '../../../../main/xlsx/package'
import { rewriteCalls } from './function-calls'

/** How the younger functions match: with wildcards, or the next smaller or larger. */
const [WILDCARDS, SMALLER, LARGER] = [2, -1, 1]

interface WholeColumns {
  /** The sheet with its "!", or nothing. */
  qualifier: string
  first: number
  last: number
}

export function withQuickLookups(formula: string): string {
  if (!/LOOKUP\(|MATCH\(/i.test(formula)) return formula
  const found = rewriteCalls(formula, 'VLOOKUP', ({ given: [wanted = '', table = '', place = '', nearest] }) => {
    const columns = wholeColumns(table)
    const match = matchOf(nearest, { TRUE: SMALLER, 1: SMALLER, FALSE: WILDCARDS, 0: WILDCARDS })
    const result = columns && columns.first + Number(place) - 1
    if (!columns || match === undefined || !/^\s*[1-9]\d*\s*$/.test(place) || result! > columns.last) return undefined
    return `XLOOKUP(${wanted},${textOf(columns, columns.first)},${textOf(columns, result!)},,${match})`
  })
  return rewriteCalls(found, 'MATCH', ({ given: [wanted = '', list = '', kind] }) => {
    const columns = wholeColumns(list)
    const match = matchOf(kind, { 1: SMALLER, 0: WILDCARDS, '-1': LARGER })
    return columns && match !== undefined ? `XMATCH(${wanted},${textOf(columns, columns.first)},${match})` : undefined
  })
}

/** Left out, the nearest smaller one counts; given as nothing, the same as 0. */
function matchOf(given: string | undefined, meanings: Record<string, number>): number | undefined {
  return given === undefined ? SMALLER : meanings[given.trim().toUpperCase() || '0']
}

function wholeColumns(given: string): WholeColumns | undefined {
  const text = given.trim().replace(/^\((.*)\)$/, '$1')
  const [reference, ...more] = parseFormula(text).references
  if (!reference || more.length > 0 || reference.to !== text.length) return undefined
  const qualifier = text.slice(0, reference.from)
  const [first, last] = reference.corners.map(({ row, column }) => (row === undefined ? column : undefined))
  if (first === undefined || last === undefined || !/^$|!$/.test(qualifier)) return undefined
  return { qualifier, first: Math.min(first, last), last: Math.max(first, last) }
}

function textOf({ qualifier }: WholeColumns, column: number): string {
  const letters = columnToLetters(column)
  return `${qualifier}$${letters}:$${letters}`
}
