// Numbers with places for their digits, also in the scientific way.

import { groupThousands, roundDigits } from './digits'
import { DECIMAL, FILL, GROUP } from './marks'
import type { FormatToken } from './parse-format'

/** What a place without a digit shows. */
const PADDING: Record<string, string> = { '0': '0', '?': ' ', '#': '' }

/** `size` is not negative: signs are the caller's business. */
export function numberText(tokens: readonly FormatToken[], size: number): string {
  const exponentAt = tokens.findIndex(({ kind }) => kind === 'exponent')
  if (exponentAt >= 0) return scientificText(tokens, exponentAt, size)
  const { before, after } = atPoint(tokens)
  const first = Math.max(0, before.findIndex(isDigit))
  const last = before.findLastIndex(isDigit)
  // Commas between digits part thousands; those behind the last digit, before the point or at the end, divide by a thousand each.
  const grouped = commasIn(before.slice(first, last + 1)) > 0
  const commas = last < 0 ? 0 : commasIn(before.slice(last + 1)) + commasIn(after.slice(after.findLastIndex(isDigit) + 1))
  const percents = tokens.filter(({ kind }) => kind === 'percent').length
  const digits = roundDigits((size * 100 ** percents) / 1000 ** commas, countDigits(after))
  // A comma before all digits is one.
  const lead = before.slice(0, first).map(token => (token.kind === 'comma' ? GROUP : plainText(token)))
  // ".00" leaves out a zero before the point, but nothing else.
  const unplaced = last < 0 && after.length > 0 ? digits.whole : ''
  return lead.join('') + wholeText(before.slice(first), digits.whole, grouped) + unplaced + decimalsText(after, digits.decimals)
}

/** Digits fill their places from the right; whatever has none goes before the first. */
export function wholeText(tokens: readonly FormatToken[], whole: string, grouped = false): string {
  const places = tokens.filter(isDigit)
  const shown = places.map(({ text }, at) => whole[whole.length - places.length + at] ?? PADDING[text] ?? text)
  const more = whole.slice(0, Math.max(0, whole.length - places.length))
  const texts = grouped ? [groupThousands(more + shown.join(''))] : shown.map((text, at) => (at === 0 ? more + text : text))
  let at = 0
  return tokens.map(token => (isDigit(token) ? (texts[at++] ?? '') : plainText(token))).join('')
}

export function isDigit(token: FormatToken): token is Extract<FormatToken, { kind: 'digit' }> {
  return token.kind === 'digit'
}

export function plainText(token: FormatToken): string {
  if (token.kind === 'text') return token.text
  if (token.kind === 'fill') return FILL + token.text
  return token.kind === 'percent' ? '%' : token.kind === 'slash' ? '/' : ''
}

function decimalsText(tokens: readonly FormatToken[], decimals: string): string {
  const significant = decimals.replace(/0+$/, '').length
  let at = 0
  return tokens
    .map(token => {
      if (token.kind === 'point') return DECIMAL
      if (!isDigit(token)) return plainText(token)
      const place = at++
      return place < significant || token.text === '0' ? decimals[place]! : (PADDING[token.text] ?? token.text)
    })
    .join('')
}

/** With several places before the point the exponent goes in steps of as many. */
function scientificText(tokens: readonly FormatToken[], exponentAt: number, size: number): string {
  const mantissa = tokens.slice(0, exponentAt)
  const { before, after } = atPoint(mantissa)
  const step = Math.max(1, countDigits(before))
  let exponent = size === 0 ? 0 : Math.floor(Number(size.toExponential().split('e')[1]) / step) * step
  if (roundDigits(size / 10 ** exponent, countDigits(after)).whole.length > step) exponent += step
  const { sign } = tokens[exponentAt] as Extract<FormatToken, { kind: 'exponent' }>
  const exponentSign = exponent < 0 ? '-' : sign === '+' ? '+' : ''
  return `${numberText(mantissa, size / 10 ** exponent)}E${exponentSign}${wholeText(tokens.slice(exponentAt + 1), String(Math.abs(exponent)))}`
}

function atPoint(tokens: readonly FormatToken[]): { before: readonly FormatToken[]; after: readonly FormatToken[] } {
  const point = tokens.findIndex(({ kind }) => kind === 'point')
  return point < 0 ? { before: tokens, after: [] } : { before: tokens.slice(0, point), after: tokens.slice(point) }
}

function countDigits(tokens: readonly FormatToken[]): number {
  return tokens.filter(isDigit).length
}

function commasIn(tokens: readonly FormatToken[]): number {
  return tokens.filter(({ kind }) => kind === 'comma').length
}
