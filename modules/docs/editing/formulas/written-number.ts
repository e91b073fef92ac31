// Numbers as people and formulas write them in tables, with either sign before the decimals.

import type { Decimal } from './expression'

const CURRENCY = /\p{Sc}|\b(?:EUR|USD|GBP|BRL|CHF)\b|R(?=\$)|[\s\u00a0\u202f]/gu

/** Nothing for text that is more or less than a number. */
export function numberIn(text: string, decimal: Decimal): number | undefined {
  const plain = text.replaceAll(CURRENCY, '')
  const [group, digits] =
    decimal === ',' ? ['.', /^-?(?:\d{1,3}(?:\.\d{3})+|\d+)(?:,\d+)?$/] : [',', /^-?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?$/]
  return digits.test(plain) ? Number(plain.replaceAll(group, '').replace(decimal, '.')) : undefined
}

/** As the old number was written. Only a formula that says how (`\#`) rounds. */
export function writtenLike(value: number, old: string, decimal: Decimal, picture: string | undefined): string {
  const group = decimal === ',' ? '.' : ','
  const [, before = '', digits = '', behind = ''] = /^([^\d-]*)-?([\d.,]+)(.*)$/s.exec(old) ?? []
  const shown = digits.includes(decimal) ? digits.length - digits.lastIndexOf(decimal) - 1 : 0
  const exact = String(Number(value.toPrecision(12))).split('.')[1]?.length ?? 0
  const [whole = '', rest] = Math.abs(value)
    .toFixed(picture === undefined ? Math.max(shown, exact) : shown)
    .split('.')
  const isGrouped = digits.includes(group) || picture?.includes(`#${group}##`) === true
  const grouped = isGrouped ? whole.replaceAll(/\B(?=(?:\d{3})+$)/g, group) : whole
  return before + (value < 0 ? '-' : '') + grouped + (rest ? decimal + rest : '') + behind
}
