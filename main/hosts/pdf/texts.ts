// The words of the host's own dialogs and failures in every language. What other editors say too comes from the shell and `hosts/shared`.

import { createI18n, getUiLang } from '../../../common'
import { wordsOf, type HostWords } from '../../texts'

const TEXTS = wordsOf('pdf')

const translate = createI18n(TEXTS)

export function tPdf(key: keyof HostWords['pdf']): string {
  return translate(getUiLang(), key)
}
