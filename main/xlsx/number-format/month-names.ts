// Months by the names that people write, alone and within dates: "março" and "mar", "март" and "марта".

import { perLocale } from '../../../common'

const MONTHS = Array.from({ length: 12 }, (_, month) => Date.UTC(2025, month, 1))
const WRITINGS: readonly Intl.DateTimeFormatOptions[] = (['long', 'short'] as const).flatMap(month => [
  { month },
  { month, day: 'numeric' },
])

/** From 1. Undefined for any other word. */
export function monthNamed(word: string, locale: string): number | undefined {
  const months = monthNames(locale)
  const name = plainName(word)
  // Hebrew writes "in" onto the month.
  return months.get(name) ?? (locale.startsWith('he') ? months.get(name.replace(/^ב/, '')) : undefined)
}

const monthNames = perLocale(locale => {
  const names = new Map<string, number>()
  // The British shorten September to "Sept".
  for (const writtenIn of locale === 'en-US' ? ['en-GB', locale] : [locale]) {
    for (const options of WRITINGS) {
      const format = new Intl.DateTimeFormat(writtenIn, { calendar: 'gregory', timeZone: 'UTC', ...options })
      for (const [at, time] of MONTHS.entries()) {
        const name = format.formatToParts(time).find(({ type }) => type === 'month')!.value
        if (/^\p{L}/u.test(name)) names.set(plainName(name), at + 1)
      }
    }
  }
  return names
})

function plainName(word: string): string {
  return word.toLowerCase().replaceAll('.', '')
}
