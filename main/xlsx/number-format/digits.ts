// Decimal digits of a number, rounded as spreadsheets do: fifteen digits count, and halves go away from zero.

import { DECIMAL, GROUP } from './marks'

export interface Digits {
  /** Without leading zeros; empty for zero. */
  whole: string
  /** As many as were asked for. */
  decimals: string
}

const PRECISION = 15

/** The digits of a number that is not negative. */
export function roundDigits(value: number, places: number): Digits {
  const [mantissa = '', exponentText] = value.toExponential(PRECISION - 1).split('e')
  const digits = mantissa.replace('.', '')
  // The point stands after this many of the digits; fewer than none means zeros before them.
  const point = value === 0 ? 0 : Number(exponentText) + 1
  const all = point < 0 ? '0'.repeat(Math.min(-point, places + 1)) + digits : digits
  const wholeLength = Math.max(0, point)
  const kept = wholeLength + places
  let rounded = all.slice(0, kept).padEnd(kept, '0')
  if (Number(all[kept] ?? 0) >= 5) rounded = increment(rounded)
  const extra = rounded.length - kept
  return { whole: rounded.slice(0, wholeLength + extra).replace(/^0+/, ''), decimals: rounded.slice(wholeLength + extra) }
}

/** The same as a number. */
export function roundNumber(value: number, places: number): number {
  const { whole, decimals } = roundDigits(Math.abs(value), places)
  return Number(`${value < 0 ? '-' : ''}${whole || '0'}.${decimals}`)
}

/** Blanks that keep the place of digits keep that of their commas too. */
export function groupThousands(whole: string): string {
  let text = ''
  for (let at = 0; at < whole.length; at++) {
    const isGroupStart = at > 0 && (whole.length - at) % 3 === 0
    text += (isGroupStart ? (whole[at - 1] === ' ' ? ' ' : GROUP) : '') + whole[at]
  }
  return text
}

/** As "General" shows it: no more than eleven characters, without the sign. */
export function generalText(value: number): string {
  const size = Math.abs(value)
  const sign = value < 0 ? '-' : ''
  if (size === 0) return '0'
  if (size >= 1e-4 && size < 1e11) {
    const { whole, decimals } = roundDigits(size, Math.max(0, 10 - Math.max(1, Math.floor(Math.log10(size)) + 1)))
    if (whole.length <= 11) return sign + (whole || '0') + `.${decimals}`.replace(/\.?0*$/, '').replace('.', DECIMAL)
  }
  const [mantissa = '', exponent = ''] = size.toExponential(5).split('e')
  return `${sign}${mantissa.replace(/\.?0*$/, '').replace('.', DECIMAL)}E${exponent[0]}${exponent.slice(1).padStart(2, '0')}`
}

function increment(digits: string): string {
  const nines = /9*$/.exec(digits)![0].length
  const at = digits.length - nines - 1
  const zeros = '0'.repeat(nines)
  return at < 0 ? `1${zeros}` : digits.slice(0, at) + String(Number(digits[at]) + 1) + zeros
}
