// The words of the editor's dialogs and menus in every language. What other editors say too comes from the shell and `hosts/shared`.

import { createI18n, getUiLang, type TextParams } from '../../../common'
import { wordsOf, type HostWords } from '../../texts'

export type SheetsTextKey = keyof HostWords['sheets']

const TEXTS = wordsOf('sheets')

const translate = createI18n(TEXTS)

export function tSheets(key: SheetsTextKey, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
