// The shell: one window with its tabs and its menu.

import { EventEmitter } from 'node:events'
import { basename } from 'node:path'
import { brandProductName, getUiLang, type EditorModule } from '../../common'
import { heardOn, type TableParts } from '../../runtime/channel-table'
import type { AppWindow, Channel, MenuItem, OpenDialogOptions, Page, Runtime, View } from '../../runtime/types'
import { extensionOf } from '../files'
import { AskedTabs } from './asked-tabs'
import { DOCUMENT_KINDS, HOME, PRESSES, TABS, type ShellPageQuery, type TabInfo } from './channels'
import type { EditorShell, ShellMenuItems, TabPlace } from './editor-host'
import { Documents, type DocumentRecords } from './documents/documents'
import { FileDialogs, openFilters } from './documents/file-dialogs'
import { RecentFiles } from './documents/recent-files'
import { Editors, type EditorEntries } from './editors'
import { openNotices, openTerms } from './help'
import { KESTRO_NOTICES } from './help/channels'
import { homeMenu, openingMenu, shellMenuItems, type MenuActions } from './menus'
import { Messages } from './messages'
import { watchForFailures, type PageWatch } from './page-failures'
import { FIRST_ID, type EditorTab, type TabEvents } from './tabs'
import { OwnWindows } from './own-windows'
import { PageStores } from './page-stores'
import { openProgramWindow } from './program-window'
import { HOME_ID, TabManager, homeTab } from './tab-manager'
import { runtimeTexts, tm } from './texts'
import { UserSettings } from './user-settings'

export interface ShellParts extends DocumentRecords {
  runtime: Runtime
  editors: EditorEntries
  /** Of the channels on which the shell's page is heard. */
  tables: readonly TableParts[]
  /** Without home screen and tabs: documents of this kind in windows of their own. */
  only?: EditorModule
  /** Of a document of the service, when the file is a copy of one. */
  versionOfCopy?: (path: string) => number | null
}

/** For other parts of the program, which the shell does not know. */
export interface Happenings {
  /** In the Help menu. */
  updatesWanted: []
  /** Of one or two Word documents. */
  comparisonWanted: [paths: string[]]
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
  readonly documents: Documents
  readonly fileDialogs: FileDialogs
  readonly #editors: Editors
  #current?: TabManager | OwnWindows
  #menuTurn = 0
  readonly #watches = new WeakMap<EditorTab, PageWatch>()
  readonly #askedTabs = new AskedTabs()
  readonly #pageStores = new PageStores()
  /** With which the program starts. The home screen is not to come before it. */
  #firstTab?: TabInfo

  constructor(private readonly parts: ShellParts) {
    const { userData, documents } = parts.runtime.program.folders
    this.runtime = parts.runtime
    this.settings = new UserSettings(userData, documents)
    this.recent = new RecentFiles(userData, parts.files, () => this.menuChanged(), parts.versionOfCopy)
    this.messages = new Messages(parts.runtime, () => this.window)
    const items = shellMenuItems(this)
    this.menuItems = parts.only ? { ...items, backToHome: () => ({ ...items.backToHome(), isHidden: true }) } : items
    this.#editors = new Editors(parts.editors, this)
    this.documents = new Documents(parts, {
      tabs: () => this.#current,
      closeTab: id => this.closeTab(id),
      editors: this.#editors,
      recent: this.recent,
      settings: this.settings,
      messages: this.messages,
      listsChanged: () => this.filesExamined(),
    })
    this.fileDialogs = new FileDialogs({
      runtime: parts.runtime,
      settings: this.settings,
      window: () => this.window,
      fileOf: page => this.tabOfView(page)?.filePath,
      makeRoom: (path, page) => this.documents.makeRoom(path, page),
    })
  }

  // ---- The window

  get window(): AppWindow | undefined {
    return this.#current?.window
  }

  get #tabEvents(): TabEvents {
    return {
      opened: tab => this.#watch(tab),
      listChanged: () => this.#pushTabs(),
      activeChanged: () => this.#activeTabChanged(),
      closed: tab => this.documents.closed(tab),
    }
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
    const isInSight = (): boolean => this.#current?.activeTab === tab
    const watched = { page: tab.view, name: () => tab.title, isInSight, close: () => void this.closeTab(tab.id) }
    this.#watches.set(tab, watchForFailures(this.runtime, watched))
  }

  #activeTabChanged(): void {
    this.menuChanged()
    const tab = this.#current?.activeTab
    if (tab) void this.#watches.get(tab)?.ask()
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

  mayOpenTabFor(page: Page): Promise<boolean> {
    return this.#askedTabs.take(page)
  }

  countStored(page: Page, bytes: number): void {
    this.#pageStores.count(page, bytes)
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
    const isOpen = await this.documents.open(path)
    this.#firstTab = undefined
    return isOpen
  }

  /** Files of another account leave the lists, and their tabs close. What is not saved in them is asked about as always. */
  async hideFiles(isHidden: (path: string) => boolean): Promise<void> {
    this.recent.known.hide(isHidden)
    this.menuChanged()
    this.filesExamined()
    const shown = this.#current?.paths().filter(isHidden) ?? []
    for (const path of shown) await this.documents.close(path)
  }

  // ---- Dialogs and messages

  /** Opens everything that the user picks. */
  async browse(options: OpenDialogOptions): Promise<void> {
    for (const path of await this.fileDialogs.open({ ...options, isMultiple: true })) await this.documents.open(path)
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
