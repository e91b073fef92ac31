// Answers the home screen: lists of files, actions on files, new documents, settings, and links out of the program.

import { existsSync } from 'node:fs'
import { WEB_AND_MAIL, activeBrand, isLang, recordOf, textsOf, type EditorModule } from '../../common'
import type { Page } from '../../runtime/types'
import { HOME_CHANNELS, PAGE_CHANNELS, isTheme, type HomeRequests, type PageRequests } from './channels'
import { deleteFiles, duplicateFile, renameFile } from './documents/file-actions'
import { openFilters } from './documents/file-dialogs'
import { readEntries, readRecentPage, readStarredPage } from './documents/recent-pages'
import { openOutside } from './external-links'
import type { Shell } from './shell'
import { tm } from './texts'
import { isUsableSaveDir } from './user-settings'

export function answerHomeRequests(shell: Shell): void {
  const { runtime, recent, settings } = shell
  const { desktop } = runtime
  const newDocument = (kind: EditorModule) => (_page: Page, options: unknown) => void shell.newDocument(kind, projectIdOf(options))

  runtime.channels.answer<HomeRequests>({
    [HOME_CHANNELS.recents]: (_, query) => readRecentPage(recent, query),
    [HOME_CHANNELS.starred]: (_, query) => readStarredPage(recent, query),
    [HOME_CHANNELS.statPaths]: (_, paths) => readEntries(textsOf(paths), recent),

    [HOME_CHANNELS.toggleStar]: (_, path) => ifText(path, text => recent.toggleStarredFile(text)),
    [HOME_CHANNELS.openPath]: async (_, path) => {
      await ifText(path, text => shell.openDocument(text))
    },
    [HOME_CHANNELS.browse]: () => shell.browse({ title: tm('dlgOpenTitle'), filters: openFilters() }),
    [HOME_CHANNELS.removeRecent]: (_, paths) => recent.removeRecentFiles(textsOf(paths)),
    [HOME_CHANNELS.revealPath]: (_, path) => ifText(path, text => (existsSync(text) ? desktop.reveal(text) : undefined)),
    [HOME_CHANNELS.renameFile]: async (page, path, newName) => {
      const isAllowed = isShellPage(shell, page) || shell.tabOfView(page)?.filePath === path
      if (typeof path !== 'string' || typeof newName !== 'string' || !isAllowed) return { ok: false, error: tm('errBadArgs') }
      return renameFile(shell, path, newName)
    },
    // Copies and the trash serve the shell's own page alone: an editor's page could reach any file with them.
    [HOME_CHANNELS.duplicateFile]: async (page, path) => {
      if (typeof path === 'string' && isShellPage(shell, page)) await duplicateFile(shell, path)
    },
    [HOME_CHANNELS.deleteFiles]: async (page, paths) => {
      if (isShellPage(shell, page)) await deleteFiles(shell, textsOf(paths))
    },
    [HOME_CHANNELS.openTrash]: () => desktop.openTrash(),

    [HOME_CHANNELS.newDoc]: newDocument('docs'),
    [HOME_CHANNELS.newSheet]: newDocument('sheets'),
    [HOME_CHANNELS.newSlide]: newDocument('slides'),
    [HOME_CHANNELS.newMarkdown]: newDocument('markdown'),
    [HOME_CHANNELS.newPdf]: newDocument('pdf'),

    [HOME_CHANNELS.getLanguage]: () => settings.currentLang(),
    [HOME_CHANNELS.setLanguage]: (_, lang) => {
      if (!isLang(lang) || lang === settings.currentLang()) return
      settings.persistLang(lang)
      shell.languageChanged()
      shell.tellPages(PAGE_CHANNELS.languageChanged, lang)
    },
    [HOME_CHANNELS.getTheme]: () => settings.currentTheme(),
    [HOME_CHANNELS.setTheme]: (_, theme) => {
      if (!isTheme(theme) || theme === settings.currentTheme()) return
      settings.persistTheme(theme)
      desktop.setColorScheme(theme)
      shell.tellPages(PAGE_CHANNELS.themeChanged, theme)
    },
    [HOME_CHANNELS.onboardingSeen]: () => settings.isOnboardingSeen,
    [HOME_CHANNELS.setOnboardingSeen]: () => {
      try {
        settings.persistOnboardingSeen()
        return true
      } catch (error) {
        console.warn('[shell] the end of the introduction could not be stored:', error)
        return false
      }
    },
    [HOME_CHANNELS.getDefaultSaveDir]: () => shell.defaultSaveDir(),
    [HOME_CHANNELS.pickDefaultSaveDir]: () => pickDefaultSaveDir(shell),
    [HOME_CHANNELS.getAppVersion]: () => runtime.program.version,

    [HOME_CHANNELS.openBrandSite]: () => openOutside(desktop, activeBrand().webAppUrl),
    [HOME_CHANNELS.openSupportMail]: () => openOutside(desktop, `mailto:${activeBrand().supportEmail}`, WEB_AND_MAIL),
  })

  runtime.channels.answer<PageRequests>({
    [PAGE_CHANNELS.getLanguage]: () => settings.currentLang(),
    [PAGE_CHANNELS.getTheme]: () => settings.currentTheme(),
    [PAGE_CHANNELS.openSettings]: (_, section) => {
      if (section !== 'account' && section !== 'aiModel') return
      shell.openHomeTab()
      shell.window?.page.push(HOME_CHANNELS.settingsWanted, section)
    },
  })
}

async function pickDefaultSaveDir(shell: Shell): Promise<string | null> {
  // The present one may lie on a drive that is gone.
  const startPath = await shell.defaultSaveDir().catch(() => undefined)
  const [folder] = await shell.openDialog({ title: tm('dlgPickSaveDir'), startPath, picksFolder: true })
  if (!folder) return null
  if (!(await isUsableSaveDir(folder))) {
    shell.showError(tm('errSaveDirUnusable'), folder)
    return null
  }
  shell.settings.persistDefaultSaveDir(folder)
  return folder
}

function isShellPage(shell: Shell, page: Page): boolean {
  return page.id === shell.window?.page.id
}

function projectIdOf(options: unknown): string | undefined {
  const { projectId } = recordOf(options)
  return typeof projectId === 'string' && projectId !== '' && projectId !== 'default' ? projectId : undefined
}

function ifText<Result>(value: unknown, act: (text: string) => Result): Result | undefined {
  return typeof value === 'string' ? act(value) : undefined
}
