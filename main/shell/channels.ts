// What pages ask of the shell, and what it tells them.

import type { EditorModule, Lang } from '../../common'
import { channelTable, form } from '../../runtime/channel-table'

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
  /** The version of a document of the service: there may be copies of several. */
  version?: number
}

export interface RecentQuery {
  offset?: number
  /** 50 when not given, at most 200. */
  limit?: number
  /** Finds all files of its kind: with "xlsx" also csv files. */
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

/** What the shell's own page asks. */
export const HOME = channelTable('home', {
  requests: {
    recents: form<(query?: RecentQuery) => RecentPage>(),
    starred: form<(query?: RecentQuery) => RecentPage>(),
    statPaths: form<(paths: string[]) => RecentEntry[]>('home:stat-paths'),
    toggleStar: form<(path: string) => void>('home:toggle-star'),
    removeRecent: form<(paths: string[]) => void>('home:remove-recent'),
    revealPath: form<(path: string) => void>('home:reveal-path'),
    renameFile: form<(path: string, newName: string) => RenameResult>('home:rename-file'),
    duplicateFile: form<(path: string) => void>('home:duplicate-file'),
    /** Fails with a message that names the files which could not be moved to the trash. */
    deleteFiles: form<(paths: string[]) => void>('home:delete-files'),
    openTrash: form<() => void>('home:open-trash'),
    getLanguage: form<() => Lang>('home:get-language'),
    setLanguage: form<(lang: Lang) => void>('home:set-language'),
    getTheme: form<() => Theme>('home:get-theme'),
    setTheme: form<(theme: Theme) => void>('home:set-theme'),
    onboardingSeen: form<() => boolean>('home:onboarding-seen'),
    setOnboardingSeen: form<() => boolean>('home:set-onboarding-seen'),
    getDefaultSaveDir: form<() => string>('home:get-default-save-dir'),
    getAppVersion: form<() => string>('home:get-app-version'),
    openBrandSite: form<() => void>('home:open-brand-site'),
    openSupportMail: form<() => void>('home:open-support-mail'),
  },
  asking: {
    /** Nothing when the user cancelled, or was told that the folder cannot be used. */
    pickDefaultSaveDir: form<() => string | null>('home:pick-default-save-dir'),
  },
  leading: {
    openPath: form<(path: string) => void>('home:open-path'),
    browse: form<() => void>(),
    newDoc: form<(options?: NewDocumentOptions) => void>('home:new-doc'),
    newSheet: form<(options?: NewDocumentOptions) => void>('home:new-sheet'),
    newSlide: form<(options?: NewDocumentOptions) => void>('home:new-slide'),
    newMarkdown: form<(options?: NewDocumentOptions) => void>('home:new-markdown'),
    newPdf: form<(options?: NewDocumentOptions) => void>('home:new-pdf'),
    /** With one file, the user chooses the other version; a new tab shows what has changed between the two. */
    compareFiles: form<(paths: string[]) => void>('home:compare-files'),
  },
  events: {
    settingsWanted: form<SettingsSection>('home:settings-wanted'),
    /** Lists of files may tell more now. */
    filesExamined: form<void>('home:files-examined'),
  },
})

/** What the tab bar asks; coordinates are those of the shell's page. */
export const TABS = channelTable('tabs', {
  requests: {
    list: form<() => TabInfo[]>(),
    reorder: form<(id: string, toIndex: number) => void>(),
    showMenu: form<(x: number, y: number) => void>('tabs:show-menu'),
    showNewMenu: form<(x: number, y: number) => void>('tabs:show-new-menu'),
  },
  leading: {
    activate: form<(id: string) => void>(),
    /** Answered when the tab is closed or the user refused. */
    close: form<(id: string) => void>(),
  },
  events: { changed: form<TabInfo[]>() },
})

/** What every page asks: the shell's, the editors' and those of small windows. */
export const PAGE = channelTable('page', {
  requests: {
    getLanguage: form<() => Lang>('page:get-language'),
    getTheme: form<() => Theme>('page:get-theme'),
  },
  leading: {
    /** Shows the home screen with the settings open. */
    openSettings: form<(section: SettingsSection) => void>('page:open-settings'),
    /** The paths of dropped files. */
    openDropped: form<(paths: string[]) => void>('page:drop-open'),
  },
  events: {
    languageChanged: form<Lang>('page:language-changed'),
    themeChanged: form<Theme>('page:theme-changed'),
  },
})

/** A press into one page closes the pop-overs of the others; so does moving the window. */
export const PRESSES = channelTable('tabs', {
  messages: { notifyChromePressed: form<() => void>('tabs:chrome-pressed') },
  events: { chromePressed: form<void>('tabs:chrome-pressed') },
})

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
/** Files of one drop; the user is told when there were more. */
export const MAX_DROPPED_FILES = 20

export function isTheme(value: unknown): value is Theme {
  return value === 'light' || value === 'dark' || value === 'system'
}

function endingIn(extensions: readonly string[]): RegExp {
  return new RegExp(`\\.(${extensions.join('|')})$`, 'i')
}
