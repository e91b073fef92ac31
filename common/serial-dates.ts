// Days as workbooks count them. Their first is 1 January 1900, and their sixtieth 29 February 1900, a day that never was.

const DAY_MS = 86_400_000
/** 1 January 1970. */
const EPOCH_SERIAL = 25_569
const FIRST_MARCH_1900 = 61
/** Some workbooks begin with the year 1904 instead. */
export const DAYS_TO_1904 = 1462

/** The time of day is its fraction. */
export function serialOfTime(timeMs: number): number {
  const days = timeMs / DAY_MS + EPOCH_SERIAL
  return days < FIRST_MARCH_1900 ? days - 1 : days
}

/** Pivot tables and charts take the days before March 1900 for the day before. */
export function chartTimeOfSerial(serial: number): number {
  return (serial - EPOCH_SERIAL) * DAY_MS
}

export function timeOfSerial(serial: number): number {
  return chartTimeOfSerial(serial < FIRST_MARCH_1900 - 1 ? serial + 1 : serial)
}

/** Undefined for a day that is not in the calendar. Months count from 1. */
export function serialOfDay(year: number, month: number, day: number): number | undefined {
  const date = new Date(Date.UTC(year, month - 1, day))
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day ? serialOfTime(date.getTime()) : undefined
}
