// The words of menus. Those that every program has, Edit, View and Window, are menus' own.

import type { Lang } from '../../../common'
import { SHARED_WORDS, type SharedWords } from '../../../common/texts'
import { wordsOf, type HostWords } from '../../texts'

export type MenuLabels = HostWords['menus']

const MENUS = wordsOf('menus')

/** The shared words as menus write them, and those that menus alone have. */
export function appMenuLabels(lang: Lang): SharedWords & MenuLabels {
  const words = SHARED_WORDS[lang]
  return { ...(WITH_CAPITALS.includes(lang) ? withCapitals(words) : words), ...MENUS[lang] }
}

const WITH_CAPITALS: readonly Lang[] = ['en', 'id', 'ms']

/** "and", "as" and "from" go without, in these languages too, unless they come last. */
function withCapitals(words: SharedWords): SharedWords {
  const capitals = / (?!(?:and|as|from|dan|sebagai|dari|daripada) )\p{Ll}/gu
  const entries = Object.entries(words).map(([key, text]) => [key, text.replace(capitals, letter => letter.toUpperCase())])
  return Object.fromEntries(entries) as SharedWords
}
