// Functions that came after the file format are stored with a mark, and so are the names that LET and LAMBDA declare.
// Without the marks a spreadsheet program answers #NAME?.

import { formulaWords } from './formula-text'

const words = (text: string): Set<string> => new Set(text.trim().split(/\s+/))

const XLWS_FUNCTIONS = words('FILTER SORT')

const XLFN_FUNCTIONS = words(`
  AGGREGATE BETA.DIST BETA.INV BINOM.DIST BINOM.INV CEILING.PRECISE CHISQ.DIST CHISQ.DIST.RT CHISQ.INV CHISQ.INV.RT CHISQ.TEST
  CONFIDENCE.NORM CONFIDENCE.T COVARIANCE.P COVARIANCE.S ERF.PRECISE ERFC.PRECISE EXPON.DIST F.DIST F.DIST.RT F.INV F.INV.RT
  F.TEST FLOOR.PRECISE GAMMA.DIST GAMMA.INV GAMMALN.PRECISE HYPGEOM.DIST LOGNORM.DIST LOGNORM.INV MODE.MULT MODE.SNGL
  NEGBINOM.DIST NORM.DIST NORM.INV NORM.S.DIST NORM.S.INV PERCENTILE.EXC PERCENTILE.INC PERCENTRANK.EXC
  PERCENTRANK.INC POISSON.DIST QUARTILE.EXC QUARTILE.INC RANK.AVG RANK.EQ STDEV.P STDEV.S T.DIST T.DIST.2T T.DIST.RT T.INV
  T.INV.2T T.TEST VAR.P VAR.S WEIBULL.DIST Z.TEST
  ACOT ACOTH ARABIC BASE BINOM.DIST.RANGE BITAND BITLSHIFT BITOR BITRSHIFT BITXOR CEILING.MATH COMBINA COT COTH CSC CSCH DAYS
  DECIMAL ENCODEURL FILTERXML FLOOR.MATH FORMULATEXT GAMMA GAUSS IFNA IMCOSH IMCOT IMCSC IMCSCH IMSEC IMSECH IMSINH IMTAN
  ISFORMULA ISOWEEKNUM MUNIT NUMBERVALUE PDURATION PERMUTATIONA PHI RRI SEC SECH SHEET SHEETS SKEW.P UNICHAR UNICODE
  WEBSERVICE XOR
  CONCAT FORECAST.ETS FORECAST.ETS.CONFINT FORECAST.ETS.SEASONALITY FORECAST.ETS.STAT FORECAST.LINEAR IFS MAXIFS MINIFS SWITCH
  TEXTJOIN
  ARRAYTOTEXT BYCOL BYROW CHOOSECOLS CHOOSEROWS DROP EXPAND HSTACK IMAGE ISOMITTED LAMBDA LET MAKEARRAY MAP RANDARRAY REDUCE SCAN SEQUENCE
  SORTBY STOCKHISTORY TAKE TEXTAFTER TEXTBEFORE TEXTSPLIT TOCOL TOROW UNIQUE VALUETOTEXT VSTACK WRAPCOLS WRAPROWS XLOOKUP XMATCH
  SINGLE ANCHORARRAY
`)

const MARKS = /^(?:_xl(?:fn|ws|pm|udf)\.)+/i
const CALL = /\s*\(/y
const NEXT_ARGUMENT = /\s*,/y
const NAME = /^[\p{L}_\\]/u

/** What stands between a pair of parentheses or braces. */
interface Group {
  kind: 'LET' | 'LAMBDA' | 'other'
  /** Which argument is read, from 0. */
  argument: number
  argumentFrom: number
  names: Set<string>
  /** The name that LET declared last: its own value does not know it yet. */
  declared?: string
}

/** Texts, names of sheets and of columns may hold any sign. */
const OWN_LINE =
  /"(?:[^"]|"")*"|'(?:[^']|'')*'|\[[^\]]*\]|@((?:(?:'(?:[^']|'')*'|[\p{L}\p{N}_.]+)!)?\$?[A-Z]{1,3}\$?\d+(?::\$?[A-Z]{1,3}\$?\d+)?)?/giu

