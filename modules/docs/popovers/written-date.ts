// A date as a control of the document wants it written: "d MMMM yyyy", or "d 'de' MMMM 'de' yyyy".

const PARTS: Readonly<Record<string, Intl.DateTimeFormatOptions>> = {
  d: { day: 'numeric' },
  dd: { day: '2-digit' },
  ddd: { weekday: 'short' },
  dddd: { weekday: 'long' },
  M: { month: 'numeric' },
  MM: { month: '2-digit' },
  MMM: { month: 'short' },
  MMMM: { month: 'long' },
  yy: { year: '2-digit' },
  yyyy: { year: 'numeric' },
}

/** `day` as "2026-05-04". */
export function writtenDate(day: string, format: string, language: string): string {
  const date = new Date(`${day}T00:00:00Z`)
  const written = (part: string): string => {
    const pieces = new Intl.DateTimeFormat(language, { ...PARTS[part], timeZone: 'UTC' }).formatToParts(date)
    // Some languages add a word to a number, which the format has already.
    return pieces.find(({ type }) => type !== 'literal')!.value
  }
  return format.replace(/'([^']*)'|d{1,4}|M{1,4}|y{4}|yy/g, (part, quoted: string | undefined) => quoted ?? written(part))
}
