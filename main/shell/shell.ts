// The shell: one window with its tabs, and the one road on which every document gets into a tab.

import { EventEmitter } from 'node:events'
import { stat } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { brandProductName, getUiLang, type EditorModule } from '../../common'
import { heardOn, type TableParts } from '../../runtime/channel-table'
import type { AppWindow, Channel, MenuItem, OpenDialogOptions, Page, Runtime, SaveDialogOptions, View } from '../../runtime/types'
import { Turns, extensionOf, type KnownFiles } from '../files'
import { AskedTabs } from './asked-tabs'
import { DOCUMENT_KINDS, HOME, PRESSES, TABS, type ShellPageQuery, type TabInfo } from './channels'
import type { DocumentStart, EditorHost, EditorShell, ShellMenuItems, TabPlace } from './editor-host'
import { Editors, type EditorEntries } from './editors'
import { FileDialogs, openFilters } from './documents/file-dialogs'
import { UNTITLED, createBlankFile } from './documents/blank-files'
import { openNotices, openTerms } from './help'
import { KESTRO_NOTICES } from './help/channels'
import { homeMenu, openingMenu, shellMenuItems, type MenuActions } from './menus'
import { Messages } from './messages'
import { watchForFailures, type PageWatch } from './page-failures'
import { RecentFiles } from './documents/recent-files'
import { FIRST_ID, type EditorTab, type PlaceOfTab, type TabEvents } from './open-documents'
import { OwnWindows } from './own-windows'
import { PageStores } from './page-stores'
import { openProgramWindow } from './program-window'
import { HOME_ID, TabManager, homeTab } from './tab-manager'
import { runtimeTexts, tm } from './texts'
import { UserSettings } from './user-settings'

export interface ShellParts {
  runtime: Runtime
  editors: EditorEntries
  projects: ProjectFiles
  files: KnownFiles
  /** Of the channels on which the shell's page is heard. */
  tables: readonly TableParts[]
  /** Without home screen and tabs: documents of this kind in windows of their own. */
  only?: EditorModule
  /** What the user calls a file that the program keeps for him, such as a template. Such files stand in no list. */
  nameOfKept?: (path: string) => string | null
  /** Of a document of the service, when the file is a copy of one. */
  versionOfCopy?: (path: string) => number | null
}

/** For other parts of the program, which the shell does not know. */
export interface Happenings {
  /** In the Help menu. */
  updatesWanted: []
  /** Of one or two Word documents. */
  comparisonWanted: [paths: string[]]
  /** By whatever way; also when a tab showed it already. */
  opened: [path: string]
  /** A new document; it is not told as `opened`, also when it has a file already. */
  created: [extension: string]
  /** The page shows this file from now on. */
  shown: [page: Page, path: string]
  /** Told before `shown`. */
  saved: [page: Page, path: string]
  renamed: [oldPath: string, newPath: string]
}

/** What the shell needs of the local projects. */
export interface ProjectFiles {
  fileWillBeRenamed(oldPath: string, newPath: string): void
  fileRenamed(oldPath: string, newPath: string): void
  moveFileToProject(path: string, projectId: string): void
  documentBegun(pageId: number, draftName: string): void
  /** The document of this page lies in another file now; in its first one when there was none. */
  documentSaved(pageId: number, oldPath: string | undefined, path: string): void
  /** The document of this page has no file and will never have one. */
  documentGivenUp(pageId: number): void
}

/** Whoever is new to the program probably writes. */
const FIRST_KIND: EditorModule = 'docs'

export class Shell implements EditorShell, MenuActions {
  readonly runtime: Runtime
  readonly settings: UserSettings
  readonly recent: RecentFiles
  readonly messages: Messages
  readonly menuItems: ShellMenuItems
  readonly events = new EventEmitter<Happenings>()
  readonly #dialogs: FileDialogs
  readonly #editors: Editors
  #current?: TabManager | OwnWindows
  #menuTurn = 0
  readonly #watches = new WeakMap<EditorTab, PageWatch>()
  readonly #askedTabs = new AskedTabs()
  readonly #pageStores = new PageStores()
  /** With which the program starts. The home screen is not to come before it. */
  #firstTab?: TabInfo
  /** Files that are getting a tab, which a double click asks for twice. */
  readonly #coming = new Map<string, Promise<unknown>>()
  readonly #lookups = new Turns()

