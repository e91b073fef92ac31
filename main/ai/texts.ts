// What the back end itself says when a request cannot be made or a file cannot be read, and what it asks.

import { createI18n, getUiLang, joinTables, makeTables, type TextParams } from '../../common'
import { SHARED_WORDS } from '../../common/texts'
import { wordsOf, type HostWords } from '../texts'

const SHARED = makeTables(lang => ({ errFileTooLarge: SHARED_WORDS[lang].fileTooLarge }))

const translate = createI18n(joinTables(wordsOf('assistant'), SHARED))

export function tAi(key: keyof HostWords['assistant'] | keyof (typeof SHARED)['en'], params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
