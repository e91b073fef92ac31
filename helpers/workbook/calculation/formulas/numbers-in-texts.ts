// Numbers that become parts of texts: "Total: "&A1 says "Total: 1234,5" to whoever writes a comma before decimals. The engine writes a
// point, and two digits too many, so numbers are written before they are joined.

import { isMany } from './each-value'
import type { Separators } from '../../../../main/xlsx/number-format'
import { formulaWords } from '../../../../main/xlsx/package'
import { rewriteCalls, type Call } from './function-calls'
import { TEXT_LITERAL } from './given'
import { isCriterion } from './written-values'

/** Of what these are given first, or in the second place, they read the signs. */
const READ_FIRST = new Set('LEFT RIGHT MID LEN SUBSTITUTE REPLACE TRIM UPPER LOWER PROPER EXACT CONCATENATE'.split(' '))
const READ_SECOND = new Set('FIND SEARCH'.split(' '))
const READING = new Set([...READ_FIRST, ...READ_SECOND])
const ANY_OF_THEM = new RegExp(`&|\\b(?:FIXED|${[...READING].join('|')})\\(`, 'i')
const WHOLE_NUMBER = /^-?\d+$/
const DECIMAL = /^-?\d*\.\d+$/
/** Whatever they are given. */
const NUMBERS =
  /^(?:ABS|AVERAGE|COUNT|COUNTA|COUNTIFS?|DATE|DAY|DAYS|EDATE|EOMONTH|INT|LEN|MAX|MIN|MOD|MONTH|NETWORKDAYS|PMT|PRODUCT|ROUND|ROUNDDOWN|ROUNDUP|SUBTOTAL|SUM|SUMIFS?|SUMPRODUCT|TODAY|YEAR|YEARFRAC)\(/i
const PLACE = /^(?:(?:'(?:[^']|'')+'|[\p{L}\p{N}_.]+)!)?[\p{L}\p{N}_.$]+$/u
/** Longer ones are calculated once, though that takes the engine long: within each other, several times would be without end. */
const LONGEST_REPEATED = 500
const FIFTEEN_DIGITS = '"0.00000000000000E+0"'

/** With a point before decimals only the digits matter, and cells that are joined have few: most of them hold names. */
export function withNumbersInTexts(formula: string, { decimal, group }: Separators): string {
  if (!ANY_OF_THEM.test(formula)) return formula
  const hasCommas = decimal === ','
  const fixed = hasCommas ? rewriteCalls(formula, 'FIXED', call => withOtherSigns(call, group)) : formula
  const read = rewriteCalls(fixed, READING, ({ name, given }) => {
    const isRead = (at: number): boolean => name === 'CONCATENATE' || name === 'EXACT' || at === (READ_SECOND.has(name) ? 1 : 0)
    const written = given.map((text, at) => (isRead(at) ? asText(text, hasCommas) : text))
    return written.some((text, at) => text !== given[at]) ? `${name}(${written.join(',')})` : undefined
  })
  return withJoinedTexts(read, operand => (hasCommas || !PLACE.test(operand.trim()) ? asText(operand, hasCommas) : operand))
}

/** The engine writes 17 digits, in which 99.99*1.5 is "149.98499999999999". */
function asText(operand: string, hasCommas: boolean): string {
  const value = operand.trim()
  if (value === '' || WHOLE_NUMBER.test(value) || TEXT_LITERAL.test(value)) return operand
  if (DECIMAL.test(value)) return hasCommas ? `"${value.replace(/^(-?)\./, '$10.').replace('.', ',')}"` : operand
  const write = (number: string): string => {
    const rounded = `VALUE(TEXT(${number},${FIFTEEN_DIGITS}))`
    return hasCommas ? `SUBSTITUTE(${rounded},".",",")` : rounded
  }
  if (!isMany(value) && isNumber(value)) return write(value)
  if (!hasCommas && !PLACE.test(value)) return operand
  if (value.length > LONGEST_REPEATED && !isMany(value)) return `LET(joined,${value},IF(ISNUMBER(joined),${write('joined')},joined))`
  return `IF(ISNUMBER(${value}),${write(value)},${value})`
}

/** The result of one function that answers nothing else, or of adding, multiplying and the like. */
function isNumber(value: string): boolean {
  let depth = 0
  let closed = 0
  for (const { from, kind } of formulaWords(value)) {
    if (kind !== 'mark') continue
    if ('({'.includes(value[from]!)) depth++
    else if (value[from] !== ',' && --depth === 0) closed = closed || from
  }
  if (value.startsWith('(') && closed === value.length - 1) return isNumber(value.slice(1, -1))
  const outside = value.replaceAll(/"[^"]*"|'[^']*'/g, '').replace(/\(.*\)/s, '')
  return /[-+*/^%]/.test(outside) || (NUMBERS.test(value) && closed === value.length - 1)
}

function withOtherSigns({ given }: Call, group: string): string {
  return `SUBSTITUTE(SUBSTITUTE(SUBSTITUTE(FIXED(${given.join(',')}),",","|"),".",","),"|","${group}")`
}

interface Group {
  /** Of the function. */
  name: string
  /** How many arguments came before the present one. */
  argument: number
  text: string
  /** Where the present operand begins. */
  from: number
  isJoined: boolean
}

/** "&" binds more than comparing and less than all else, so what stands between two such signs is one operand. */
function withJoinedTexts(formula: string, write: (operand: string) => string): string {
  if (!formula.includes('&')) return formula
  const groups: Group[] = [{ name: '', argument: 0, text: '', from: 0, isJoined: false }]
  const endOperand = (group: Group, isJoined: boolean): void => {
    // Conditions are read by the engine alone (`written-values.ts`).
    const isRead = isCriterion(group.name, group.argument)
    if ((group.isJoined || isJoined) && !isRead) group.text = group.text.slice(0, group.from) + write(group.text.slice(group.from))
    group.isJoined = isJoined
  }
  for (let at = 0; at < formula.length; at++) {
    const character = formula[at]!
    const group = groups.at(-1)!
    if (character === '"' || character === "'") {
      const end = formula.indexOf(character, at + 1)
      group.text += formula.slice(at, end < 0 ? formula.length : end + 1)
      at = end < 0 ? formula.length : end
    } else if ('({'.includes(character))
      groups.push({ name: nameBefore(group.text), argument: 0, text: character, from: 1, isJoined: false })
    else if (')}'.includes(character) && groups.length > 1) {
      endOperand(group, false)
      groups.pop()
      groups.at(-1)!.text += group.text + character
    } else if ('&,;=<>'.includes(character)) {
      endOperand(group, character === '&')
      if (character === ',') group.argument++
      group.text += character
      group.from = group.text.length
    } else group.text += character
  }
  for (const group of groups) endOperand(group, false)
  return groups.map(({ text }) => text).join('')
}

function nameBefore(text: string): string {
  return /[A-Z]+$/i.exec(text)?.[0].toUpperCase() ?? ''
}
