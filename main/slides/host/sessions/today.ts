// The day that slides show where their dates follow the calendar.

import { getUiLang, textLocale } from '../../../../common'
import type { FieldValues } from '../../render'

export function todayForUser(): NonNullable<FieldValues['today']> {
  return { date: new Date(), language: textLocale(getUiLang()) }
}