/**
 * The formula as files hold it. Marks that are there already stay. `isArray`: of one that takes and gives many values; all others take the value
 * of their own row or column by themselves, which people write as "@".
 */
export function withFutureFunctionMarkers(written: string, isArray = false): string {
  const formula = written.includes('@')
    ? written.replaceAll(OWN_LINE, (all, cells = '') => (!all.startsWith('@') ? all : isArray && cells ? `SINGLE(${cells})` : cells))
    : written
  const groups: Group[] = []
  let out = ''
  let copiedTo = 0
  let sheet = { from: 0, to: -1 }
  let called = { name: '', to: -1 }
  for (const { from, to, kind } of formulaWords(formula)) {
    const text = formula.slice(from, to)
    if (kind === 'sheet') sheet = { from, to }
    if (kind === 'mark') readMark(groups, text, to, /^\s*$/.test(formula.slice(called.to, from)) ? called.name : '')
    if (kind === 'word' && formula[to] === '#') {
      // "A1#": all results of the formula in A1.
      const start = from === sheet.to ? sheet.from : from
      out += `${formula.slice(copiedTo, start)}_xlfn.ANCHORARRAY(${formula.slice(start, to)})`
      copiedTo = to + 1
      continue
    }
    if (kind !== 'word' || from === sheet.to) continue
    const isCall = matches(CALL, formula, to)
    if (isCall) called = { name: text.toUpperCase().replace(/^_XLFN\./, ''), to }
    const isDeclared = declareName(groups.at(-1), text, formula, from, to)
    const isLocal = isDeclared || groups.some(group => group.names.has(text.toLowerCase()))
    const mark = isLocal ? '_xlpm.' : isCall ? functionMark(text.toUpperCase()) : ''
    if (mark === '') continue
    out += formula.slice(copiedTo, from) + mark + (isLocal ? text : text.toUpperCase())
    copiedTo = to
  }
  return out + formula.slice(copiedTo)
}

/** The formula as users write it. */
export function withoutFutureFunctionMarkers(formula: string): string {
  if (!formula.includes('_xl')) return formula
  let out = ''
  let copiedTo = 0
  for (const { from, to, kind } of formulaWords(formula)) {
    const marks = kind === 'word' ? MARKS.exec(formula.slice(from, to))?.[0] : undefined
    if (!marks) continue
    out += formula.slice(copiedTo, from)
    copiedTo = from + marks.length
  }
  return out + formula.slice(copiedTo)
}

function functionMark(name: string): string {
  return XLWS_FUNCTIONS.has(name) ? '_xlfn._xlws.' : XLFN_FUNCTIONS.has(name) ? '_xlfn.' : ''
}

function readMark(groups: Group[], mark: string, to: number, called: string): void {
  const group = groups.at(-1)
  if (mark === '(' || mark === '{') {
    const kind = mark === '(' && (called === 'LET' || called === 'LAMBDA') ? called : 'other'
    groups.push({ kind, argument: 0, argumentFrom: to, names: new Set() })
  } else if (mark !== ',') groups.pop()
  else if (group) {
    group.argument++
    group.argumentFrom = to
    if (group.kind === 'LET' && group.argument % 2 === 0 && group.declared) group.names.add(group.declared)
  }
}

/** A declaration is a name alone: every argument of LAMBDA and every other one of LET, but the last. */
function declareName(group: Group | undefined, text: string, formula: string, from: number, to: number): boolean {
  if (!group || group.kind === 'other' || (group.kind === 'LET' && group.argument % 2 === 1)) return false
  const isAlone = formula.slice(group.argumentFrom, from).trim() === '' && matches(NEXT_ARGUMENT, formula, to)
  if (!isAlone || !NAME.test(text) || text.startsWith('_xlpm.')) return false
  if (group.kind === 'LET') group.declared = text.toLowerCase()
  else group.names.add(text.toLowerCase())
  return true
}

function matches(pattern: RegExp, text: string, at: number): boolean {
  pattern.lastIndex = at
  return pattern.test(text)
}
