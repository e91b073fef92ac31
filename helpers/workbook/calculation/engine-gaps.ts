// What the engine lacks or gets wrong, written so that it gets it right. Each was tried: a newer engine may need fewer.

import { parseFormula, toA1Address } from '../../../main/xlsx/package'
import { rewriteCalls, type Call } from './function-calls'

/** Times are binary fractions, and half of them lie a little below their minute. */
const LITTLE_TIME = '1E-9'
/** The engine rounds 2.5 to 2, and 1.005 to 1. */
const LITTLE_MORE = '(1+1E-14)'
const DECLARES_NAMES = /\b(?:LET|LAMBDA)\(/i
const TEXT_LITERAL = /^\s*"((?:[^"]|"")*)"\s*$/
/** What a number format may say without quotes. */
const FORMAT_PIECE = /"[^"]*"|\\.|\[[^\]]*\]|AM\/PM|A\/P|General|[#0?.,%/+\-:;()*_@ $€dmyhsaE]|./gi
const LOCALE = /^\[\$-[0-9A-F]+\]$/i
const NUMBERS_OF_TOTALS = 'AVERAGE COUNT COUNTA MAX MIN PRODUCT STDEV.S STDEV.P SUM VAR.S VAR.P MEDIAN MODE.SNGL LARGE SMALL'.split(' ')

interface Surroundings {
  /** The formula's sheet has a filter. */
  isFiltered: boolean
  /** What stands for a call of TEXT, unless the engine must calculate it. */
  referToText: (value: string, code: string) => string | undefined
}

const WRITINGS: Record<string, (call: Call, around: Surroundings) => string | undefined> = {
  MINUTE: laterTime,
  HOUR: laterTime,
  TEXT: textCall,
  // Without any trials the engine breaks down, and with it the whole workbook.
  'BINOM.INV': withTrials,
  CRITBINOM: withTrials,
  YEARFRAC: ({ given: [first = '', second = '', ...basis] }) =>
    [first, second].some(date => TEXT_LITERAL.test(date))
      ? undefined
      : `YEARFRAC(${[`MIN(${first},${second})`, `MAX(${first},${second})`, ...basis].join(',')})`,
  AGGREGATE: aggregate,
  SUBTOTAL: ({ given: [kind = '', ...ranges] }, { isFiltered }) =>
    // Rows that a filter hides never count; the engine leaves them out only when all hidden ones are to be.
    isFiltered && /^\s*(?:[1-9]|1[01])\s*$/.test(kind) ? `SUBTOTAL(${100 + Number(kind)},${ranges.join(',')})` : undefined,
  COUNTIF: call => withRanges(call, at => at === 0),
  SUMIF: call => withRanges(call, at => at !== 1),
  AVERAGEIF: call => withRanges(call, at => at !== 1),
  COUNTIFS: call => withRanges(call, at => at % 2 === 0),
  SUMIFS: call => withRanges(call, at => at === 0 || at % 2 === 1),
  AVERAGEIFS: call => withRanges(call, at => at === 0 || at % 2 === 1),
  INDEX: ({ given, isCorner }) => (isCorner ? cornerOf(given) : undefined),
  XLOOKUP: wholeLine,
  ANCHORARRAY: ({ given: [anchor = ''] }) => `${anchor}#`,
  SINGLE: ({ given: [cells = ''] }) => (parseFormula(cells).references.length === 1 ? `@${cells}` : undefined),
  CONVERT: ({ given: [number, from = '', to = ''] }) =>
    /^\s*"K"\s*$/.test(from) && /^\s*"C"\s*$/.test(to) ? `((${number})-273.15)` : undefined,
}
const NAMES = new Set(Object.keys(WRITINGS))
const ANY_OF_THEM = new RegExp(
  `(?<![\\p{L}\\p{N}_.])(?:${Object.keys(WRITINGS)
    .map(name => name.replace('.', String.raw`\.`))
    .join('|')})\\(`,
  'iu',
)

export function withoutGaps(formula: string, isFiltered: boolean, writeText: Surroundings['referToText']): string {
  if (!ANY_OF_THEM.test(formula)) return formula
  const around = { isFiltered, referToText: DECLARES_NAMES.test(formula) ? () => undefined : writeText }
  return rewriteCalls(formula, NAMES, call => WRITINGS[call.name]!(call, around))
}

