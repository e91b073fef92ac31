// The home screen's operations: files, new documents, settings.

import { AI_PROVIDERS, BUILD_BRAND, isLang, recordOf, textOf, type Lang } from '../../common'
import { AI_SETTINGS, CLOUD_PROJECTS } from '../../main/ai/channels'
import { UPDATE_SETTING } from '../../main/update/channels'
import { USAGE } from '../../main/usage/channels'
import {
  HOME_CHANNELS as HOME,
  PAGE_CHANNELS,
  isTheme,
  type HomeRequests,
  type NewDocumentOptions,
  type RecentEntry,
  type RecentPage,
  type RecentQuery,
  type RenameResult,
  type SettingsSection,
  type Theme,
} from '../../main/shell/channels'
import type { PageLink } from '../../runtime/bridge'
import { operationsOf } from '../../runtime/channel-table'
import { asking, done, listOf, must } from './ask'

export type HomeApi = ReturnType<typeof homeOperations>

export function homeOperations(link: PageLink) {
  const ask = asking<HomeRequests>(link)
  return {
    recents: async (query?: RecentQuery) => recentPage(await ask(HOME.recents, query)),
    starred: async (query?: RecentQuery) => recentPage(await ask(HOME.starred, query)),
    statPaths: async (paths: string[]) => listOf<RecentEntry>(await ask(HOME.statPaths, paths)),
    toggleStar: async (path: string) => done(ask(HOME.toggleStar, filePath(path))),
    openPath: async (path: string) => done(ask(HOME.openPath, filePath(path))),
    browse: () => done(ask(HOME.browse)),
    newDoc: (options?: NewDocumentOptions) => done(ask(HOME.newDoc, options)),
    newSheet: (options?: NewDocumentOptions) => done(ask(HOME.newSheet, options)),
    newSlide: (options?: NewDocumentOptions) => done(ask(HOME.newSlide, options)),
    newMarkdown: (options?: NewDocumentOptions) => done(ask(HOME.newMarkdown, options)),
    newPdf: (options?: NewDocumentOptions) => done(ask(HOME.newPdf, options)),
    removeRecent: (paths: string[]) => done(ask(HOME.removeRecent, paths)),
    revealPath: async (path: string) => done(ask(HOME.revealPath, filePath(path))),
    renameFile: async (path: string, newName: string) => renameResult(await ask(HOME.renameFile, filePath(path), newName)),
    duplicateFile: async (path: string) => done(ask(HOME.duplicateFile, filePath(path))),
    deleteFiles: (paths: string[]) => done(ask(HOME.deleteFiles, paths)),
    openTrash: () => done(ask(HOME.openTrash)),

    getLanguage: async (): Promise<Lang> => {
      const answer = await ask(HOME.getLanguage)
      return isLang(answer) ? answer : 'zh'
    },
    setLanguage: async (lang: Lang) => {
      must(isLang(lang), 'Invalid language.')
      await ask(HOME.setLanguage, lang)
    },
    getTheme: async (): Promise<Theme> => {
      const answer = await ask(HOME.getTheme)
      return isTheme(answer) ? answer : 'system'
    },
    setTheme: async (theme: Theme) => {
      must(isTheme(theme), 'Invalid theme.')
      await ask(HOME.setTheme, theme)
    },
    onThemeChanged: (handler: (theme: Theme) => void) => link.listen(PAGE_CHANNELS.themeChanged, theme => isTheme(theme) && handler(theme)),
    getDefaultSaveDir: async () => textOf(await ask(HOME.getDefaultSaveDir)),
    pickDefaultSaveDir: async () => textOf(await ask(HOME.pickDefaultSaveDir)) || null,
    getAppVersion: async () => textOf(await ask(HOME.getAppVersion)),
    onboardingSeen: async () => (await ask(HOME.onboardingSeen)) === true,
    setOnboardingSeen: async () => (await ask(HOME.setOnboardingSeen)) === true,
    openBrandSite: () => done(ask(HOME.openBrandSite)),
    openSupportMail: () => done(ask(HOME.openSupportMail)),
    onSettingsWanted: (handler: (section: SettingsSection) => void) =>
      link.listen(HOME.settingsWanted, section => handler(section as SettingsSection)),

    onFilesExamined: (handler: () => void) => link.listen(HOME.filesExamined, () => handler()),

    ...operationsOf(link, USAGE),
    ...operationsOf(link, UPDATE_SETTING),
    ...operationsOf(link, AI_SETTINGS),
    ...operationsOf(link, CLOUD_PROJECTS),
    /** What the user may choose from: a brand that hides the cloud offers its own service alone. */
    getAiProviders: () => AI_PROVIDERS.filter(({ id }) => id === 'kestro' || !BUILD_BRAND.hideOstrivanFeatures),
  }
}

function filePath(path: string): string {
  must(typeof path === 'string' && path !== '', 'Invalid path.')
  return path
}

function recentPage(answer: unknown): RecentPage {
  return Array.isArray(recordOf(answer).entries) ? (answer as RecentPage) : { entries: [], total: 0, totalAll: 0 }
}

function renameResult(answer: unknown): RenameResult {
  return (answer ?? { ok: false, error: 'Rename failed' }) as RenameResult
}
