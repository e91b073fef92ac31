// How others write what comes from them in a text or table, as far as that shows.

import type { Separators } from './format-value'
import { readValue, type ValueWriting } from './read-value'

const WITH_POINTS: Separators = { decimal: '.', group: ',' }
const WITH_COMMAS: Separators = { decimal: ',', group: '.' }
/** A point between digits alone may part the number of a clause, and three figures behind a comma may be thousands. */
const SURE_AMOUNT = { '.': /,\d{3}\.\d|[^\d\s.,+-].*\d\.\d|\d\.\d.*[^\d\s.,+-]/, ',': /\.\d{3},\d|\d,\d\d(?!\d)/ }
const DATE = /^\d{1,2}([-/.])\d{1,2}\1\d{4}(?!\d)/

/** `usual`: the user's own way, which holds for all that may be read so. */
export function writingIn(texts: readonly string[], usual: ValueWriting): ValueWriting {
  const other = usual.separators.decimal === ',' ? WITH_POINTS : WITH_COMMAS
  const isOnlyIn = (writing: Separators, without: Separators): boolean =>
    texts.some(text => SURE_AMOUNT[writing.decimal as '.' | ','].test(text) && isNumber(text, writing) && !isNumber(text, without))
  const isNumber = (text: string, separators: Separators): boolean => readValue(text, { ...usual, separators })?.kind === 'number'
  const isOther = isOnlyIn(other, usual.separators) && !isOnlyIn(usual.separators, other)
  // Who has decimal commas begins with the day.
  const usualOrder = isOther && other.decimal === ',' ? 'dmy' : usual.dateOrder
  const dates = texts.filter(text => DATE.test(text))
  return {
    ...usual,
    separators: isOther ? other : usual.separators,
    dateOrder: dayAndMonthIn(dates, usualOrder) ?? usual.dateOrder,
  }
}

/** The order of both in dates that end with their year: `usual` where none of them tells, undefined where they contradict each other. */
export function dayAndMonthIn<Usual>(dates: readonly string[], usual: Usual): 'dmy' | 'mdy' | Usual | undefined {
  const [isDayFirst, isDaySecond] = [/^(?:1[3-9]|[23]\d)\D/, /^\d{1,2}\D(?:1[3-9]|[23]\d)\D/].map(pattern =>
    dates.some(date => pattern.test(date)),
  )
  if (isDayFirst && isDaySecond) return undefined
  return isDayFirst ? 'dmy' : isDaySecond ? 'mdy' : usual
}
