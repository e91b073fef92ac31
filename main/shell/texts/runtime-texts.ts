// What the runtime shows by itself, in every language. The shell and the editors use the same words in their menus and dialogs.

import { directionOf, htmlLang, type Lang } from '../../../common'
import type { SharedWord } from '../../../common/texts'
import { type RuntimeTexts } from '../../../runtime/texts'
import { wordsOf } from '../../texts'
import { appMenuLabels } from './menu-labels'

/** Without those that the program says elsewhere too. */
export type RuntimeTextKey = Exclude<keyof RuntimeTexts, SharedWord | 'language' | 'direction'>

export function runtimeTexts(lang: Lang): RuntimeTexts {
  return { ...appMenuLabels(lang), ...RUNTIME_TEXTS[lang], language: htmlLang(lang), direction: directionOf(lang) }
}

export const RUNTIME_TEXTS = wordsOf('runtime')
