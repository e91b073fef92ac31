// The words of the editor's dialogs in every language. What its menus say comes from the shell.

import { createI18n, getUiLang, joinTables, makeTables } from '../../../common'
import { SHARED_WORDS } from '../../../common/texts'
import { wordsOf, type HostWords } from '../../texts'

const TEXTS = wordsOf('markdown')

const SHARED = makeTables(lang => ({ untitledFile: SHARED_WORDS[lang].untitled }))

const translate = createI18n(joinTables(TEXTS, SHARED))

export function tMarkdown(key: keyof HostWords['markdown'] | 'untitledFile'): string {
  return translate(getUiLang(), key)
}
