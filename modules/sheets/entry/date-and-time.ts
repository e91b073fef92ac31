// The present day and time, as the user writes them.

import { serialOfTime } from '../../../common'
import { formatValue, type FormatSettings } from '../../../main/xlsx/number-format'
import type { TypingRules } from './typed-value'

export function dateAndTime({ shortDate }: TypingRules, format: FormatSettings): { date: string; time: string } {
  const now = new Date()
  // getTimezoneOffset is UTC minus local time in minutes, so subtracting it gives the clock on the
  // wall: two hours east of UTC it is -120, which adds 7,200,000 ms.
  const serial = serialOfTime(now.getTime() - now.getTimezoneOffset() * 60_000)
  const settings = { ...format, date1904: false }
  return { date: formatValue(serial, shortDate, settings), time: formatValue(serial, 'hh:mm', settings) }
}
