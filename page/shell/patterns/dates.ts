/*
 * Formats a date with its month in short form for the given locale; a missing or unreadable value
 * gives an empty string, because `format` would throw.
 */
import { perLocale } from '../../../common'

const formatterOf = perLocale(locale => new Intl.DateTimeFormat(locale, { year: 'numeric', month: 'short', day: 'numeric' }))

/** Empty for no date. */
export function formatDate(value: string | undefined, dateLocale: string): string {
  const date = new Date(value ?? '')
  return Number.isNaN(date.getTime()) ? '' : formatterOf(dateLocale).format(date)
}
