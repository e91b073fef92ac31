// Numbers and dates within texts, as the user writes them: ">=01/03/2025" beside a column, and VALUE("1.234,56"). Files keep them as they
// were typed, and every program reads them in the language that it speaks.

import { readValue, type ValueWriting } from '../../../../main/xlsx/number-format'
import { rewriteCalls, type Call } from './function-calls'
import { isMany } from './each-value'
import { TEXT_LITERAL, readReference } from './given'

const CRITERIA = new Set('COUNTIF SUMIF AVERAGEIF COUNTIFS SUMIFS AVERAGEIFS MAXIFS MINIFS'.split(' '))
const DATES = new Set(['date', 'day', 'month'])
const EQUAL_TO = /^\s*"=?([^"<>=]+)"\s*$/
const CONDITION = /^(<>|[<>]=?|=|)(.+)$/s
const LITERAL = /"((?:[^"]|"")*)"/g
const CONSTANT = String.raw`(?:"(?:[^"]|"")*"|-?[\d.]+)`
/** A text, or values in braces. */
const CONSTANTS = new RegExp(String.raw`^\s*(?:"(?:[^"]|"")*"|\{\s*${CONSTANT}(?:\s*[,;]\s*${CONSTANT})*\s*\})\s*$`)

/** VALUE and DATEVALUE. */
export function withWrittenValues(formula: string, writing: ValueWriting): string {
  if (!/VALUE\(/i.test(formula)) return formula
  const numbers = rewriteCalls(formula, 'VALUE', call => numberOf(call, writing))
  return rewriteCalls(numbers, 'DATEVALUE', call => dateOf(call, writing))
}

/**
 * A condition in quotes as the engine reads it. Cells may also have a number or a month as a text: `asText` finds those.
 */
export function readCondition(written: string, writing: ValueWriting): { criterion: string; asText?: string } {
  const criterion = written.replace(/^\s*"([^"]*)"\s*&\s*"([^"]*)"\s*$/, '"$1$2"')
  if (!CONSTANTS.test(criterion)) return { criterion }
  const read = criterion.replaceAll(LITERAL, (whole, text: string) => englishCondition(text.replaceAll('""', '"'), writing) ?? whole)
  const isNumber = /^\s*"=?[-+]?[\d.,\s]+"\s*$/.test(criterion) && /[,\s]/.test(criterion.trim())
  const isMonth = readValue(EQUAL_TO.exec(criterion)?.[1] ?? '', writing)?.kind === 'month'
  const hasText = (isNumber || isMonth) && read !== criterion
  return { criterion: read, ...(hasText && { asText: criterion }) }
}

/**
 * What other conditions say is known only once the formula is calculated. The engine reads dates in them as the user does, but only plain
 * numbers with a point. Those for each of many values stay as they are.
 */
export function withReadConditions(formula: string, decimal: string): string {
  if (!/IFS?\(/i.test(formula)) return formula
  return rewriteCalls(formula, CRITERIA, ({ name, given }) => {
    const written = given.map((text, at) => (isCriterion(name, at) && !isMany(text) ? readLater(text, decimal) : text))
    return written.some((text, at) => text !== given[at]) ? `${name}(${written.join(',')})` : undefined
  })
}

export function isCriterion(name: string, argument: number): boolean {
  if (!CRITERIA.has(name)) return false
  return name.endsWith('S') ? argument > 0 && argument % 2 === (name === 'COUNTIFS' ? 1 : 0) : argument === 1
}

function readLater(criterion: string, decimal: string): string {
  const compared = /^(\s*"(?:<>|[<>]=?|=)"\s*&)(.+)$/s.exec(criterion)
  const value = (compared?.[2] ?? criterion).trim()
  // Other texts and calculated numbers are what they are.
  if (readReference(value)?.corners.length !== 1) return criterion
  const plain = decimal === ',' ? `SUBSTITUTE(SUBSTITUTE(${value},".",""),",","")` : `SUBSTITUTE(${value},",","")`
  if (compared) return `${compared[1]}IF(ISTEXT(${value}),IF(${plain}<>${value},IFERROR(${numberIn(value)},${value}),${value}),${value})`
  // The signs may stand in the cell, too.
  const after = (signs: number): string => `LEFT(${value},${signs})&${numberIn(`MID(${value},${signs + 1},255)`)}`
  const isSign = (at: number): string => `ISNUMBER(FIND(MID(${value},${at},1),"<>="))`
  const read = `IF(${isSign(1)},IF(${isSign(2)},${after(2)},${after(1)}),${numberIn(value)})`
  return `IF(ISTEXT(${value}),IF(${plain}<>${value},IFERROR(${read},${value}),${value}),${value})`
}

/** In quotes. Undefined for one that the engine reads alike. */
function englishCondition(text: string, writing: ValueWriting): string | undefined {
  const [, sign = '', rest = ''] = CONDITION.exec(text) ?? []
  const found = readValue(rest, writing)
  // What differs from a month differs from its text: most cells have that.
  if (found) return found.kind === 'day' || (found.kind === 'month' && sign === '<>') ? undefined : `"${sign}${found.value}"`
  // "1.5" is a text where decimals follow a comma. With a space behind it the engine takes it for one, too.
  return /[<>]/.test(sign) && sign !== '<>' && Number(rest) ? `"${text} "` : undefined
}

function numberOf({ given: [text = '', ...more] }: Call, writing: ValueWriting): string | undefined {
  const literal = TEXT_LITERAL.exec(text)?.[1]
  if (more.length > 0) return undefined
  if (literal !== undefined) return `(${readValue(literal, writing)?.value ?? '#VALUE!'})`
  return writing.separators.decimal === ',' ? forEach(text, one => `IF(ISTEXT(${one}),${numberIn(one)},VALUE(${one}))`) : undefined
}

/** The engine's own has the American order everywhere. */
function dateOf({ given: [text = ''] }: Call, writing: ValueWriting): string | undefined {
  const literal = TEXT_LITERAL.exec(text)?.[1]
  if (literal === undefined) return forEach(text, one => `IF(ISTEXT(${one}),INT(VALUE(SUBSTITUTE(${one},".","/"))),#VALUE!)`)
  const found = readValue(literal, writing)
  return `(${found && DATES.has(found.kind) ? Math.floor(found.value) : '#VALUE!'})`
}

function forEach(text: string, write: (one: string) => string): string {
  if (isMany(text)) return `MAP(${text},LAMBDA(written,${write('written')}))`
  return readReference(text) ? write(text) : `LET(written,${text},${write('written')})`
}

/**
 * "1.234" is a number with three decimals for the engine, whatever language it speaks; as money it is not. What is no money may be a date,
 * which it knows with slashes.
 */
function numberIn(text: string): string {
  return `IFERROR(VALUE(SUBSTITUTE(SUBSTITUTE(${text}," ",""),UNICHAR(160),"")&"€"),VALUE(SUBSTITUTE(${text},".","/")))`
}
