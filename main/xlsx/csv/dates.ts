// Dates in text files, as the numbers that cells hold. Their format shows them as the file writes them.

/** As a file writes all its dates. */
export interface DateWriting {
  order: 'dmy' | 'mdy' | 'ymd'
  sign: string
  /** "05/02/2026", not "5/2/2026". */
  isPadded: boolean
}

const DATE = /^(?:\d{1,2}([-/.])\d{1,2}\1\d{4}|\d{4}([-/.])\d{1,2}\2\d{1,2})$/
const LAST_MONTH = 12
const DAY_MS = 86_400_000
/** 1 March 1900. Programs count the days before it differently. */
const FIRST_SURE_SERIAL = 61

/** Undefined where there are no dates, or nothing tells days from months. `isEuropean`: the day comes first where no date tells. */
export function dateWritingOf(rows: readonly (readonly string[])[], isEuropean: boolean): DateWriting | undefined {
  const dates = rows.flat().filter(field => DATE.test(field))
  if (dates.length === 0) return undefined
  const sign = /\D/.exec(dates[0]!)![0]
  const parts = dates.map(date => date.split(sign))
  const isPadded = parts.flat().every(part => part.length > 1)
  if (parts[0]![0]!.length === 4) return { order: 'ymd', sign, isPadded }
  const [isDayFirst, isDaySecond] = [0, 1].map(place => parts.some(date => date.length === 3 && isDay(date[place]!)))
  if (isDayFirst === isDaySecond && (isDayFirst || !isEuropean)) return undefined
  return { order: isDaySecond ? 'mdy' : 'dmy', sign, isPadded }
}

export function dateFormatOf({ order, sign, isPadded }: DateWriting): string {
  const codes = { d: isPadded ? 'dd' : 'd', m: isPadded ? 'mm' : 'm', y: 'yyyy' }
  return Array.from(order, part => codes[part as 'd']).join(sign)
}

/** Undefined for what is no date, or would be shown in another way than the file writes it. */
export function serialOf(field: string, { order, sign, isPadded }: DateWriting): number | undefined {
  if (!DATE.test(field)) return undefined
  const parts = field.split(sign)
  const [year, month, day] = ['y', 'm', 'd'].map(part => parts[order.indexOf(part)] ?? '')
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)))
  const written = { y: date.getUTCFullYear(), m: date.getUTCMonth() + 1, d: date.getUTCDate() }
  const text = Array.from(order, part => String(written[part as 'y']).padStart(isPadded ? 2 : 1, '0')).join(sign)
  const serial = (date.getTime() - Date.UTC(1899, 11, 30)) / DAY_MS
  return text === field && serial >= FIRST_SURE_SERIAL ? serial : undefined
}

function isDay(part: string): boolean {
  return part.length <= 2 && Number(part) > LAST_MONTH
}
