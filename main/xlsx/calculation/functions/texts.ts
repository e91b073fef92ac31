// Functions that make texts and look into them.

import { LONGEST_TEXT } from '../../contract'
import { formatValue, readValue, textInFormat, type ValueWriting } from '../../number-format'
import { ANY_WILDCARD, matchesPattern, readPattern } from '../../package'
import { Fail, Matrix, NA, VALUE, type Scalar, type Value } from '../values'
import { anything, cells, firstOne, number, rows, scalar, text, toText, truth, whole, within } from './kinds'
import { rounded } from './numbers'
import { omittable, optional, rest, row, type Context, type FunctionRow } from './row'

/** What people in the West have long had: the first 256 letters of their computers. */
const LATER_LETTERS = '€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008DŽ\u008F\u0090‘’“”•–—˜™š›œ\u009DžŸ'
const LETTERS = Array.from({ length: 256 }, (_, code) => LATER_LETTERS[code - 128] ?? String.fromCharCode(code))

const natural = within(whole, 0, Infinity, VALUE)
const place = within(whole, 1, Infinity, VALUE)
const ofText = (apply: (value: string) => Scalar): FunctionRow => row([text], ([value]) => apply(value))

/** Not a longer one than a cell holds. */
function bounded(value: string): Scalar {
  return value.length > LONGEST_TEXT ? VALUE : value
}

const left = row([text, optional(natural, 1)], ([value, count]) => value.slice(0, count))
const right = row([text, optional(natural, 1)], ([value, count]) => value.slice(Math.max(0, value.length - count)))
const middle = row([text, place, natural], ([value, from, count]) => value.slice(from - 1, from - 1 + count))
const length = ofText(value => value.length)
const replaced = row([text, place, natural, text], ([value, from, count, other]) =>
  bounded(value.slice(0, from - 1) + other + value.slice(from - 1 + count)),
)
const found = row([text, text, optional(place, 1)], ([wanted, value, from]) => placeIn(value.indexOf(wanted, from - 1), value, from))
const searched = row([text, text, optional(place, 1)], ([wanted, value, from]) => {
  if (!ANY_WILDCARD.test(wanted)) return placeIn(value.toLowerCase().indexOf(wanted.toLowerCase(), from - 1), value, from)
  const pattern = [...readPattern(wanted), '*']
  const letters = value.toLowerCase()
  const first = /^[*?~]/.test(pattern[0]!) ? undefined : pattern[0]!
  // Long texts are not read again from each of their letters on.
  if (!matchesPattern(value.slice(from - 1), ['*', ...pattern])) return VALUE
  for (let at = from - 1; at < value.length; at++)
    if ((first === undefined || letters.startsWith(first, at)) && matchesPattern(value.slice(at), pattern)) return at + 1
  return VALUE
})

function placeIn(at: number, value: string, from: number): Scalar {
  return at < 0 || from > value.length + 1 ? VALUE : at + 1
}

function substitute(value: string, old: string, other: string, which: number | undefined): string {
  if (old === '') return value
  const pieces = value.split(old)
  if (which === undefined) return joined(pieces, [other])
  return which >= pieces.length ? value : joined([pieces.slice(0, which).join(old), pieces.slice(which).join(old)], [other])
}

/** With one sign after the other between them. */
function joined(texts: readonly string[], signs: readonly string[]): string {
  let result = ''
  for (const [at, one] of texts.entries()) {
    result += (at === 0 ? '' : (signs[(at - 1) % signs.length] ?? '')) + one
    if (result.length > LONGEST_TEXT) throw VALUE
  }
  return result
}

/** A text that says a number or a date is shown as that, unless the code is for texts. */
function inFormat(value: Exclude<Scalar, Fail>, code: string, { writing }: Context): Scalar {
  const shown = typeof value === 'string' && !code.includes('@') ? (readValue(value, writing)?.value ?? value) : (value ?? 0)
  const result = textInFormat(shown, code, writing.date1904, writing.locale)
  return result === VALUE.code ? VALUE : result
}

function withDecimals(value: number, places: number, code: (decimals: string) => string, { writing }: Context): string {
  const decimals = places > 0 ? `.${'0'.repeat(Math.min(places, 127))}` : ''
  return formatValue(rounded(value, places, Math.round), code(decimals), { separators: writing.separators })
}

