// What pages ask of the shell and what it tells them: names of the channels, with the form of every request and event.

import type { EditorModule, Lang } from '../../common'

export type TabKind = 'home' | EditorModule

export interface TabInfo {
  id: string
  kind: TabKind
  title: string
  /** False for the home tab alone. */
  closable: boolean
  active: boolean
}

export interface RecentEntry {
  path: string
  name: string
  /** In lower case, without the point. */
  ext: string
  mtimeMs: number
  sizeBytes: number
  starred: boolean
  /** Of a document of the service: there may be copies of several. */
  version?: number
}

export interface RecentQuery {
  offset?: number
  /** 50 when not given, at most 200. */
  limit?: number
  /** "xlsx" also finds the recent xlsm files. */
  ext?: string
}

export interface RecentPage {
  entries: RecentEntry[]
  /** How many entries pass the filter. */
  total: number
  totalAll: number
}

export type RenameResult = { ok: true; path: string } | { ok: false; error: string }

export interface NewDocumentOptions {
  /** The local project that the document joins with its first save. */
  projectId?: string
}

export type Theme = 'light' | 'dark' | 'system'

/** Sections of the settings that pages lead to. */
export type SettingsSection = 'account' | 'aiModel'

/** The shell page's query: what its first paint needs to know without asking. The language and the theme may change later. */
export interface ShellPageQuery {
  lang: Lang
  theme: Theme
  /** "yes" until the user has seen the introduction. */
  introduces: string
}

/** Requests of the shell's own page. */
export const HOME_CHANNELS = {
  recents: 'home:recents',
  starred: 'home:starred',
  statPaths: 'home:stat-paths',
  toggleStar: 'home:toggle-star',
  openPath: 'home:open-path',
  browse: 'home:browse',
  newDoc: 'home:new-doc',
  newSheet: 'home:new-sheet',
  newSlide: 'home:new-slide',
  newMarkdown: 'home:new-markdown',
  newPdf: 'home:new-pdf',
  removeRecent: 'home:remove-recent',
  revealPath: 'home:reveal-path',
  renameFile: 'home:rename-file',
  duplicateFile: 'home:duplicate-file',
  deleteFiles: 'home:delete-files',
  openTrash: 'home:open-trash',
  getLanguage: 'home:get-language',
  setLanguage: 'home:set-language',
  getTheme: 'home:get-theme',
  setTheme: 'home:set-theme',
  onboardingSeen: 'home:onboarding-seen',
  setOnboardingSeen: 'home:set-onboarding-seen',
  getDefaultSaveDir: 'home:get-default-save-dir',
  pickDefaultSaveDir: 'home:pick-default-save-dir',
  getAppVersion: 'home:get-app-version',
  openBrandSite: 'home:open-brand-site',
  openSupportMail: 'home:open-support-mail',
  settingsWanted: 'home:settings-wanted',
  filesExamined: 'home:files-examined',
} as const

export interface HomeRequests {
  [HOME_CHANNELS.recents]: (query?: RecentQuery) => RecentPage
  [HOME_CHANNELS.starred]: (query?: RecentQuery) => RecentPage
  [HOME_CHANNELS.statPaths]: (paths: string[]) => RecentEntry[]
  [HOME_CHANNELS.toggleStar]: (path: string) => void
  [HOME_CHANNELS.openPath]: (path: string) => void
  [HOME_CHANNELS.browse]: () => void
  [HOME_CHANNELS.newDoc]: (options?: NewDocumentOptions) => void
  [HOME_CHANNELS.newSheet]: (options?: NewDocumentOptions) => void
  [HOME_CHANNELS.newSlide]: (options?: NewDocumentOptions) => void
  [HOME_CHANNELS.newMarkdown]: (options?: NewDocumentOptions) => void
  [HOME_CHANNELS.newPdf]: (options?: NewDocumentOptions) => void
  [HOME_CHANNELS.removeRecent]: (paths: string[]) => void
  [HOME_CHANNELS.revealPath]: (path: string) => void
  [HOME_CHANNELS.renameFile]: (path: string, newName: string) => RenameResult
  [HOME_CHANNELS.duplicateFile]: (path: string) => void
  /** Fails with a message that names the files which could not be moved to the trash. */
  [HOME_CHANNELS.deleteFiles]: (paths: string[]) => void
  [HOME_CHANNELS.openTrash]: () => void
  [HOME_CHANNELS.getLanguage]: () => Lang
  [HOME_CHANNELS.setLanguage]: (lang: Lang) => void
  [HOME_CHANNELS.getTheme]: () => Theme
  [HOME_CHANNELS.setTheme]: (theme: Theme) => void
  [HOME_CHANNELS.onboardingSeen]: () => boolean
  [HOME_CHANNELS.setOnboardingSeen]: () => boolean
  [HOME_CHANNELS.getDefaultSaveDir]: () => string
  /** Nothing when the user cancelled, or was told that the folder cannot be used. */
  [HOME_CHANNELS.pickDefaultSaveDir]: () => string | null
  [HOME_CHANNELS.getAppVersion]: () => string
  [HOME_CHANNELS.openBrandSite]: () => void
  [HOME_CHANNELS.openSupportMail]: () => void
}