  constructor(private readonly parts: ShellParts) {
    const { userData, documents } = parts.runtime.program.folders
    this.runtime = parts.runtime
    this.settings = new UserSettings(userData, documents)
    this.recent = new RecentFiles(userData, parts.files, () => this.menuChanged(), parts.versionOfCopy)
    this.messages = new Messages(parts.runtime, () => this.window)
    const items = shellMenuItems(this)
    this.menuItems = parts.only ? { ...items, backToHome: () => ({ ...items.backToHome(), isHidden: true }) } : items
    this.#dialogs = new FileDialogs(parts.runtime.dialogs)
    this.#editors = new Editors(parts.editors, this)
  }

  // ---- The window

  get window(): AppWindow | undefined {
    return this.#current?.window
  }

  get #tabEvents(): TabEvents {
    return { listChanged: () => this.#pushTabs(), activeChanged: () => this.#activeTabChanged(), closed: tab => this.#tabClosed(tab) }
  }

  async createShellWindow(): Promise<void> {
    if (this.parts.only) {
      this.#current = new OwnWindows(this.runtime, this.#tabEvents)
      return
    }
    // It is ready before the window is.
    this.menuChanged()
    const query: ShellPageQuery = {
      lang: getUiLang(),
      theme: this.settings.currentTheme(),
      introduces: this.settings.isOnboardingSeen ? '' : 'yes',
    }
    const window = await openProgramWindow(this.runtime, brandProductName(getUiLang()), {
      kind: 'shell',
      folder: 'pages/shell',
      // One for each language, with its first picture in it.
      file: `${query.lang}.html`,
      query: { ...query },
      bridge: 'bridge/shell.js',
      ...heardOn(this.parts.tables),
    })
    this.#current = new TabManager(window, this.#tabEvents)
    window.moving.listen(() => this.tellPages(PRESSES.events.chromePressed, undefined))
    window.askBeforeClose(() => this.askBeforeClosing())
    window.closed.listen(() => {
      if (this.window === window) this.#current = undefined
    })
    watchForFailures(this.runtime, { page: window.page, name: () => brandProductName(getUiLang()), isInSight: () => true })
    // The page may have asked for the tabs before they were there.
    this.#pushTabs()
  }

  async revealShellWindow(): Promise<void> {
    if (!this.#current) await this.createShellWindow()
    this.window?.reveal()
  }

  /** True when every document is saved or given up. */
  async askBeforeClosing(): Promise<boolean> {
    try {
      return (await this.#current?.askBeforeClosingAll()) ?? true
    } catch (error) {
      this.showError(tm('errCloseFailed'), error)
      return false
    }
  }

  /** Until then the tab that the user is asked about has to stay in sight. */
  async questionsAnswered(): Promise<void> {
    await this.#current?.questionsAnswered()
  }

  /** What is there when no document was asked for. */
  async openFirstPage(): Promise<void> {
    if (this.parts.only) await this.newDocument(this.parts.only)
    else this.openHomeTab()
  }

  /** Stops the helpers of the editors. */
  stopEditors(): Promise<void> {
    return this.#editors.stop()
  }

  tellPages<Payload>(channel: Channel<Payload>, payload: Payload, except?: Page): void {
    for (const page of this.runtime.windows.pages()) if (page.id !== except?.id) page.push(channel, payload)
  }

  #activeTabChanged(): void {
    this.menuChanged()
    const tab = this.#current?.activeTab
    if (tab) void this.#watches.get(tab)?.ask()
  }

  #tabClosed({ filePath, view }: EditorTab): void {
    // What a page that has died held is offered again at the next start.
    if (filePath === undefined && !view.isDestroyed) followed(() => this.parts.projects.documentGivenUp(view.id))
  }

