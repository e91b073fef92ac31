// What stands between the digits of numbers in the language that the program speaks, as other programs write them in that of the system.

import { getUiLang } from './i18n'
import { htmlLang, type Lang } from './languages'

interface NumberSeparators {
  decimal: string
  group: string
}

const known = new Map<Lang, NumberSeparators>()

export function numberSeparators(lang = getUiLang()): NumberSeparators {
  let separators = known.get(lang)
  if (!separators) {
    const parts = new Intl.NumberFormat(htmlLang(lang), { numberingSystem: 'latn', useGrouping: 'always' }).formatToParts(-1234567.8)
    const sign = (type: string): string => parts.find(part => part.type === type)!.value
    known.set(lang, (separators = { decimal: sign('decimal'), group: sign('group') }))
  }
  return separators
}
