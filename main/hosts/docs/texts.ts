// The words of the editor's dialogs, messages and refusals in every language. Those of its menus are in `menu`.

import { createI18n, getUiLang, type TextParams } from '../../../common'
import { wordsOf, type HostWords } from '../../texts'

const TEXTS = wordsOf('docs')

const translate = createI18n(TEXTS)

export function tDocs(key: keyof HostWords['docs'], params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
