// The text that a cell shows: its value in its number format.

import { ownEntry } from '../../../common'
import { dateText } from './date-text'
import { generalText } from './digits'
import { fractionText } from './fraction-text'
import { DECIMAL, FILL, GROUP } from './marks'
import { numberText, plainText } from './number-text'
import { parseFormat, type FormatCondition, type FormatSection } from './parse-format'

export interface FormatSettings {
  date1904?: boolean
  /** Names months and days where the format says no language. */
  locale?: string
  /** The separators of the format's code, a point and a comma, if nothing else is said. */
  separators?: Separators
  /** For false and true. */
  truthWords?: readonly [string, string]
  /** For errors that are called otherwise in the user's language. */
  errorNames?: Readonly<Record<string, string>>
}

export interface Separators {
  decimal: string
  group: string
}

export interface ShownValue {
  text: string
  /** The colour of the format's section, "#" and six digits. */
  color?: string
  /** A character that fills the room that the cell has left, in front of this place in the text. */
  fill?: { at: number; character: string }
}

/** What a column shows that is too narrow; here, a value that its format cannot show. */
const UNSHOWABLE = '#######'

/** Without a code, as "General". */
export function formatValue(value: string | number | boolean | null, code?: string, settings?: FormatSettings): string {
  return showValue(value, code, settings).text
}

/** The same with what a text alone cannot tell. */
export function showValue(value: string | number | boolean | null, code = 'General', settings: FormatSettings = {}): ShownValue {
  if (value === null) return { text: '' }
  if (typeof value === 'boolean') return { text: (settings.truthWords ?? ['FALSE', 'TRUE'])[Number(value)]! }
  const sections = parseFormat(code)
  if (typeof value === 'string') return textIn(sections, ownEntry(settings.errorNames, value) ?? value, settings)
  return finished(numberIn(sections, value, settings), settings, chooseSection(sections, value)?.section.color)
}

function finished(marked: string, { separators = { decimal: '.', group: ',' } }: FormatSettings, color?: string): ShownValue {
  const [start = '', ...afterFills] = marked.replaceAll(DECIMAL, separators.decimal).replaceAll(GROUP, separators.group).split(FILL)
  // Only the first filling counts.
  const [character = ' '] = afterFills[0] ?? ''
  return {
    text: start + afterFills.map(piece => piece.slice((piece[Symbol.iterator]().next().value ?? '').length)).join(''),
    ...(color && { color }),
    ...(afterFills.length > 0 && { fill: { at: start.length, character } }),
  }
}

/** The fourth section is for texts, or a last one that names the text. */
function textIn(sections: readonly FormatSection[], value: string, settings: FormatSettings): ShownValue {
  const section = sections[3] ?? sections.findLast(({ type }) => type === 'text')
  if (!section) return { text: value }
  return finished(section.tokens.map(token => (token.kind === 'string' ? value : plainText(token))).join(''), settings)
}

function numberIn(sections: readonly FormatSection[], value: number, { date1904 = false, locale = 'en' }: FormatSettings): string {
  const chosen = chooseSection(sections, value)
  if (!chosen) return UNSHOWABLE
  const { section, hidesSign } = chosen
  if (section.type === 'date') return dateText(section, value, date1904, locale) ?? UNSHOWABLE
  const size = Math.abs(value)
  const sign = value < 0 && !hidesSign ? '-' : ''
  if (section.type === 'text')
    return section.tokens.map(token => (token.kind === 'string' ? sign + generalText(size) : plainText(token))).join('')
  if (section.type === 'general') {
    return sign + section.tokens.map(token => (token.kind === 'general' ? generalText(size) : plainText(token))).join('')
  }
  const text = section.type === 'fraction' ? fractionText(section.tokens, size) : numberText(section.tokens, size)
  // A number that is rounded to nothing has no sign; what it would be divided by does not count.
  return sign && /^[^/]*[1-9]/.test(text) ? sign + text : text
}

const GENERAL = parseFormat('General')[0]!

interface Choice {
  section: FormatSection
  /** The section is for negative numbers alone, and says so in its own way. */
  hidesSign: boolean
}

function chooseSection(sections: readonly FormatSection[], value: number): Choice | undefined {
  const numeric = sections.slice(0, 3).filter(({ type }, at) => at === 0 || type !== 'text')
  const [first, second, third] = numeric
  if (numeric.some(({ condition }) => condition)) {
    for (const section of numeric.slice(0, 2)) {
      const condition =
        section.condition ??
        (section === first ? { operator: '>', limit: 0 } : numeric.length > 2 ? { operator: '<', limit: 0 } : undefined)
      if (!condition || holds(condition, value)) return { section, hidesSign: condition !== undefined && isNegativeOnly(condition) }
    }
    // For what a single condition leaves over there is no other section.
    if (!second) return { section: GENERAL, hidesSign: false }
    return third && { section: third, hidesSign: false }
  }
  if (value < 0 && second) return { section: second, hidesSign: true }
  if (value === 0 && third) return { section: third, hidesSign: false }
  return first && { section: first, hidesSign: false }
}

function holds({ operator, limit }: FormatCondition, value: number): boolean {
  if (operator === '=') return value === limit
  if (operator === '<>') return value !== limit
  if (operator === '<') return value < limit
  if (operator === '<=') return value <= limit
  return operator === '>' ? value > limit : value >= limit
}

function isNegativeOnly({ operator, limit }: FormatCondition): boolean {
  return (operator === '<' && limit <= 0) || ((operator === '<=' || operator === '=') && limit < 0)
}
