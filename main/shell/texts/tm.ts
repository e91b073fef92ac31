// Every text that the shell shows is looked up here, in the language of that moment.

import { getUiLang, type TextParams } from '../../../common'
import { isBrandTextKey, kestroMenuText, type BrandTextKey } from './brand-texts'
import { tMain, type ShellTextKey } from './shell-texts'

export type TextKey = ShellTextKey | BrandTextKey

export function tm(key: TextKey, params?: TextParams): string {
  return isBrandTextKey(key) ? kestroMenuText(getUiLang(), key, params) : tMain(getUiLang(), key, params)
}
