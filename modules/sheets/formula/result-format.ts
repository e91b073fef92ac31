// The number format of a new formula's result: a day after a date is a date, and interest on euros is euros.

import { formatOfSum, isDateFormat, isFinerFormat, isTimeFormat } from '../book/styles'
import { namedCells } from './references'
import { formulaTokens, type Token } from './tokens'

const DATE_FUNCTIONS = new Set(['DATE', 'DATEVALUE', 'EDATE', 'EOMONTH', 'NOW', 'TODAY', 'WORKDAY', 'WORKDAY.INTL'])
const TIME_FUNCTIONS = new Set(['TIME', 'TIMEVALUE'])
/** What they answer is of the kind of what they get. */
const KEEPING_FUNCTIONS = new Set([
  'ABS',
  'AVERAGE',
  'LARGE',
  'MAX',
  'MEDIAN',
  'MIN',
  'ROUND',
  'ROUNDDOWN',
  'ROUNDUP',
  'SMALL',
  'SUBTOTAL',
  'SUM',
])
/** Functions that answer the money that is lent or paid, although interest is a share and the months are a number. */
const LOAN_FUNCTIONS = new Set(['CUMIPMT', 'CUMPRINC', 'FV', 'IPMT', 'PMT', 'PPMT', 'PV'])
/** Of one range among several: the first, or the last of three. */
const CONDITIONAL_FUNCTIONS = new Set(['AVERAGEIF', 'AVERAGEIFS', 'MAXIFS', 'MINIFS', 'SUMIF', 'SUMIFS'])
const COUNTS = /\bSUBTOTAL\((?:10)?[23],/i

const SUMMING_FUNCTIONS = new Set(['SUBTOTAL', 'SUM', 'SUMIF', 'SUMIFS'])
const SHARING_FUNCTIONS = new Set(['AVERAGE', 'AVERAGEIF', 'AVERAGEIFS', 'MEDIAN'])
const WHOLE_MONEY = /^(?:[^#0]*[€$£][^#0]*)?#,##0(?![.,#0])(?:[^#0;]*[€$£][^#0;]*)?$/
const SIGN_OF_MONEY = /[€$£]/
const UNITS_OF_DAY = /\b(?:24|1440|86400)\b/

/** Undefined where nothing tells. `formatOf` answers how the first of the cells shows its number that a reference or a name stands for. */
export function resultFormat(formula: string, shortDate: string, formatOf: (reference: string) => string | undefined): string | undefined {
  if (COUNTS.test(formula)) return undefined
  const text = `=${formula}`
  const tokens = formulaTokens(text)
  const references = new Map(namedCells(text).map(({ from, to }) => [from, to]))
  const formats: (string | undefined)[] = []
  /** Neither multiplied nor divided. */
  let isSum = true
  let isShared = false
  let isSummed = false
  let readFrom = 0
  for (const [index, { kind, from, to }] of tokens.entries()) {
    if (from < readFrom) continue
    const piece = text.slice(from, to).toUpperCase()
    isShared ||= SHARING_FUNCTIONS.has(piece) || LOAN_FUNCTIONS.has(piece)
    isSummed ||= SUMMING_FUNCTIONS.has(piece)
    if (kind === 'function' && (DATE_FUNCTIONS.has(piece) || TIME_FUNCTIONS.has(piece))) {
      formats.push(TIME_FUNCTIONS.has(piece) ? 'h:mm' : piece === 'NOW' ? `${shortDate} h:mm` : shortDate)
      readFrom = endOfCall(tokens.slice(index + 1))
    } else if (kind === 'function' && LOAN_FUNCTIONS.has(piece)) {
      readFrom = endOfCall(tokens.slice(index + 1))
      const given = [...references].filter(([at]) => at > from && at < readFrom).map(([at, end]) => formatOf(text.slice(at, end)))
      formats.push(given.find(format => format !== undefined && !format.includes('%') && !isDateFormat(format)))
    } else if (kind === 'function' && CONDITIONAL_FUNCTIONS.has(piece)) {
      readFrom = endOfCall(tokens.slice(index + 1))
      const places = startsOfArguments(tokens.slice(index + 1))
      const at = piece.endsWith('S') ? places[0] : (places[2] ?? places[0])
      const end = at === undefined ? undefined : references.get(at)
      if (end === undefined) return undefined
      formats.push(formatOf(text.slice(at, end)))
    } else if (kind === 'operator' && /^[*/%]$/.test(piece)) isSum = false
    else if (kind === 'function' ? !KEEPING_FUNCTIONS.has(piece) : kind === 'operator' && !/^[-+]$/.test(piece)) return undefined
    else if (kind === 'word') {
      // Other words are names.
      const end = references.get(from) ?? to
      formats.push(formatOf(text.slice(from, end)))
      readFrom = end
    }
  }
  // Hours as a number, or what they cost.
  const isCounted = !isSum && (formats.length > 1 || UNITS_OF_DAY.test(formula))
  const telling = formats.filter(format => format !== undefined && (isSum || !format.includes('%')) && !(isCounted && isTimeFormat(format)))
  // Days between two dates are a number, and so is the share of one amount in another.
  if (telling.some(isDateFormat)) return isSum && telling.length === 1 ? telling[0] : undefined
  const format = isSum || telling.length === 1 ? (telling.find(one => isFinerFormat(one, telling[0])) ?? telling[0]) : undefined
  if (format && isTimeFormat(format)) return isSummed || !isSum ? formatOfSum(format) : format
  if (format === '0%' && isShared) return '0.00%'
  // Two and a half hours at 95 € cost cents, which nobody may lose sight of. A sum gets them with the next amount that is typed above it.
  const mayHaveCents = isShared || !isSum || (isSummed && SIGN_OF_MONEY.test(format ?? ''))
  return format && mayHaveCents && WHOLE_MONEY.test(format) ? format.replace('#,##0', '#,##0.00') : format
}

function startsOfArguments(tokens: readonly Token[]): number[] {
  let depth = 0
  const starts: number[] = []
  for (const [index, { kind }] of tokens.entries()) {
    if (kind === 'close' && --depth === 0) break
    if (kind === 'open') depth++
    const next = tokens.slice(index + 1).find(token => token.kind !== 'space')
    if (depth === 1 && (kind === 'separator' || (kind === 'open' && starts.length === 0)) && next) starts.push(next.from)
  }
  return starts
}

function endOfCall(tokens: readonly Token[]): number {
  let depth = 0
  for (const { kind, to } of tokens) {
    if (kind === 'open') depth++
    if (kind === 'close' && --depth === 0) return to
  }
  return Infinity
}
