// The day that slides show where their dates follow the calendar.

import { getUiLang, textLocale } from '../../../common'
import type { Today } from '../render'

export function todayForUser(): Today {
  return { date: new Date(), language: textLocale(getUiLang()) }
}
