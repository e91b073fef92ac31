// Every text that the host shows is looked up here, in the language of that moment.

import { createI18n, getUiLang, type TextParams } from '../../../../common'
import { DIALOG_TEXTS, type DialogTextKey } from './dialog-texts'
import { MENU_TEXTS, type MenuTextKey } from './menu-texts'

export type DocsTextKey = DialogTextKey | MenuTextKey

const dialogText = createI18n(DIALOG_TEXTS)
const menuText = createI18n(MENU_TEXTS)

export function tDocs(key: DocsTextKey, params?: TextParams): string {
  return isMenuKey(key) ? menuText(getUiLang(), key, params) : dialogText(getUiLang(), key, params)
}

function isMenuKey(key: DocsTextKey): key is MenuTextKey {
  return Object.hasOwn(MENU_TEXTS.en, key)
}
