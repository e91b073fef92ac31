// What the engine lacks or gets wrong, written so that it gets it right. Each was tried: a newer engine may need fewer.

import type { ValueWriting } from '../../../../main/xlsx/number-format'
import { parseFormula, toA1Address } from '../../../../main/xlsx/package'
import {
  allTexts,
  chosenColumns,
  countOf,
  joinedTexts,
  lastNotLarger,
  productOf,
  sizeOf,
  sorted,
  sortedBy,
  withoutUnmet,
} from './array-calls'
import { withCriteria } from './criteria'
import { LITTLE_TIME, dateOf, daysBeside, earlyDay, laterTime, partOfYear } from './date-calls'
import { isMany } from './each-value'
import { rewriteCalls, type Call } from './function-calls'
import { TEXT_LITERAL, asRange, isArray, readReference } from './given'

/** The engine rounds 2.5 to 2, and 1.005 to 1. */
const LITTLE_MORE = '(1+1E-14)'
/** What a number format may say without quotes. */
const FORMAT_PIECE = /"[^"]*"|\\.|\[[^\]]*\]|AM\/PM|A\/P|General|[#0?.,%/+\-:;()*_@ $€dmyhsaE]|./gi
const LOCALE = /^\[\$-[0-9A-F]+\]$/i
const TOTALS = 'AVERAGE COUNT COUNTA MAX MIN PRODUCT STDEV.S STDEV.P SUM VAR.S VAR.P MEDIAN MODE.SNGL'.split(' ')
/** What the engine does not do, and says so. */
const UNKNOWN = 'INDIRECT("A1",TRUE)'
const DOLLARS = '"$"0'
/** So many of them have a number for SUBTOTAL, too. */
const SUBTOTALS = 11
/** They are told which one of all. */
const PLACES = 'LARGE SMALL PERCENTILE.INC QUARTILE.INC PERCENTILE.EXC QUARTILE.EXC'.split(' ')

