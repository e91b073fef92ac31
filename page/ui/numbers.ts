// Numbers as people write them.

import { tableOf } from '../../common'

const MM = tableOf({ mm: 1, cm: 10, in: 25.4, '"': 25.4, pt: 25.4 / 72, px: 25.4 / 96 })

/** Making one takes longer than all else that a field does, and a panel has dozens. */
const formats = new Map<string, Intl.NumberFormat>()

/** Without groups of digits, so that it can be typed again. */
export function writtenNumber(value: number, decimals: number): string {
  const { lang } = document.documentElement
  const key = `${lang} ${decimals}`
  const known = formats.get(key)
  if (known) return known.format(value)
  const format = new Intl.NumberFormat(lang || undefined, { maximumFractionDigits: decimals, useGrouping: false, numberingSystem: 'latn' })
  formats.set(key, format)
  return format.format(value)
}

/** Many write a comma where others write a point. Nothing for what is no number, or has a unit that says something else. */
export function parseNumber(text: string, unit?: string): number | undefined {
  const [, digits, typed = ''] = /^\s*([-+−]?(?:\d+(?:[.,]\d*)?|[.,]\d+))\s*(\D*?)\s*$/.exec(text) ?? []
  if (digits === undefined) return undefined
  const number = Number(digits.replace(',', '.').replace('−', '-'))
  const own = typed.toLowerCase()
  if (own === '' || own === unit?.toLowerCase()) return number
  const [from, to] = [MM[own], unit && MM[unit]]
  return from && to ? (number * from) / to : undefined
}
