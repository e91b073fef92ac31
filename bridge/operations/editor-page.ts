// What every editor's page may ask, whatever it edits: the language, the theme, and that pop-overs of other pages close.

import { isLang, type Lang } from '../../common'
import { PAGE, PRESSES, isTheme, type Theme } from '../../main/shell/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf } from '../../runtime/channel-table'

export type EditorPageApi = ReturnType<typeof editorPageOperations>

export function editorPageOperations(link: PageLink) {
  const page = operationsOf(link, PAGE)
  return {
    ...operationsOf(link, PRESSES),
    getLanguage: async (): Promise<Lang> => {
      const answer = await page.getLanguage()
      return isLang(answer) ? answer : 'en'
    },
    getTheme: async (): Promise<Theme> => themeOf(await page.getTheme()),
    onLanguageChanged: (handler: (lang: Lang) => void) => page.onLanguageChanged(lang => isLang(lang) && handler(lang)),
    onThemeChanged: (handler: (theme: Theme) => void) => page.onThemeChanged(theme => handler(themeOf(theme))),
  }
}

function themeOf(value: unknown): Theme {
  return isTheme(value) ? value : 'system'
}