/** With signs of its own for decimals and thousands. */
function numberValue(value: string, decimal: string, group: string): Scalar {
  const plain = value.replaceAll(/\s/g, '')
  const percents = /%*$/.exec(plain)![0].length
  const [before = '', ...after] = plain.slice(0, plain.length - percents).split(decimal[0] ?? '.')
  if (after.length > 1 || (group !== '' && after[0]?.includes(group[0]!))) return VALUE
  const digits = [group === '' ? before : before.replaceAll(group[0]!, ''), ...after].join('.')
  if (digits === '') return 0
  return /^[-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?$/i.test(digits) ? Number(digits) / 100 ** percents : VALUE
}

function textsOf(lists: readonly (readonly Scalar[])[], { writing }: Context): string[] {
  return lists.flat().map(cell => toText(cell, writing))
}

/** Where one of several signs stands, each time from the end of the one before. */
function placesOfAny(value: string, signs: readonly string[], isAnyCase: boolean): { from: number; to: number }[] {
  const [inside, wanted] = isAnyCase ? [value.toLowerCase(), signs.map(sign => sign.toLowerCase())] : [value, signs]
  const places: { from: number; to: number }[] = []
  for (let at = 0; at <= inside.length;) {
    const next = wanted
      .flatMap(sign =>
        sign !== '' && inside.includes(sign, at) ? [{ from: inside.indexOf(sign, at), to: inside.indexOf(sign, at) + sign.length }] : [],
      )
      .toSorted((a, b) => a.from - b.from || b.to - a.to)[0]
    if (!next) break
    places.push(next)
    at = next.to
  }
  return places
}

/** TEXTBEFORE and TEXTAFTER. */
function beside(cut: (value: string, place: { from: number; to: number }) => string): FunctionRow {
  return row(
    [text, cells, omittable(whole, 1), omittable(truth, false), omittable(truth, false), omittable(anything, NA)],
    ([value, signs, which, isAnyCase, isEndSign, otherwise], { writing }) => {
      if (which === 0) return VALUE
      const wanted = signs.map(sign => toText(sign, writing))
      if (wanted.includes('')) return cut(value, which > 0 ? { from: 0, to: 0 } : { from: value.length, to: value.length })
      const places = placesOfAny(value, wanted, isAnyCase)
      if (isEndSign) {
        const end = { from: value.length, to: value.length }
        if (which > 0) places.push(end)
        else places.unshift({ from: 0, to: 0 })
      }
      const at = places.at(which > 0 ? which - 1 : which)
      return at ? cut(value, at) : otherwise
    },
  )
}

function split(value: string, signs: readonly string[], isAnyCase: boolean): string[] {
  const pieces: string[] = []
  let from = 0
  for (const place of placesOfAny(value, signs, isAnyCase)) {
    pieces.push(value.slice(from, place.from))
    from = place.to
  }
  return [...pieces, value.slice(from)]
}

/** As it would be written in a formula, if `isStrict`. */
function written(value: Scalar, isStrict: boolean, writing: ValueWriting): string {
  if (value instanceof Fail) return value.code
  return isStrict && typeof value === 'string' ? `"${value.replaceAll('"', '""')}"` : toText(value, writing)
}

const strict = omittable(within(whole, 0, 1, VALUE), 0)

export const TEXTS = {
  LEN: length,
  LENB: length,
  LEFT: left,
  LEFTB: left,
  RIGHT: right,
  RIGHTB: right,
  MID: middle,
  MIDB: middle,
  REPLACE: replaced,
  REPLACEB: replaced,
  FIND: found,
  FINDB: found,
  SEARCH: searched,
  SEARCHB: searched,
  SUBSTITUTE: row([text, text, text, optional(place)], ([value, old, other, which]) => substitute(value, old, other, which)),
  UPPER: ofText(value => value.toUpperCase()),
  LOWER: ofText(value => value.toLowerCase()),
  PROPER: ofText(value => value.toLowerCase().replaceAll(/(?<![\p{L}\p{M}])\p{L}/gu, letter => letter.toUpperCase())),
  TRIM: ofText(value => value.replaceAll(/ +/g, ' ').replace(/^ | $/g, '')),
  CLEAN: ofText(value => value.replaceAll(/[\0-\u001F]/g, '')),
  REPT: row([text, natural], ([value, count]) => (value.length * count > LONGEST_TEXT ? VALUE : value.repeat(count))),
  EXACT: row([text, text], ([a, b]) => a === b),
  T: row([firstOne], ([value]) => (typeof value === 'string' || value instanceof Fail ? value : '')),
  CONCATENATE: row([rest(text)], ([texts]) => joined(texts, [])),
  CONCAT: row([rest(cells)], ([lists], context) => joined(textsOf(lists, context), [])),
  TEXTJOIN: row([cells, truth, rest(cells)], ([signs, isWithoutEmpty, lists], context) => {
    const texts = textsOf(lists, context).filter(one => one !== '' || !isWithoutEmpty)
    return joined(texts, textsOf([signs], context))
  }),
  TEXTBEFORE: beside((value, { from }) => value.slice(0, from)),
  TEXTAFTER: beside((value, { to }) => value.slice(to)),
  TEXTSPLIT: row(
    [text, omittable(cells, []), omittable(cells, []), omittable(truth, false), omittable(truth, false), omittable(anything, NA)],
    ([value, columnSigns, rowSigns, isWithoutEmpty, isAnyCase, filling], context): Value => {
      const pieces = (whole: string, signs: readonly Scalar[]): string[] => {
        const found = split(whole, textsOf([signs], context), isAnyCase)
        return isWithoutEmpty ? found.filter(piece => piece !== '') : found
      }
      const lines = pieces(value, rowSigns).map(line => pieces(line, columnSigns))
      const width = Math.max(...lines.map(line => line.length))
      return new Matrix(lines.map(line => Array.from({ length: width }, (_, at) => line[at] ?? filling)))
    },
  ),

  TEXT: row([scalar, text], ([value, code], context) => inFormat(value, code, context)),
  VALUE: row([scalar], ([value], { writing }) => (typeof value === 'string' ? (readValue(value, writing)?.value ?? VALUE) : (value ?? 0))),
  NUMBERVALUE: row([text, optional(text), optional(text)], ([value, decimal, group], { writing: { separators } }) =>
    numberValue(value, decimal ?? separators.decimal, group ?? separators.group),
  ),
  FIXED: row([number, omittable(whole, 2), optional(truth, false)], ([value, places, isPlain], context) =>
    withDecimals(value, places, decimals => (isPlain ? '0' : '#,##0') + decimals, context),
  ),
  /** Dollars below 0 stand in parentheses. */
  DOLLAR: row([number, omittable(whole, 2)], ([value, places], context) =>
    withDecimals(
      value,
      places,
      decimals => {
        const money = context.workbook.money.replace('0', () => `#,##0${decimals}`)
        return money.startsWith('"$"') ? `${money};(${money})` : money
      },
      context,
    ),
  ),

  CHAR: row([within(whole, 1, 255, VALUE)], ([code]) => LETTERS[code]!),
  /** Others are a question mark. */
  CODE: ofText(value => (value === '' ? VALUE : LETTERS.includes(value[0]!) ? LETTERS.indexOf(value[0]!) : 63)),
  UNICHAR: row([within(whole, 1, 0x10ffff, VALUE)], ([code]) => String.fromCodePoint(code)),
  UNICODE: ofText(value => value.codePointAt(0) ?? VALUE),

  VALUETOTEXT: row([anything, strict], ([value, isStrict], { writing }) => written(value, isStrict === 1, writing)),
  ARRAYTOTEXT: row([rows, strict], ([lists, isStrict], { writing }) => {
    const lines = lists.map(line => line.map(cell => written(cell, isStrict === 1, writing)))
    return isStrict ? `{${lines.map(line => line.join(',')).join(';')}}` : lines.flat().join(', ')
  }),
  HYPERLINK: row([text, omittable(scalar)], ([link, name]) => name ?? link),
  ENCODEURL: ofText(value => encodeURIComponent(value).replaceAll(/[!'()*]/g, sign => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)),
}