  /** What changes together, such as the active tab and the recent files, makes one new menu. */
  menuChanged(): void {
    const turn = ++this.#menuTurn
    setImmediate(() => turn === this.#menuTurn && void this.#showMenu(turn))
  }

  async #showMenu(turn: number): Promise<void> {
    try {
      const menu = await this.#buildMenu()
      if (turn === this.#menuTurn) this.runtime.menus.setApplicationMenu(menu)
    } catch (error) {
      console.error('[shell] the menu could not be built:', error)
    }
  }

  async #buildMenu(): Promise<readonly MenuItem[]> {
    const active = this.#current?.activeTab
    if (active) return active.host.menu(active.view)
    return this.#tabInFront?.closable ? openingMenu(this) : homeMenu(this)
  }

  /** Everything that the shell has written on its window follows a new language. */
  languageChanged(): void {
    this.runtime.program.setTexts(runtimeTexts(getUiLang()))
    this.window?.setTitle(brandProductName(getUiLang()))
    this.menuChanged()
    this.#pushTabs()
  }

  /** The home screen's lists showed what was known of files on a slow drive. */
  filesExamined(): void {
    this.window?.page.push(HOME.events.filesExamined, undefined)
  }

  #pushTabs(): void {
    this.window?.page.push(TABS.events.changed, this.tabs())
  }

  // ---- The tabs

  tabs(): TabInfo[] {
    const tabs = this.#current?.list() ?? [homeTab(true)]
    return this.#firstTab && tabs.length === 1 ? [homeTab(false), this.#firstTab] : tabs
  }

  /** Also of a tab whose editor is still being loaded. */
  get #tabInFront(): TabInfo | undefined {
    return this.tabs().find(({ active }) => active)
  }

  tabOfView(page: Page): EditorTab | undefined {
    return this.#current?.tabOfView(page)
  }

  /** The user sees this page, which may be the home screen. */
  isInFront(page: Page): boolean {
    return page.id === (this.#current?.activeTab?.view ?? this.window?.page)?.id
  }

  placeAfter(page: Page): Required<TabPlace> {
    return { isBehind: !this.isInFront(page) || page.isWrittenIn }
  }

  activateTab(id: string): void {
    this.#current?.activateTab(id)
  }

  activateNeighbour(step: 1 | -1): void {
    const tabs = this.tabs()
    const at = tabs.findIndex(tab => tab.active)
    this.activateTab(tabs.at((at + step) % tabs.length)!.id)
  }

  openHomeTab(): void {
    this.activateTab(HOME_ID)
  }

  checkForUpdates(): void {
    this.events.emit('updatesWanted')
  }

  openTerms(): void {
    openTerms(this.runtime.desktop)
  }

  showNotices(): void {
    if (this.parts.only) return openNotices(this.runtime)
    this.openHomeTab()
    this.window?.page.push(KESTRO_NOTICES.events.show, undefined)
  }

  reorderTab(id: string, toIndex: number): void {
    this.#current?.reorderTab(id, toIndex)
  }

  /** Resolves when the tab is closed or stays for good; the user is told of a failure. */
  async closeTab(id: string): Promise<void> {
    try {
      await this.#current?.closeTab(id)
    } catch (error) {
      this.showError(tm('errCloseFailed'), error)
    }
  }

  async closeActiveTab(): Promise<void> {
    const active = this.#tabInFront
    if (active?.closable) await this.closeTab(active.id)
  }

  isOpen(path: string): boolean {
    return this.#coming.has(path) || (this.#current?.tabsOfFile(path).length ?? 0) > 0
  }

  closeDocument(path: string): Promise<boolean> {
    return this.#closeTabsOf(path)
  }

  async #closeTabsOf(path: string, except?: Page): Promise<boolean> {
    const tabs = this.#current
    const active = tabs?.activeTab
    const left = (): EditorTab[] => tabs?.tabsOfFile(path).filter(({ view }) => view.id !== except?.id) ?? []
    for (const tab of left()) await this.closeTab(tab.id)
    if (active && tabs?.activeTab !== active) this.activateTab(active.id)
    return left().length === 0
  }

  /** Asks first when something would be lost. */
  async reloadActiveTab(isForced: boolean): Promise<void> {
    const tab = this.#current?.activeTab
    if (!tab) return
    try {
      if ((await tab.host.isUnsaved(tab.view)) && !(await this.#mayReload(tab))) return
      await (isForced ? this.#watches.get(tab)!.restart() : tab.view.reload())
    } catch (error) {
      this.showError(tm('errOpenFailed'), error)
    }
  }

  async #mayReload(tab: EditorTab): Promise<boolean> {
    const buttons = [tm('btnLoadAgain'), runtimeTexts(getUiLang()).cancel]
    const question = {
      type: 'warning',
      message: tab.title,
      detail: tm('pageReloadDetail'),
      buttons,
      defaultButton: 1,
      cancelButton: 1,
    } as const
    return (await this.runtime.dialogs.message(tab.view.window, question)) === 0
  }

  setContentBleed(view: View, isOn: boolean): void {
    this.#current?.setContentBleed(view, isOn)
  }

  async openTab(kind: EditorModule, document: DocumentStart = {}, place?: TabPlace): Promise<View | undefined> {
    const tab = await this.#withEditor(kind, document, (host, at) => this.#addTab(host, document, at), place)
    if (tab && document.path) this.#recordRecentFile(document.path)
    return tab?.view
  }

  /** The first document of a kind waits for its editor, which takes a while to load. Its tab is there before. */
  #withEditor<Opened>(
    kind: EditorModule,
    { path, title }: DocumentStart,
    open: (host: EditorHost, place: PlaceOfTab) => Promise<Opened>,
    place: TabPlace = {},
  ): Promise<Opened> {
    const load = async (at: PlaceOfTab): Promise<Opened> => open(await this.#editors.host(kind), at)
    if (!this.#current || place.isBehind) return load(place)
    return this.#current.begin(kind, title ?? (path ? basename(path) : tm(UNTITLED[kind].title)), load)
  }

  mayOpenTabFor(page: Page): Promise<boolean> {
    return this.#askedTabs.take(page)
  }

  countStored(page: Page, bytes: number): void {
    this.#pageStores.count(page, bytes)
  }

  async #addTab(host: EditorHost, document: DocumentStart, place: PlaceOfTab): Promise<EditorTab | undefined> {
    const tab = await this.#current?.openTab(host, document, document.title ?? tm(UNTITLED[host.kind].title), place)
    if (!tab) return undefined
    if (document.path === undefined && host.draftName) this.parts.projects.documentBegun(tab.view.id, host.draftName(tab.view))
    const isInSight = (): boolean => this.#current?.activeTab === tab
    const watched = { page: tab.view, name: () => tab.title, isInSight, close: () => void this.closeTab(tab.id) }
    this.#watches.set(tab, watchForFailures(this.runtime, watched))
    return tab
  }

  // ---- Documents

  /** Loads the document's editor, so that it is there when the window is. */
  prepareFor(path: string): void {
    const kind = DOCUMENT_KINDS.get(extensionOf(path))
    if (!kind) return
    this.#firstTab = { id: FIRST_ID, kind, title: basename(path), closable: true, active: true }
    // Opening the document tells of a failure.
    this.#editors.host(kind).catch(() => undefined)
  }

  /** The first document of a kind finds its page ready, as later ones do, if it is one of the kinds that were used last. */
  async expectDocuments(): Promise<void> {
    const kinds = new Set([...this.recent.recentPaths().map(path => DOCUMENT_KINDS.get(extensionOf(path))), FIRST_KIND])
    for (const kind of kinds) if (kind) await this.#current?.expect(async () => (await this.#editors.host(kind)).page())
  }

  /** Opens the document that `prepareFor` has been told of. */
  async openFirstDocument(path: string): Promise<boolean> {
    const isOpen = await this.openDocument(path)
    this.#firstTab = undefined
    return isOpen
  }

  async openDocument(asked: string, place?: TabPlace): Promise<boolean> {
    const isThere = await isFile(asked)
    const path = isThere ? await this.#lookups.take('', () => this.#shownAs(asked)) : asked
    const extension = extensionOf(path)
    const kind = DOCUMENT_KINDS.get(extension)
    if (!isThere) this.messages.showAppWarning(tm('errMissing'), path)
    else if (!kind) this.messages.showAppWarning(tm('errUnsupportedExt', { ext: extension || basename(path) }))
    else if (await this.#showDocument(kind, path, place)) {
      this.events.emit('opened', path)
      return true
    }
    return false
  }

  /** Two tabs that show one file by different names would each save over the other's work. */
  async #shownAs(path: string): Promise<string> {
    return (await this.parts.files.findSame(path, [...this.#coming.keys(), ...(this.#current?.paths() ?? [])])) ?? path
  }

  /** Nothing is waited for before a new document counts as coming: the next lookup has to find it. */
  async #showDocument(kind: EditorModule, path: string, place: TabPlace = {}): Promise<boolean> {
    try {
      const coming = this.#coming.get(path)
      if (coming) await coming
      const open = this.#current?.findTabByPath(kind, path)
      if (!open) return (await this.#openNew(kind, path, place)) !== undefined
      if (!coming && !place.isBehind) this.activateTab(open.id)
      this.#recordRecentFile(path)
      return true
    } catch (error) {
      console.error('[shell] could not open a tab:', error)
      this.showError(tm('errOpenFailed'), error)
      return false
    }
  }

  async #openNew(kind: EditorModule, path: string, place: TabPlace): Promise<View | undefined> {
    const opening = this.openTab(kind, { path, title: this.parts.nameOfKept?.(path) ?? undefined }, place)
    this.#coming.set(path, Promise.allSettled([opening]))
    try {
      return await opening
    } finally {
      this.#coming.delete(path)
    }
  }

  async openGenerated(path: string, place?: TabPlace): Promise<boolean> {
    return (await this.#showAgain(path, place)) || this.openDocument(path, place)
  }

  /** Shows a file of the program's own, which stands in no list. False when it is not there. */
  async openReport(path: string): Promise<boolean> {
    if (!(await isFile(path))) return false
    this.recent.leaveOut(path)
    return (await this.#showAgain(path)) || (await this.openTab('pdf', { path })) !== undefined
  }

  /** False when no tab shows the PDF. */
  async #showAgain(path: string, place: TabPlace = {}): Promise<boolean> {
    const open = this.#current?.findTabByPath('pdf', path)
    if (!open) return false
    if (!place.isBehind) this.activateTab(open.id)
    await open.view.reload()
    return true
  }

  async stateInTab(path: string): Promise<'closed' | 'shown' | 'unsaved'> {
    const open = this.#current?.findTabByPath('pdf', path)
    if (!open) return 'closed'
    return (await open.host.isUnsaved(open.view)) ? 'unsaved' : 'shown'
  }

  /** Never fails: the user is told. The new document joins the project with its first file. */
  async newDocument(kind: EditorModule, projectId?: string): Promise<void> {
    try {
      const isMade = await this.#withEditor(kind, {}, async (host, place) => {
        const path = await createBlankFile(host, () => this.defaultSaveDir())
        if (path && projectId) this.#moveToProject(path, projectId)
        const tab = await this.#addTab(host, { path }, place)
        if (path) this.#recordRecentFile(path)
        else if (tab) tab.pendingProject = projectId
        return path !== undefined || tab !== undefined
      })
      if (isMade) this.events.emit('created', UNTITLED[kind].extension)
    } catch (error) {
      console.error('[shell] new tab failed:', error)
      this.showError(tm('errNewTabFailed'), error)
    }
  }

  documentOpened(view: Page, path: string): void {
    this.events.emit('shown', view, path)
    const tab = this.tabOfView(view)
    // Pages of several documents load in any order; the list has that in which they were opened.
    if (tab?.filePath !== path) this.#recordRecentFile(path)
    if (!tab) return
    this.#current?.setTabFile(tab, path)
    if (tab.pendingProject) this.#moveToProject(path, tab.pendingProject)
    tab.pendingProject = undefined
  }

  #recordRecentFile(path: string): void {
    if (this.parts.nameOfKept?.(path)) return
    this.recent.recordRecentFile(path)
    this.filesExamined()
  }

  documentSaved(view: Page, path: string): void {
    const oldPath = this.tabOfView(view)?.filePath
    this.events.emit('saved', view, path)
    if (!this.parts.nameOfKept?.(path)) this.recent.recordSavedFile(path)
    this.documentOpened(view, path)
    if (path === oldPath) return
    followed(() => this.parts.projects.documentSaved(view.id, oldPath, path))
  }

  documentRenamed(view: Page, oldPath: string, newPath: string): void {
    const tab = this.tabOfView(view)
    if (tab) this.#current?.setTabFile(tab, newPath)
    this.#followRename(oldPath, newPath)
  }

  /** Fails when the disk is full: the file would lose its project and its chat. */
  fileWillBeRenamed(oldPath: string, newPath: string): void {
    this.parts.projects.fileWillBeRenamed(oldPath, newPath)
  }

  /** After the shell has renamed a file on disk. */
  fileRenamed(oldPath: string, newPath: string): void {
    this.#followRename(oldPath, newPath)
    this.#current?.renameTabFile(oldPath, newPath)
  }

  #followRename(oldPath: string, newPath: string): void {
    followed(() => this.parts.projects.fileRenamed(oldPath, newPath))
    followed(() => this.recent.replaceRecentFile(oldPath, newPath))
    followed(() => this.events.emit('renamed', oldPath, newPath))
    this.filesExamined()
  }

  /** Files of another account leave the lists, and their tabs close. What is not saved in them is asked about as always. */
  async hideFiles(isHidden: (path: string) => boolean): Promise<void> {
    this.recent.known.hide(isHidden)
    this.menuChanged()
    this.filesExamined()
    const shown = this.#current?.paths().filter(isHidden) ?? []
    for (const path of shown) await this.closeDocument(path)
  }

  #moveToProject(path: string, projectId: string): void {
    followed(() => this.parts.projects.moveFileToProject(path, projectId))
  }

  // ---- Dialogs and messages

  openDialog(options: OpenDialogOptions, fallbackFolder?: string): Promise<readonly string[]> {
    return this.#dialogs.showOpenDialogWithMemory(this.window, options, fallbackFolder)
  }

  async saveDialog(options: SaveDialogOptions, page: Page): Promise<string | undefined> {
    const { startPath = '' } = options
    // The user can still choose another place when this one cannot be made.
    const folder = dirname(startPath) === '.' ? await this.folderFor(page).catch(() => undefined) : undefined
    return this.#dialogs.showSaveDialogWithMemory(
      this.window,
      folder === undefined ? options : { ...options, startPath: join(folder, startPath) },
    )
  }

  async saveDocumentDialog(options: SaveDialogOptions, page: Page): Promise<string | undefined> {
    const path = await this.saveDialog(options, page)
    return path !== undefined && (await this.#closeTabsOf(await this.#shownAs(path), page)) ? path : undefined
  }

  async folderFor(page: Page): Promise<string> {
    const path = this.tabOfView(page)?.filePath
    // Nobody looks for anything beside what the program keeps, such as templates and copies of the service's documents.
    const isKept = path?.startsWith(this.parts.runtime.program.folders.userData + sep)
    return path !== undefined && !isKept ? dirname(path) : (this.#dialogs.lastFolder ?? this.defaultSaveDir())
  }

  /** Opens everything that the user picks. */
  async browse(options: OpenDialogOptions): Promise<void> {
    for (const path of await this.openDialog({ ...options, isMultiple: true })) await this.openDocument(path)
  }

  async openFileViaDialog(): Promise<void> {
    const [allDocuments] = openFilters()
    await this.browse({ filters: [allDocuments] }).catch(error => this.showError(tm('errOpenFailed'), error))
  }

  defaultSaveDir(): Promise<string> {
    return this.settings.configuredDefaultSaveDir()
  }

  showError(message: string, error: unknown): void {
    this.messages.showErrorDialog(message, error)
  }

  recentFiles(): Promise<string[]> {
    return this.recent.readRecentFiles()
  }
}

async function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    status => status.isFile(),
    () => false,
  )
}

/** Lists and projects come second: a document that has no place in them is open or saved all the same. */
function followed(change: () => void): void {
  try {
    change()
  } catch (error) {
    console.warn('[shell] a list could not follow a document:', error)
  }
}
