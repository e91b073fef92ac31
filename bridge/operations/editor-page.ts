// What every editor's page may ask, whatever it edits: the language, the theme, and that pop-overs of other pages close.

import { isLang, type Lang } from '../../common'
import { PAGE_CHANNELS as PAGE, TABS_CHANNELS, isTheme, type PageRequests, type Theme } from '../../main/shell/channels'
import type { PageLink } from '../../runtime/bridge'
import { asking } from './ask'

export type EditorPageApi = ReturnType<typeof editorPageOperations>

export function editorPageOperations(link: PageLink) {
  const ask = asking<PageRequests>(link)
  return {
    getLanguage: async (): Promise<Lang> => {
      const answer = await ask(PAGE.getLanguage)
      return isLang(answer) ? answer : 'en'
    },
    getTheme: async (): Promise<Theme> => themeOf(await ask(PAGE.getTheme)),
    onLanguageChanged: (handler: (lang: Lang) => void) => link.listen(PAGE.languageChanged, lang => isLang(lang) && handler(lang)),
    onThemeChanged: (handler: (theme: Theme) => void) => link.listen(PAGE.themeChanged, theme => handler(themeOf(theme))),
    notifyChromePressed: () => link.tell(TABS_CHANNELS.chromePressed),
    onChromePressed: (handler: () => void) => link.listen(TABS_CHANNELS.chromePressed, () => handler()),
  }
}

function themeOf(value: unknown): Theme {
  return isTheme(value) ? value : 'system'
}