/** Requests of the tab bar; coordinates are those of the shell's page. */
export const TABS_CHANNELS = {
  list: 'tabs:list',
  activate: 'tabs:activate',
  close: 'tabs:close',
  reorder: 'tabs:reorder',
  showMenu: 'tabs:show-menu',
  showNewMenu: 'tabs:show-new-menu',
  changed: 'tabs:changed',
  chromePressed: 'tabs:chrome-pressed',
} as const

export interface TabsRequests {
  [TABS_CHANNELS.list]: () => TabInfo[]
  [TABS_CHANNELS.activate]: (id: string) => void
  /** Answered when the tab is closed or the user refused. */
  [TABS_CHANNELS.close]: (id: string) => void
  [TABS_CHANNELS.reorder]: (id: string, toIndex: number) => void
  [TABS_CHANNELS.showMenu]: (x: number, y: number) => void
  [TABS_CHANNELS.showNewMenu]: (x: number, y: number) => void
}

/** Requests that every page may send: the shell's, the editors' and those of small windows. */
export const PAGE_CHANNELS = {
  getLanguage: 'page:get-language',
  getTheme: 'page:get-theme',
  openSettings: 'page:open-settings',
  languageChanged: 'page:language-changed',
  themeChanged: 'page:theme-changed',
} as const

export interface PageRequests {
  [PAGE_CHANNELS.getLanguage]: () => Lang
  [PAGE_CHANNELS.getTheme]: () => Theme
  /** Shows the home screen with the settings open. */
  [PAGE_CHANNELS.openSettings]: (section: SettingsSection) => void
}

/** A message from any page with the paths of dropped files. */
export const DROP_OPEN_CHANNEL = 'page:drop-open'

/** Messages that want no answer. */
export interface PageMessages {
  [DROP_OPEN_CHANNEL]: (paths: string[]) => void
  /** The user pressed into the page, so that pop-overs of the other pages close. */
  [TABS_CHANNELS.chromePressed]: () => void
}

/** What is pushed to pages. */
export interface ShellEvents {
  /** To the shell's page alone. */
  [TABS_CHANNELS.changed]: TabInfo[]
  /** To the shell's page alone. */
  [HOME_CHANNELS.settingsWanted]: SettingsSection
  /** To the shell's page alone: lists of files may tell more now. */
  [HOME_CHANNELS.filesExamined]: undefined
  /** To every page but the pressed one; to all when the window is moved. */
  [TABS_CHANNELS.chromePressed]: undefined
  [PAGE_CHANNELS.languageChanged]: Lang
  [PAGE_CHANNELS.themeChanged]: Theme
}

/** What the program opens, and in which editor. */
export const DOCUMENT_KINDS: ReadonlyMap<string, EditorModule> = new Map([
  ['docx', 'docs'],
  ['xlsx', 'sheets'],
  ['xlsm', 'sheets'],
  ['xls', 'sheets'],
  ['csv', 'sheets'],
  ['pptx', 'slides'],
  ['pdf', 'pdf'],
  ['md', 'markdown'],
  ['markdown', 'markdown'],
])
export const OPENABLE_DOC_RE = endingIn([...DOCUMENT_KINDS.keys()])
/** Documents that the program knows but cannot open: the user is told. */
export const KNOWN_UNSUPPORTED_DOC_RE = endingIn('doc rtf odt ppt pps odp ods xlsb pages key numbers'.split(' '))
/** Of one drop; the user is told when there were more. */
export const MAX_DROPPED_FILES = 20

export function isTheme(value: unknown): value is Theme {
  return value === 'light' || value === 'dark' || value === 'system'
}

function endingIn(extensions: readonly string[]): RegExp {
  return new RegExp(`\\.(${extensions.join('|')})$`, 'i')
}
