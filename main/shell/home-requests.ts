// Answers the home screen: lists of files, actions on files, new documents, settings, and links out of the program.

import { existsSync } from 'node:fs'
import { LANGS, ToldError, WEB_AND_MAIL, activeBrand, oneOf, recordOf, text, textsOf, type Check, type EditorModule } from '../../common'
import { ANY_PAGE, answerPages, checked } from '../../runtime/channel-table'
import type { Page } from '../../runtime/types'
import { HOME, PAGE, type NewDocumentOptions, type RecentQuery } from './channels'
import { openDroppedFiles } from './documents/dropped-files'
import { deleteFiles, duplicateFile, renameFile } from './documents/file-actions'
import { openFilters } from './documents/file-dialogs'
import { readEntries, readRecentPage, readStarredPage } from './documents/recent-pages'
import { openOutside } from './external-links'
import type { Shell } from './shell'
import { tm } from './texts'
import { isUsableSaveDir } from './user-settings'

/** Paths that are none are passed over. */
const paths: Check<string[]> = textsOf
/** What makes no sense in it gets its default where files are listed. */
const query: Check<RecentQuery | undefined> = value => recordOf(value)

export function answerHomeRequests(shell: Shell): void {
  const { runtime, recent, settings } = shell
  const { desktop } = runtime
  const newDocument = (kind: EditorModule) =>
    checked([projectOf], (_: Page, options?: NewDocumentOptions) => shell.documents.create(kind, options?.projectId))

  answerPages(runtime.channels, HOME, ANY_PAGE, {
    recents: checked([query], (_, wanted?: RecentQuery) => readRecentPage(recent, wanted)),
    starred: checked([query], (_, wanted?: RecentQuery) => readStarredPage(recent, wanted)),
    statPaths: checked([paths], (_, wanted) => readEntries(wanted, recent)),

    toggleStar: checked([text], (_, path) => recent.toggleStarredFile(path)),
    openPath: checked([text], async (_, path) => {
      await shell.documents.openAgain(path)
    }),
    browse: () => shell.documents.openChosen({ title: tm('dlgOpenTitle'), filters: openFilters() }),
    removeRecent: checked([paths], (_, removed) => recent.removeRecentFiles(removed)),
    revealPath: checked([text], (_, path) => (existsSync(path) ? desktop.reveal(path) : undefined)),
    renameFile: checked([text, text], (page, path, newName) => {
      const isAllowed = isShellPage(shell, page) || shell.tabOfView(page)?.filePath === path
      return isAllowed ? renameFile(shell, path, newName) : { ok: false, error: tm('errBadArgs') }
    }),
    // Copies and the trash serve the shell's own page alone: an editor's page could reach any file with them.
    duplicateFile: checked([text], async (page, path) => {
      if (isShellPage(shell, page)) await duplicateFile(shell, path)
    }),
    deleteFiles: checked([paths], async (page, deleted) => {
      if (isShellPage(shell, page)) await deleteFiles(shell, deleted)
    }),
    compareFiles: checked([paths], (page, compared) => {
      if (isShellPage(shell, page)) shell.events.emit('comparisonWanted', compared)
    }),
    openTrash: () => desktop.openTrash(),

    newDoc: newDocument('docs'),
    newSheet: newDocument('sheets'),
    newSlide: newDocument('slides'),
    newMarkdown: newDocument('markdown'),
    newPdf: newDocument('pdf'),

    getLanguage: () => settings.currentLang(),
    setLanguage: checked([oneOf(...LANGS)], (_, lang) => {
      if (lang === settings.currentLang()) return
      settings.persistLang(lang)
      shell.languageChanged()
      shell.tellPages(PAGE.events.languageChanged, lang)
    }),
    getTheme: () => settings.currentTheme(),
    setTheme: checked([oneOf('light', 'dark', 'system')], (_, theme) => {
      if (theme === settings.currentTheme()) return
      settings.persistTheme(theme)
      desktop.setColorScheme(theme)
      shell.tellPages(PAGE.events.themeChanged, theme)
    }),
    onboardingSeen: () => settings.isOnboardingSeen,
    setOnboardingSeen() {
      try {
        settings.persistOnboardingSeen()
        return true
      } catch (error) {
        console.warn('[shell] the end of the introduction could not be stored:', error)
        return false
      }
    },
    getDefaultSaveDir: () => shell.defaultSaveDir(),
    pickDefaultSaveDir: () => pickDefaultSaveDir(shell),
    getAppVersion: () => runtime.program.version,

    openBrandSite: () => openOutside(desktop, activeBrand().webAppUrl),
    openSupportMail: () => openOutside(desktop, `mailto:${activeBrand().supportEmail}`, WEB_AND_MAIL),
  })

  answerPages(runtime.channels, PAGE, ANY_PAGE, {
    getLanguage: () => settings.currentLang(),
    getTheme: () => settings.currentTheme(),
    openSettings: checked([oneOf('account', 'aiModel')], (page, section) => {
      // The user may write elsewhere.
      if (!shell.isInFront(page)) return
      shell.openHomeTab()
      shell.window?.page.push(HOME.events.settingsWanted, section)
    }),
    openDropped: checked([paths], (page, dropped) => openDroppedFiles(shell, page, dropped)),
  })
}

async function pickDefaultSaveDir(shell: Shell): Promise<string | null> {
  // The present one may lie on a drive that is gone.
  const startPath = await shell.defaultSaveDir().catch(() => undefined)
  const [folder] = await shell.fileDialogs.open({ title: tm('dlgPickSaveDir'), startPath, picksFolder: true })
  if (!folder) return null
  if (!(await isUsableSaveDir(folder))) {
    shell.messages.showErrorDialog(tm('errSaveDirUnusable'), new ToldError(folder))
    return null
  }
  shell.settings.persistDefaultSaveDir(folder)
  return folder
}

function isShellPage(shell: Shell, page: Page): boolean {
  return page.id === shell.window?.page.id
}

/** Neither the default project, which every document joins, nor what is none. */
function projectOf(options: unknown): NewDocumentOptions | undefined {
  const { projectId } = recordOf(options)
  return typeof projectId === 'string' && projectId !== '' && projectId !== 'default' ? { projectId } : undefined
}
