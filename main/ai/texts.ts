// What the back end itself says when a request cannot be made or a file cannot be read, and what it asks.

import { createI18n, getUiLang, type TextParams } from '../../common'
import { wordsOf, type HostWords } from '../texts'

const TABLES = wordsOf('assistant')

const translate = createI18n(TABLES)

export function tAi(key: keyof HostWords['assistant'], params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