interface Surroundings {
  /** The formula's sheet has a filter. */
  isFiltered: boolean
  /** The workbook has some. */
  hasSubtotals: boolean
  writing: ValueWriting
  /** A format code in which "0" stands for the number. */
  money: string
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
  YEARFRAC: partOfYear,
  AGGREGATE: aggregate,
  SUBTOTAL: ({ given: [kind = '', ...ranges] }, { isFiltered }) =>
    // Rows that a filter hides never count; the engine leaves them out only when all hidden ones are to be.
    isFiltered && /^\s*(?:[1-9]|1[01])\s*$/.test(kind) ? `SUBTOTAL(${100 + Number(kind)},${ranges.join(',')})` : undefined,
  ...Object.fromEntries(
    'COUNTIF SUMIF AVERAGEIF COUNTIFS SUMIFS AVERAGEIFS MAXIFS MINIFS'
      .split(' ')
      .map(name => [name, (call: Call, { writing }: Surroundings) => withCriteria(call, writing)]),
  ),
  COUNT: countOf,
  PRODUCT: productOf,
  ROWS: sizeOf,
  COLUMNS: sizeOf,
  TEXTJOIN: joinedTexts,
  CONCAT: allTexts,
  SORT: sorted,
  SORTBY: sortedBy,
  LOOKUP: lastNotLarger,
  CHOOSE: chosenColumns,
  AVERAGE: withoutUnmet,
  MEDIAN: withoutUnmet,
  YEAR: earlyDay,
  MONTH: earlyDay,
  DAY: earlyDay,
  DATE: dateOf,
  DATEDIF: daysBeside,
  LEFT: countedCharacters,
  RIGHT: countedCharacters,
  OFFSET: ({ given: [from = '', down, right, height, width] }) => {
    if (height?.trim() !== '' && width?.trim() !== '') return undefined
    return `OFFSET(${[from, down, right, height?.trim() || `ROWS(${from})`, width?.trim() || `COLUMNS(${from})`].join(',')})`
  },
  AVEDEV: call => `IF(COUNT(${call.given.join(',')})=0,#NUM!,${withNumbers(call) ?? `AVEDEV(${call.given.join(',')})`})`,
  MDETERM: filledMatrix,
  MINVERSE: filledMatrix,
  SUMX2MY2: call => sumOfPairs(call, 'x^2-y^2'),
  SUMX2PY2: call => sumOfPairs(call, 'x^2+y^2'),
  SUMXMY2: call => sumOfPairs(call, '(x-y)^2'),
  ...Object.fromEntries(
    'DEVSQ MAX MIN STDEV STDEV.P STDEV.S STDEVP SUMSQ VAR VAR.P VAR.S VARP'.split(' ').map(name => [name, withNumbers]),
  ),
  ADDRESS: ({ given }) =>
    given.some(text => text.trim() === '')
      ? `ADDRESS(${given.map((text, at) => text.trim() || ['', '', '1', 'TRUE'][at]).join(',')})`
      : undefined,
  FIXED: littleMore,
  NUMBERVALUE: ({ given: [text = '', ...signs] }, { writing: { separators } }) =>
    signs.length === 0 ? `NUMBERVALUE(${text},"${separators.decimal}","${separators.group}")` : undefined,
  DOLLAR: inUsualMoney,
  // With fewer the engine breaks down, too.
  SUBSTITUTE: ({ given }) => (given.length < 3 ? '#VALUE!' : undefined),
  XNPV: ({ given }) => (given.length < 3 ? '#VALUE!' : undefined),
  INDEX: ({ given, isCorner }) => (isCorner ? cornerOf(given) : undefined),
  XLOOKUP: foundInList,
  VLOOKUP: call => withSomethingWanted(call, call.given[3]),
  HLOOKUP: call => withSomethingWanted(call, call.given[3]),
  MATCH: call => withSomethingWanted(call, call.given[2]),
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

export function withoutGaps(formula: string, around: Surroundings): string {
  return ANY_OF_THEM.test(formula) ? rewriteCalls(formula, NAMES, call => WRITINGS[call.name]!(call, around)) : formula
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

/** Numbers that are stored as texts count nothing for the engine. */
function countedCharacters({ name, given: [text = '', count = ''] }: Call): string | undefined {
  const isText = TEXT_LITERAL.test(count) || /^\s*TRUE\s*$/i.test(count) || readReference(count)?.corners.length === 1
  return isText ? `${name}(${text},(${count})*1)` : undefined
}

/** Numbers in quotes and truth values count where they are given themselves. */
function withNumbers({ name, given }: Call): string | undefined {
  const written = given.map(text => {
    const number = /^\s*(?:"(-?\d+(?:\.\d+)?)"|(TRUE)|(FALSE))\s*$/i.exec(text)
    return number ? (number[1] ?? (number[2] ? '1' : '0')) : text
  })
  return written.some((text, at) => text !== given[at]) ? `${name}(${written.join(',')})` : undefined
}

function filledMatrix({ name, given: [matrix = ''] }: Call): string | undefined {
  return readReference(matrix) && `IF(COUNT(${matrix})=${cellsOf(matrix)},${name}(${matrix}),#VALUE!)`
}

/** Of two numbers each, in the order of both ranges; the engine takes texts and empty cells for 0. */
function sumOfPairs({ given: [first = '', second = ''] }: Call, term: string): string {
  const sum = (what: string): string =>
    `SUM(MAP(TOCOL(${first}),TOCOL(${second}),LAMBDA(x,y,IF(AND(ISNUMBER(x),ISNUMBER(y)),${what},N(x)*0+N(y)*0))))`
  return `IF(${cellsOf(first)}=${cellsOf(second)},${sum(term)}/SIGN(${sum('1')}),#N/A)`
}

function cellsOf(range: string): string {
  return `ROWS(${range})*COLUMNS(${range})`
}

function littleMore({ name, given: [number = '', ...rest] }: Call): string {
  return `${name}(${[`(${number})*${LITTLE_MORE}`, ...rest].join(',')})`
}

/** The engine has dollars alone. */
function inUsualMoney(call: Call, { money, referToText }: Surroundings): string | undefined {
  const [number = '', places = '2'] = call.given
  if (money === DOLLARS || !/^\s*-?\d+\s*$/.test(places)) return littleMore(call)
  const count = Number(places)
  const code = money.replace('0', count > 0 ? `#,##0.${'0'.repeat(count)}` : '#,##0')
  return referToText(count < 0 ? `ROUND(${number},${count})` : number, `"${code.replaceAll('"', '""')}"`)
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

/** Over values with errors, or all of them. Totals within the range count only where they are asked for, as SUBTOTAL has it. */
function aggregate({ given: [kind = '', options = '', values = '', ...rest] }: Call, { hasSubtotals }: Surroundings): string | undefined {
  const number = Number(kind)
  const name = [...TOTALS, ...PLACES][number - 1]
  if (!name) return undefined
  const leavesOut = options.trim() || '0'
  const [ranges, place] = PLACES.includes(name) ? [[values], rest] : [[values, ...rest], []]
  const areCells = ranges.every(readReference)
  const total = number <= SUBTOTALS && areCells ? (hidden: number) => `SUBTOTAL(${hidden + number},${ranges.join(',')})` : undefined
  if ('15'.includes(leavesOut)) return total?.(100)
  if (leavesOut === '0' && total) return total(0)
  // Here nobody tells totals from other cells.
  const isSure = !hasSubtotals || !areCells || '46'.includes(leavesOut)
  if (leavesOut === '4' || (leavesOut === '0' && isSure)) return `${name}(${[...ranges, ...place].join(',')})`
  if (!'26'.includes(leavesOut)) return undefined
  if (!isSure) return total && `IFERROR(${total(0)},${UNKNOWN})`
  if (name === 'COUNTA')
    return `(${ranges.map(range => `SUM(MAP(${asRange(range)},LAMBDA(one,IF(ISERROR(one),0,1-ISBLANK(one)))))`).join('+')})`
  const given = [...ranges.map(range => `IFERROR(${range},"")`), ...place]
  if (name === 'COUNT') return countOf({ name, given, isCorner: false })
  return (name === 'PRODUCT' && productOf({ name, given, isCorner: false })) || `${name}(${given.join(',')})`
}

/** Nothing is found for an empty cell, but the engine finds other empty ones. */
function withSomethingWanted({ name, given: [wanted = '', ...rest] }: Call, nearest: string | undefined): string | undefined {
  const isExact = nearest !== undefined && /^\s*(?:0|FALSE)?\s*$/i.test(nearest)
  if (!isExact || readReference(wanted)?.corners.length !== 1) return undefined
  return `${name}(IF(${wanted}="",#N/A,${wanted}),${rest.join(',')})`
}

/** The engine answers one cell where a whole row or column of the result is meant, and finds nothing in a list that was worked out. */
function foundInList({ given: [value = '', list = '', results = '', otherwise = '', ...how] }: Call): string | undefined {
  const [searched, found] = [list, results].map(text => parseFormula(text).references)
  const [start, end] = found?.[0]?.corners ?? []
  if (!searched?.[0] || found?.length !== 1 || !start || !end) return undefined
  const isOneLine = start.row === end.row || start.column === end.column
  if (isOneLine ? !isArray(list) || isMany(value) : searched.length !== 1) return undefined
  const [first, last] = searched[0].corners
  const place = `XMATCH(${[value, list, ...how].join(',')})`
  const across = isOneLine ? [place] : first?.column === last?.column ? [place, '0'] : ['0', place]
  const line = `INDEX(${[results, ...across].join(',')})`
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
