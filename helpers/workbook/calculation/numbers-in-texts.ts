// Numbers that become parts of texts: "Total: "&A1 says "Total: 1234,5" to whoever writes a comma before decimals. The engine writes a
// point, so numbers are written here before they are joined.

import { isMany } from './each-value'
import { rewriteCalls } from './function-calls'
import { TEXT_LITERAL } from './given'

/** Of what these are given first, or in the second place, they read the signs. */
const READ_FIRST = new Set('LEFT RIGHT MID LEN SUBSTITUTE REPLACE TRIM UPPER LOWER PROPER EXACT CONCATENATE'.split(' '))
const READ_SECOND = new Set('FIND SEARCH'.split(' '))
const READING = new Set([...READ_FIRST, ...READ_SECOND])
const ANY_OF_THEM = new RegExp(`&|\\b(?:FIXED|${[...READING].join('|')})\\(`, 'i')
/** Calls of these are no numbers. */
const TEXTS =
  /^(?:TEXT|LEFT|RIGHT|MID|TRIM|UPPER|LOWER|PROPER|SUBSTITUTE|REPLACE|REPT|CHAR|UNICHAR|CONCAT|CONCATENATE|TEXTJOIN)\([^()]*\)$/i
const WHOLE_NUMBER = /^-?\d+$/
const DECIMAL = /^-?\d*\.\d+$/
/** Something simple, which may be calculated twice. */
const PLACE = /^(?:(?:'(?:[^']|'')+'|[\p{L}\p{N}_.]+)!)?[\p{L}\p{N}_.$:]+$/u

/** For languages that write a comma before decimals. */
export function withNumbersInTexts(formula: string, group: string): string {
  if (!ANY_OF_THEM.test(formula)) return formula
  const fixed = rewriteCalls(
    formula,
    'FIXED',
    ({ given }) => `SUBSTITUTE(SUBSTITUTE(SUBSTITUTE(FIXED(${given.join(',')}),",","|"),".",","),"|","${group}")`,
  )
  return withJoinedTexts(
    rewriteCalls(fixed, READING, ({ name, given }) => {
      const isRead = (at: number): boolean => name === 'CONCATENATE' || name === 'EXACT' || at === (READ_SECOND.has(name) ? 1 : 0)
      const written = given.map((text, at) => (isRead(at) ? asText(text) : text))
      return written.some((text, at) => text !== given[at]) ? `${name}(${written.join(',')})` : undefined
    }),
  )
}

interface Group {
  text: string
  /** Where the present operand begins. */
  from: number
  isJoined: boolean
}

/** "&" binds more than comparing and less than all else, so what stands between two such signs is one operand. */
function withJoinedTexts(formula: string): string {
  if (!formula.includes('&')) return formula
  const groups: Group[] = [{ text: '', from: 0, isJoined: false }]
  const endOperand = (group: Group, isJoined: boolean): void => {
    if (group.isJoined || isJoined) group.text = group.text.slice(0, group.from) + asText(group.text.slice(group.from))
    group.isJoined = isJoined
  }
  for (let at = 0; at < formula.length; at++) {
    const character = formula[at]!
    const group = groups.at(-1)!
    if (character === '"' || character === "'") {
      const end = formula.indexOf(character, at + 1)
      group.text += formula.slice(at, end < 0 ? formula.length : end + 1)
      at = end < 0 ? formula.length : end
    } else if ('({'.includes(character)) groups.push({ text: character, from: 1, isJoined: false })
    else if (')}'.includes(character) && groups.length > 1) {
      endOperand(group, false)
      groups.pop()
      groups.at(-1)!.text += group.text + character
    } else if ('&,;=<>'.includes(character)) {
      endOperand(group, character === '&')
      group.text += character
      group.from = group.text.length
    } else group.text += character
  }
  for (const group of groups) endOperand(group, false)
  return groups.map(({ text }) => text).join('')
}

function asText(operand: string): string {
  const value = operand.trim()
  if (value === '' || WHOLE_NUMBER.test(value) || TEXT_LITERAL.test(value) || TEXTS.test(value)) return operand
  if (DECIMAL.test(value)) return `"${value.replace(/^(-?)\./, '$10.').replace('.', ',')}"`
  return PLACE.test(value) || isMany(value)
    ? `IF(ISNUMBER(${value}),SUBSTITUTE(${value},".",","),${value})`
    : `LET(joined,${value},IF(ISNUMBER(joined),SUBSTITUTE(joined,".",","),joined))`
}