function textCall({ given: [value = '', code = ''] }: Call, { referToText }: Surroundings): string | undefined {
  const reference = referToText(value, code)
  const literal = TEXT_LITERAL.exec(code)?.[1]
  if (reference !== undefined || literal === undefined) return reference
  if (literal === '') return '""'
  const format = plainFormat(literal.replaceAll('""', '"'))
  const letters = format.replaceAll(/"[^"]*"/g, '')
  const nudged = TEXT_LITERAL.test(value)
    ? value
    : /[hs]/i.test(letters)
      ? `(${value})+${LITTLE_TIME}`
      : /[dmy]/i.test(letters)
        ? value
        : `IFERROR((${value})*${LITTLE_MORE},${value})`
  return `TEXT(${nudged},"${format.replaceAll('"', '""')}")`
}

function laterTime({ name, given: [time = ''] }: Call): string | undefined {
  return TEXT_LITERAL.test(time) ? undefined : `${name}((${time})+${LITTLE_TIME})`
}

function withTrials({ name, given }: Call): string {
  return `IF((${given[0]})<1,0,${name}(${given.join(',')}))`
}

/** The engine wants quotes around everything that is no code, and knows no languages. */
function plainFormat(code: string): string {
  return code.replaceAll(FORMAT_PIECE, piece => {
    if (LOCALE.test(piece)) return ''
    return piece.length === 1 && !/[#0?.,%/+\-:;()*_@ $€dmyhsaE]/i.test(piece) ? `"${piece}"` : piece
  })
}

/** Over values with errors, or all of them. Which rows are hidden is nothing that it could be told. */
function aggregate({ given: [kind = '', options = '', values = '', ...rest] }: Call): string | undefined {
  const name = NUMBERS_OF_TOTALS[Number(kind) - 1]
  const leavesOut = options.trim() || '0'
  if (!name || !['0', '2', '4', '6'].includes(leavesOut) || (rest.length > 0 && name !== 'LARGE' && name !== 'SMALL')) return undefined
  if (leavesOut === '0' || leavesOut === '4') return `${name}(${[values, ...rest].join(',')})`
  // In an array, the engine counts no numbers.
  if (name === 'COUNT' || name === 'COUNTA') return undefined
  return `${name}(${[`IFERROR(${values},"")`, ...rest].join(',')})`
}

/** The engine takes one cell for a value where it wants a range. */
function withRanges({ name, given }: Call, isRange: (at: number) => boolean): string | undefined {
  const written = given.map((text, at) => {
    const [cell, ...more] = isRange(at) ? parseFormula(text).references : []
    const isCell = cell && more.length === 0 && cell.corners.length === 1 && cell.to === text.trimEnd().length
    return isCell && /^\s*(?:[^()]*!)?$/.test(text.slice(0, cell.from)) ? `${text.trimEnd()}:${text.slice(cell.from, cell.to)}` : text
  })
  return written.some((text, at) => text !== given[at]) ? `${name}(${written.join(',')})` : undefined
}

/** The engine answers one cell where a whole row or column of the result is meant. */
function wholeLine({ given: [value = '', list = '', results = '', otherwise = '', ...how] }: Call): string | undefined {
  const [searched, found] = [list, results].map(text => parseFormula(text).references)
  const [start, end] = found?.[0]?.corners ?? []
  if (searched?.length !== 1 || found?.length !== 1 || !start || !end) return undefined
  if (start.row === end.row || start.column === end.column) return undefined
  const [first, last] = searched[0]!.corners
  const place = `XMATCH(${[value, list, ...how].join(',')})`
  const line = first?.column === last?.column ? `INDEX(${results},${place},0)` : `INDEX(${results},0,${place})`
  return otherwise.trim() === '' ? line : `IFNA(${line},${otherwise})`
}

/** As the end of a range it must name its cell, which the engine does for OFFSET alone. */
function cornerOf([cells = '', row = '', column]: string[]): string | undefined {
  const [range, ...more] = parseFormula(cells).references
  const [start, end] = range?.corners ?? []
  if (!range || more.length > 0 || !start || !end || range.to !== cells.trimEnd().length) return undefined
  const isOneRow = start.row !== undefined && start.row === end.row && column === undefined
  const first = `${cells.slice(0, range.from)}${toA1Address(start.row ?? 0, start.column ?? 0)}`
  const [down, across] = isOneRow ? ['1', row] : [row, column ?? '1']
  return `OFFSET(${first},(${down})-1,(${across})-1,1,1)`
}
