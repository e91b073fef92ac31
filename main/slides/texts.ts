// The words of the editor's dialogs and menus, and of slides that cannot be shown. What other editors say too comes from the shell and
// `hosts/shared`.

import { createI18n, getUiLang, type TextParams } from '../../common'
import { wordsOf, type HostWords } from '../texts'

export type SlidesTextKey = keyof HostWords['slides']

const TEXTS = wordsOf('slides')

const translate = createI18n(TEXTS)

export function tSlides(key: SlidesTextKey, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}

/** What the program's own layouts say in the places of title and text. */
export function layoutPrompts(): { title: string; text: string } {
  return { title: tSlides('promptTitle'), text: tSlides('promptText') }
}
