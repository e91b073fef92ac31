// Dates and times as people type them, as the numbers that cells hold.

import { serialOfTime } from '../../../../common'

const DATE = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?:[T ](\d{1,2}:\d{1,2}(?::\d{1,2})?))?$/
const TIME = /^(\d{1,2}):(\d{1,2})(?::(\d{1,2}))?$/
const DAY_SECONDS = 86_400

/** Days since the end of 1899, the time as a fraction. Nothing for any other text. */
export function dateToSerial(text: string): number | undefined {
  const found = DATE.exec(text.trim())
  if (!found) return undefined
  const [, year, month, day, time = '0:0'] = found
  const days = serialOfTime(Date.UTC(Number(year), Number(month) - 1, Number(day)))
  return days + timeToFraction(time)!
}

export function timeToFraction(text: string): number | undefined {
  const found = TIME.exec(text.trim())
  if (!found) return undefined
  const [, hours, minutes, seconds = 0] = found
  return (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / DAY_SECONDS
}
