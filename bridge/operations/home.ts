// The home screen's operations: files, new documents, settings.

import { AI_PROVIDERS, BUILD_BRAND, isLang, recordOf, textOf, type Lang } from '../../common'
import { AI_SETTINGS, CLOUD_PROJECTS } from '../../main/ai/channels'
import { HOME, PAGE, isTheme, type RecentPage, type RecentQuery, type RenameResult, type Theme } from '../../main/shell/channels'
import { UPDATE_SETTING } from '../../main/update/channels'
import { USAGE } from '../../main/usage/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf } from '../../runtime/channel-table'
import { itemsOf } from './answers'

export type HomeApi = ReturnType<typeof homeOperations>

/** Wrong arguments are refused before anything is sent; an answer of another form gives way to its default. */
export function homeOperations(link: PageLink) {
  const home = operationsOf(link, HOME)
  const page = operationsOf(link, PAGE)
  return {
    ...home,
    recents: async (query?: RecentQuery) => recentPage(await home.recents(query)),
    starred: async (query?: RecentQuery) => recentPage(await home.starred(query)),
    statPaths: async (paths: string[]) => itemsOf(await home.statPaths(paths)),
    toggleStar: async (path: string) => home.toggleStar(filePath(path)),
    openPath: async (path: string) => home.openPath(filePath(path)),
    revealPath: async (path: string) => home.revealPath(filePath(path)),
    duplicateFile: async (path: string) => home.duplicateFile(filePath(path)),
    renameFile: async (path: string, newName: string): Promise<RenameResult> =>
      (await home.renameFile(filePath(path), newName)) ?? { ok: false, error: 'Rename failed' },

    getLanguage: async (): Promise<Lang> => {
      const answer = await home.getLanguage()
      return isLang(answer) ? answer : 'zh'
    },
    setLanguage: async (lang: Lang) => {
      must(isLang(lang), 'Invalid language.')
      await home.setLanguage(lang)
    },
    getTheme: async (): Promise<Theme> => {
      const answer = await home.getTheme()
      return isTheme(answer) ? answer : 'system'
    },
    setTheme: async (theme: Theme) => {
      must(isTheme(theme), 'Invalid theme.')
      await home.setTheme(theme)
    },
    onThemeChanged: (handler: (theme: Theme) => void) => page.onThemeChanged(theme => isTheme(theme) && handler(theme)),
    pickDefaultSaveDir: async () => textOf(await home.pickDefaultSaveDir()) || null,
    onboardingSeen: async () => (await home.onboardingSeen()) === true,

    ...operationsOf(link, USAGE),
    ...operationsOf(link, UPDATE_SETTING),
    ...operationsOf(link, AI_SETTINGS),
    ...operationsOf(link, CLOUD_PROJECTS),
    /** What the user may choose from: a brand that hides the cloud offers its own service alone. */
    getAiProviders: () => AI_PROVIDERS.filter(({ id }) => id === 'kestro' || !BUILD_BRAND.hideOstrivanFeatures),
  }
}

/** The page shows the message as it stands. */
function must(isRight: boolean, refusal: string): void {
  if (!isRight) throw new Error(refusal)
}

function filePath(path: string): string {
  must(typeof path === 'string' && path !== '', 'Invalid path.')
  return path
}

function recentPage(answer: unknown): RecentPage {
  return Array.isArray(recordOf(answer).entries) ? (answer as RecentPage) : { entries: [], total: 0, totalAll: 0 }
}
