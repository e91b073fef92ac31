// The shell page's texts, with the language itself and the tag by which dates are written.

import { useContext } from 'react'
import { htmlLang } from '../../../common'
import { LocaleContext, useStrings, type Locale, type Texts } from '../../strings'
import { SHELL_STRINGS, type ShellKey } from './shell-strings'

export function useI18n(): Locale & { t: Texts<ShellKey>; dateLocale: string } {
  const locale = useContext(LocaleContext)
  const t = useStrings(SHELL_STRINGS)
  return { ...locale, t, dateLocale: htmlLang(locale.lang) }
}
