// Formulas that older programs, and all that follow them, would calculate otherwise unless the file says that they take many values.

import { parseFormula } from './formula-references'
import { bracketEnd, formulaWords } from './formula-text'
import { answersEachValue, takesSingleValue } from './single-values'

const SEVERAL_RESULTS =
  /\b(?:FREQUENCY|FILTER|UNIQUE|SORT|SORTBY|SEQUENCE|RANDARRAY|TRANSPOSE|TOCOL|TOROW|TAKE|DROP|[HV]STACK|TEXTSPLIT|MAP|SCAN|BYROW|BYCOL|MAKEARRAY|WRAPROWS|WRAPCOLS|CHOOSECOLS|CHOOSEROWS|EXPAND)\(/i
const OTHERS_WITH_SEVERAL = /\b(?:MMULT|MINVERSE|MUNIT|LINEST|LOGEST|TREND|GROWTH|MODE\.MULT|LET|REDUCE)\(/i
/** Most formulas have none of these, and no name either. */
const MANY = /[:{[]/
/** These look at all values by themselves. */
const TAKES_ALL = new Set(['SUMPRODUCT', 'MMULT', 'MDETERM', 'LOOKUP', 'FREQUENCY'])
/** Functions that hand on what they are given, but for the condition. */
const CHOOSES = new Set(['IF', 'IFS', 'IFERROR', 'IFNA', 'CHOOSE', 'SWITCH'])
const NAME = /^[\p{L}_\\]/u
const TABLE_ROW = /^\[(?:@|\[?#this row)/i

interface Call {
  /** In capital letters; empty for parentheses, and for the formula itself. */
  name: string
  argument: number
}

/** `formula` comes without its "=". */
export function isArrayFormula(formula: string): boolean {
  if (SEVERAL_RESULTS.test(formula) || OTHERS_WITH_SEVERAL.test(formula)) return true
  if (!MANY.test(formula) && !/\b(?:SUM|AVERAGE|MIN|MAX|COUNT)\w*\(/i.test(formula)) return false
  const references = new Map(parseFormula(formula).references.map(reference => [reference.from, reference]))
  let readTo = 0
  const calls: Call[] = [{ name: '', argument: 0 }]
  let word = { from: 0, to: -1 }
  /** Where the operand begins that is read: a sheet's name belongs to its cells. */
  let operandFrom = -1
  for (const { from, to, kind } of formulaWords(formula)) {
    if (kind === 'mark') {
      const mark = formula[from]!
      if (mark === '{' && isTakenApart(formula, from, formula.indexOf('}', from) + 1, calls)) return true
      if (mark === '(' || mark === '{')
        calls.push({ name: word.to === from ? formula.slice(word.from, from).toUpperCase() : '', argument: 0 })
      else if (mark === ',') calls.at(-1)!.argument++
      else if (calls.length > 1) calls.pop()
      continue
    }
    if (kind === 'sheet') {
      operandFrom = from
      continue
    }
    word = { from, to }
    const start = operandFrom >= 0 && formula.slice(operandFrom, from).endsWith('!') ? operandFrom : from
    operandFrom = -1
    if (kind !== 'word' || from < readTo) continue
    const cells = references.get(from)
    readTo = cells?.to ?? tableRangeEnd(formula, from, to) ?? to
    const isRange = cells ? cells.corners.length === 2 : readTo > to
    if (isRange) {
      if (formula[start - 1] !== '@' && isTakenApart(formula, start, readTo, calls)) return true
    } else if (!cells && isName(formula, from, to) && isWorkedOutInSum(formula, start, to, calls)) return true
  }
  return false
}

/** Whether each of its values is looked at by itself, by something that takes one. */
function isTakenApart(formula: string, from: number, to: number, calls: readonly Call[]): boolean {
  if (calls.some(({ name }) => TAKES_ALL.has(name))) return false
  if (!isAlone(formula, from, to)) return true
  for (const { name, argument } of calls.toReversed()) {
    if (CHOOSES.has(name) && !(name === 'IF' && argument === 0)) continue
    if (name !== '') return name === 'IF' || takesSingleValue(name, argument)
  }
  return true
}

/** Names mostly stand for one cell; where they are worked out inside of a sum, they stand for many. */
function isWorkedOutInSum(formula: string, from: number, to: number, calls: readonly Call[]): boolean {
  const names = calls.map(({ name }) => name).filter(Boolean)
  const isSum = names.some(name => !CHOOSES.has(name) && !answersEachValue(name))
  return isSum && names.some(name => name === 'IF') && !names.some(name => TAKES_ALL.has(name)) && !isAlone(formula, from, to)
}

/** Whether nothing is done to it before it is handed on. */
function isAlone(formula: string, from: number, to: number): boolean {
  const before = formula.slice(0, from).trimEnd().at(-1)
  const after = formula.slice(to).trimStart()[0]
  return (before === undefined || '(,'.includes(before)) && (after === undefined || '),'.includes(after))
}

/** A column of a table, unless only the formula's own row of it is meant. */
function tableRangeEnd(formula: string, from: number, to: number): number | undefined {
  if (formula[to] !== '[' || !NAME.test(formula.slice(from, to))) return undefined
  return TABLE_ROW.test(formula.slice(to)) ? undefined : bracketEnd(formula, to)
}

function isName(formula: string, from: number, to: number): boolean {
  const text = formula.slice(from, to)
  return NAME.test(text) && !/^(?:TRUE|FALSE)$/i.test(text) && !/^\s*[([]/.test(formula.slice(to))
}
