// The shell: one window with its tabs and its menu.

import { EventEmitter } from 'node:events'
import { brandProductName, getUiLang, type EditorModule } from '../../common'
import { heardOn, type TableParts } from '../../runtime/channel-table'
import type { AppWindow, Channel, MenuItem, Page, Runtime, View } from '../../runtime/types'
import { HOME, PRESSES, TABS, type ShellPageQuery, type TabInfo } from './channels'
import type { EditorShell, ShellMenuItems, TabPlace } from './editor-host'
import { Documents, type DocumentRecords } from './documents/documents'
import { FileDialogs, openFilters } from './documents/file-dialogs'
import { FirstDocument } from './documents/first-document'
import { RecentFiles } from './documents/recent-files'
import { Editors, type EditorEntries } from './editors'
import { openNotices, openTerms } from './help'
import { KESTRO_NOTICES } from './help/channels'
import { MenuBar } from './menu-bar'
import { homeMenu, openingMenu, shellMenuItems, type MenuActions } from './menus'
import { Messages } from './messages'
import { OwnWindows } from './own-windows'
import { watchForFailures } from './page-failures'
import { PageLimits } from './page-limits'
import { openProgramWindow } from './program-window'
import { HOME_ID, TabManager, homeTab } from './tab-manager'
import { TabPages } from './tab-pages'
import type { EditorTab, TabEvents } from './tabs'
import { runtimeTexts, tm } from './texts'
import { UserSettings } from './user-settings'

export interface ShellParts extends DocumentRecords {
  runtime: Runtime
  editors: EditorEntries
  /** The channels on which the shell's page is heard. */
  tables: readonly TableParts[]
  /** Without home screen and tabs: documents of this kind in windows of their own. */
  only?: EditorModule
  /** The version of a document of the service, when the file is a copy of one. */
  versionOfCopy?: (path: string) => number | null
}

/** For other parts of the program, which the shell does not know. */
export interface Happenings {
  /** In the Help menu. */
  updatesWanted: []
  /** The user wants to compare one or two Word documents. */
  comparisonWanted: [paths: string[]]
}

type LastQuestion = (window: AppWindow | undefined) => Promise<boolean>

export class Shell implements EditorShell {
  readonly runtime: Runtime
  readonly settings: UserSettings
  readonly recent: RecentFiles
  readonly messages: Messages
  readonly menuItems: ShellMenuItems
  readonly menuActions: MenuActions = this.#menuActions()
  readonly events = new EventEmitter<Happenings>()
  readonly documents: Documents
  readonly firstDocument: FirstDocument
  readonly fileDialogs: FileDialogs
  readonly limits = new PageLimits()
  readonly #menuBar: MenuBar
  readonly #editors: Editors
  readonly #tabPages: TabPages
  readonly #lastQuestions: LastQuestion[] = []
  #current?: TabManager | OwnWindows

  constructor(private readonly parts: ShellParts) {
    const { userData, documents } = parts.runtime.program.folders
    this.runtime = parts.runtime
    this.settings = new UserSettings(userData, documents)
    this.recent = new RecentFiles(userData, parts.files, () => this.menuChanged(), parts.versionOfCopy)
    this.messages = new Messages(parts.runtime, () => this.window)
    const items = shellMenuItems(this.menuActions)
    this.menuItems = parts.only ? { ...items, backToHome: () => ({ ...items.backToHome(), isHidden: true }) } : items
    this.#menuBar = new MenuBar(parts.runtime, () => this.#menu())
    this.#editors = new Editors(parts.editors, this)
    this.#tabPages = new TabPages(parts.runtime)
    this.documents = new Documents(parts, {
      tabs: () => this.#current,
      closeTab: id => this.closeTab(id),
      editors: this.#editors,
      recent: this.recent,
      settings: this.settings,
      messages: this.messages,
      fileDialogs: () => this.fileDialogs,
      listsChanged: () => this.filesExamined(),
    })
    this.firstDocument = new FirstDocument(this.documents, this.#editors)
    this.fileDialogs = new FileDialogs({
      runtime: parts.runtime,
      settings: this.settings,
      window: () => this.window,
      fileOf: page => this.tabOfView(page)?.filePath,
      makeRoom: (...place) => this.documents.makeRoom(...place),
    })
  }

  // ---- The window

  get window(): AppWindow | undefined {
    return this.#current?.window
  }

  get #tabEvents(): TabEvents {
    return {
      opened: tab => this.#watch(tab),
      listChanged: () => {
        this.#pushTabs()
        // That of the home screen depends on whether there are others.
        if (!this.#current?.activeTab) this.menuChanged()
      },
      activeChanged: () => this.#activeTabChanged(),
      closed: tab => this.documents.closed(tab),
    }
  }

  async createShellWindow(): Promise<void> {
    if (this.parts.only) {
      this.#current = new OwnWindows(this.runtime, this.#tabEvents)
      return
    }
    // The menu is ready before the window is.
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
      return (await this.#current?.askBeforeClosingAll(() => this.#askLast())) ?? true
    } catch (error) {
      this.showError(tm('errCloseFailed'), error)
      return false
    }
  }

  /** What else the user has to decide when he closes the window and all documents are saved. False when he keeps it. */
  addLastQuestion(question: LastQuestion): void {
    this.#lastQuestions.push(question)
  }

  /** Everything is saved: a question that fails must not keep the window open. */
  async #askLast(): Promise<boolean> {
    for (const ask of this.#lastQuestions) {
      const mayClose = await ask(this.window).catch((error: unknown) => console.error('[shell] the user could not be asked:', error))
      if (mayClose === false) return false
    }
    return true
  }

