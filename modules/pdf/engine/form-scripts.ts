// What forms ask of their fields by calls that every reader knows. They are only read: no script of a file is ever run.

import type { FieldTotal, NumberLook } from './messages'

const STRING = String.raw`"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'`
const TOTAL = /^\s*AFSimple_Calculate\s*\(\s*["'](SUM|PRD|AVG|MIN|MAX)["']\s*,(.*)\)\s*;?\s*$/s
const LOOK = new RegExp(
  String.raw`^\s*AFNumber_Format\s*\(\s*(\d+)\s*,\s*(\d)\s*,\s*\d\s*,\s*\d\s*,\s*(${STRING})\s*,\s*(true|false)\s*\)\s*;?\s*$`,
)
/** Between thousands, and before decimals. */
const SEPARATORS = [[',', '.'], ['', '.'], ['.', ','], ['', ','], ['’', '.']] as const // prettier-ignore
const MOST_DECIMALS = 20

export function readTotal(script: string): FieldTotal | undefined {
  const [, how, names = ''] = TOTAL.exec(script) ?? []
  if (!how) return undefined
  const texts = [...names.matchAll(new RegExp(STRING, 'g'))].map(([text]) => textOf(text))
  // Without a list, one text names all fields.
  const of = /\[|\bArray\b/.test(names) ? texts : texts.flatMap(text => text.split(/\s*,\s*/))
  return { how: how as FieldTotal['how'], of }
}

export function readNumberLook(script: string): NumberLook | undefined {
  const [, decimals, style, currency = '', isBefore] = LOOK.exec(script) ?? []
  if (decimals === undefined) return undefined
  const [group, point] = SEPARATORS[Number(style)] ?? SEPARATORS[0]
  const sign = textOf(currency)
  const [before, after] = isBefore === 'true' ? [sign, ''] : ['', sign]
  return { decimals: Math.min(Number(decimals), MOST_DECIMALS), group, point, before, after }
}

function textOf(written: string): string {
  return written.slice(1, -1).replaceAll(/\\(?:u([\da-f]{4})|x([\da-f]{2})|(.))/gi, (_, long?: string, short?: string, plain?: string) => {
    const code = long ?? short
    return code === undefined ? plain! : String.fromCharCode(Number.parseInt(code, 16))
  })
}