  /** Until then the tab that the user is asked about has to stay in sight. */
  async questionsAnswered(): Promise<void> {
    await this.#current?.questionsAnswered()
  }

  /** What is there when no document was asked for. */
  async openFirstPage(): Promise<void> {
    if (this.parts.only) await this.documents.create(this.parts.only)
    else this.openHomeTab()
  }

  /** Stops the helpers of the editors. */
  stopEditors(): Promise<void> {
    return this.#editors.stop()
  }

  tellPages<Payload>(channel: Channel<Payload>, payload: Payload, except?: Page): void {
    for (const page of this.runtime.windows.pages()) if (page.id !== except?.id) page.push(channel, payload)
  }

  #watch(tab: EditorTab): void {
    this.#tabPages.watch(tab, { isInSight: () => this.#current?.activeTab === tab, close: () => void this.closeTab(tab.id) })
  }

  #activeTabChanged(): void {
    this.menuChanged()
    const tab = this.#current?.activeTab
    if (tab) this.#tabPages.cameIntoSight(tab)
  }

  menuChanged(): void {
    this.#menuBar.changed()
  }

  #menu(): readonly MenuItem[] | Promise<readonly MenuItem[]> {
    const active = this.#current?.activeTab
    if (active) return active.host.menu(active.view)
    return this.#tabInFront?.closable ? openingMenu(this.menuActions) : homeMenu(this.menuActions, this.tabs().length > 1)
  }

  #menuActions(): MenuActions {
    return {
      newDocument: kind => this.documents.create(kind),
      openFiles: () => this.#openChosenFiles(),
      activateTab: id => this.activateTab(id),
      activateNeighbour: step => this.activateNeighbour(step),
      closeActiveTab: () => this.closeActiveTab(),
      openHomeTab: () => this.openHomeTab(),
      reloadActiveTab: isForced => this.reloadActiveTab(isForced),
      checkForUpdates: () => void this.events.emit('updatesWanted'),
      openTerms: () => openTerms(this.runtime.desktop),
      showNotices: () => this.#showNotices(),
    }
  }

  async #openChosenFiles(): Promise<void> {
    const [allDocuments] = openFilters()
    await this.documents.openChosen({ filters: [allDocuments] }).catch(error => this.showError(tm('errOpenFailed'), error))
  }

  #showNotices(): void {
    if (this.parts.only) return openNotices(this.runtime)
    this.openHomeTab()
    this.window?.page.push(KESTRO_NOTICES.events.show, undefined)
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
    const first = this.firstDocument.tab
    return first && tabs.length === 1 ? [homeTab(false), first] : tabs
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

  /** Asks first when something would be lost. In a new process when it is forced. */
  async reloadActiveTab(isForced: boolean): Promise<void> {
    const tab = this.#current?.activeTab
    if (tab) await this.#tabPages.reload(tab, isForced).catch(error => this.showError(tm('errOpenFailed'), error))
  }

  setContentBleed(view: View, isOn: boolean): void {
    this.#current?.setContentBleed(view, isOn)
  }

  // ---- What editors ask of other parts of the shell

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
