// The one road on which every document gets into a tab, and what follows a document from there: the tab's title, lists and projects.

import { EventEmitter } from 'node:events'
import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import type { EditorModule } from '../../../common'
import type { OpenDialogOptions, Page, View } from '../../../runtime/types'
import { Turns, extensionOf, type KnownFiles } from '../../files'
import { DOCUMENT_KINDS } from '../channels'
import type { DocumentStart, EditorHost, ShellDocuments, TabPlace } from '../editor-host'
import type { Editors } from '../editors'
import type { Messages } from '../messages'
import type { EditorTab, PlaceOfTab } from '../tabs'
import type { OwnWindows } from '../own-windows'
import type { TabManager } from '../tab-manager'
import { tm } from '../texts'
import type { UserSettings } from '../user-settings'
import { UNTITLED, createBlankFile } from './blank-files'
import type { FileDialogs, Room, Saved } from './file-dialogs'
import type { RecentFiles } from './recent-files'

/** What other parts of the program know of documents. */
export interface DocumentRecords {
  files: KnownFiles
  projects: ProjectFiles
  /** What the user calls a file that the program keeps for him, such as a template. Such files stand in no list. */
  nameOfKept?: (path: string) => string | null
  /** The file that holds the document's current version. Nothing for what is no copy from the service that a newer one may have followed. */
  currentCopy?: (path: string) => Promise<string> | undefined
}

/** What the shell needs of the local projects. */
export interface ProjectFiles {
  fileWillBeRenamed(oldPath: string, newPath: string): void
  fileRenamed(oldPath: string, newPath: string): void
  /** Where no file stood. One of the same name may have been known before. */
  fileCreated(path: string): void
  moveFileToProject(path: string, projectId: string): void
  documentBegun(pageId: number, draftName: string): void
  /** The document of this page lies in another file now; in its first one when there was none. */
  documentSaved(pageId: number, oldPath: string | undefined, path: string): void
  /** Without this password nobody reads the file; null: everybody does. */
  documentProtected(path: string, password: string | null): void
  /** The file may have this password next. Fails when what was said about it would be lost then. */
  documentWillBeProtected(path: string, password: string | null): void
  /** The document of this page has no file and will never have one. */
  documentGivenUp(pageId: number): void
}

/** For other parts of the program, which the shell does not know. */
export interface DocumentEvents {
  /** By whatever way; also when a tab showed it already. */
  opened: [path: string]
  /** A new document; it is not told as `opened`, also when it has a file already. */
  created: [extension: string]
  /** The page has a document without a file, new or restored; its unsaved work is kept by this name. */
  begun: [page: Page, draftName: string]
  /** The page shows this file from now on. */
  shown: [page: Page, path: string]
  /** Told before `shown`. */
  saved: [page: Page, path: string]
  renamed: [oldPath: string, newPath: string]
  /** Where none stood. */
  fileCreated: [path: string]
}

interface Surroundings {
  /** Nothing while there is no window. */
  tabs: () => TabManager | OwnWindows | undefined
  /** After its question; the user is told of a failure. */
  closeTab: (id: string) => Promise<void>
  editors: Editors
  recent: RecentFiles
  settings: UserSettings
  messages: Messages
  fileDialogs: () => FileDialogs
  /** What the home screen shows of files. */
  listsChanged: () => void
}

/** Whoever is new to the program probably writes. */
const FIRST_KIND: EditorModule = 'docs'

export class Documents implements ShellDocuments {
  readonly events = new EventEmitter<DocumentEvents>()
  /** Files that are getting a tab, which a double click asks for twice. */
  readonly #coming = new Map<string, Promise<unknown>>()
  /** The tab of each file that the service is asked about. */
  readonly #asked = new Map<string, string>()
  readonly #lookups = new Turns()

  constructor(
    private readonly records: DocumentRecords,
    private readonly shell: Surroundings,
  ) {}

  async open(path: string, place?: TabPlace): Promise<boolean> {
    return this.#open(path, { ...place, turn: this.shell.tabs()?.takeTurn() })
  }

  async openAgain(path: string): Promise<boolean> {
    const tabs = this.shell.tabs()
    const turn = tabs?.takeTurn()
    const asked = this.#asked.get(path)
    if (asked) {
      tabs?.activateTab(asked, turn)
      return true
    }
    const kind = DOCUMENT_KINDS.get(extensionOf(path))
    const current = this.isOpen(path) ? undefined : this.records.currentCopy?.(path)
    if (!tabs || !kind || !current) return this.#open(path, { turn })
    const open = async (place: PlaceOfTab): Promise<boolean> => {
      if (place.id) this.#asked.set(path, place.id)
      try {
        return await this.#open(await current, { turn, ...place })
      } finally {
        this.#asked.delete(path)
      }
    }
    return tabs.begin(kind, basename(path), open, turn)
  }

  async #open(asked: string, place: PlaceOfTab): Promise<boolean> {
    const { messages } = this.shell
    const isThere = await isFile(asked)
    const path = isThere ? await this.#lookups.take('', () => this.#shownAs(asked)) : asked
    const extension = extensionOf(path)
    const kind = DOCUMENT_KINDS.get(extension)
    if (!isThere) messages.showAppWarning(tm('errMissing'), path)
    else if (!kind) messages.showAppWarning(tm('errUnsupportedExt', { ext: extension || basename(path) }))
    else if (await this.#show(kind, path, place)) {
      this.events.emit('opened', path)
      return true
    }
    return false
  }

  /** Opens everything that the user picks. */
  async openChosen(options: OpenDialogOptions): Promise<void> {
    for (const path of await this.shell.fileDialogs().open({ ...options, isMultiple: true })) await this.open(path)
  }

  /** The next document finds its page ready, if it is of a kind that was used last. */
  async expectNext(): Promise<void> {
    const { editors, recent } = this.shell
    const kinds = new Set([...recent.recentPaths().map(path => DOCUMENT_KINDS.get(extensionOf(path))), FIRST_KIND])
    for (const kind of kinds) if (kind) await this.shell.tabs()?.expect(async () => (await editors.host(kind)).page())
  }

  /** Two tabs that show one file by different names would each save over the other's work. */
  async #shownAs(path: string): Promise<string> {
    return (await this.records.files.findSame(path, [...this.#coming.keys(), ...(this.shell.tabs()?.paths() ?? [])])) ?? path
  }

  /** Nothing is waited for before a new document counts as coming: the next lookup has to find it. */
  async #show(kind: EditorModule, path: string, place: PlaceOfTab): Promise<boolean> {
    try {
      const coming = this.#coming.get(path)
      if (coming) await coming
      const tabs = this.shell.tabs()
      const open = tabs?.findTabByPath(kind, path)
      if (!open) return (await this.#openNew(kind, path, place)) !== undefined
      if (!coming && !place.isBehind) tabs?.activateTab(open.id, place.turn)
      await readAgain(open)
      this.#recordRecentFile(path)
      return true
    } catch (error) {
      console.error('[shell] could not open a tab:', error)
      this.shell.messages.showErrorDialog(tm('errOpenFailed'), error)
      return false
    }
  }

  async #openNew(kind: EditorModule, path: string, place: PlaceOfTab): Promise<View | undefined> {
    const opening = this.openTab(kind, { path, title: this.records.nameOfKept?.(path) ?? undefined }, place)
    this.#coming.set(path, Promise.allSettled([opening]))
    try {
      return await opening
    } finally {
      this.#coming.delete(path)
    }
  }

  /** Shows a file of the program's own, which stands in no list. False when it is not there. */
  async openReport(path: string): Promise<boolean> {
    if (!(await isFile(path))) return false
    this.shell.recent.leaveOut(path)
    const tabs = this.shell.tabs()
    const open = tabs?.findTabByPath('pdf', path)
    if (!open) return (await this.openTab('pdf', { path })) !== undefined
    tabs?.activateTab(open.id)
    await readAgain(open)
    return true
  }

  async openTab(kind: EditorModule, document: DocumentStart = {}, place?: PlaceOfTab): Promise<View | undefined> {
    const tab = await this.#withEditor(kind, document, (host, at) => this.#addTab(host, document, at), place)
    if (tab && document.path) this.#recordRecentFile(document.path)
    return tab?.view
  }

  /** Never fails: the user is told. The new document joins the project with its first file. */
  async create(kind: EditorModule, projectId?: string): Promise<void> {
    const { settings, messages } = this.shell
    try {
      const isMade = await this.#withEditor(kind, {}, async (host, place) => {
        const path = await createBlankFile(host, () => settings.configuredDefaultSaveDir())
        if (path) this.fileCreated(path)
        if (path && projectId) this.#moveToProject(path, projectId)
        const tab = await this.#addTab(host, { path }, place)
        if (path) this.#recordRecentFile(path)
        else if (tab) tab.pendingProject = projectId
        return path !== undefined || tab !== undefined
      })
      if (isMade) this.events.emit('created', UNTITLED[kind].extension)
    } catch (error) {
      console.error('[shell] new tab failed:', error)
      messages.showErrorDialog(tm('errNewTabFailed'), error)
    }
  }

  /** The first document of a kind waits for its editor, which takes a while to load. Its tab is there before. */
  #withEditor<Opened>(
    kind: EditorModule,
    { path, title }: DocumentStart,
    open: (host: EditorHost, place: PlaceOfTab) => Promise<Opened>,
    place: PlaceOfTab = {},
  ): Promise<Opened> {
    const load = async (at: PlaceOfTab): Promise<Opened> => open(await this.shell.editors.host(kind), at)
    const tabs = this.shell.tabs()
    if (!tabs || place.isBehind || place.id !== undefined) return load(place)
    return tabs.begin(kind, title ?? (path ? basename(path) : tm(UNTITLED[kind].title)), load, place.turn)
  }

  async #addTab(host: EditorHost, document: DocumentStart, place: PlaceOfTab): Promise<EditorTab | undefined> {
    const tab = await this.shell.tabs()?.openTab(host, document, document.title ?? tm(UNTITLED[host.kind].title), place)
    if (tab && document.path === undefined && host.draftName) {
      const draftName = host.draftName(tab.view)
      this.records.projects.documentBegun(tab.view.id, draftName)
      this.events.emit('begun', tab.view, draftName)
    }
    return tab
  }

  isOpen(path: string): boolean {
    return this.#coming.has(path) || (this.shell.tabs()?.tabsOfFile(path).length ?? 0) > 0
  }

  close(path: string): Promise<boolean> {
    return this.#closeTabsOf(path)
  }

  /** Files of another account leave the lists, and their tabs close. What is not saved in them is asked about as always. */
  async hide(isHidden: (path: string) => boolean): Promise<void> {
    this.shell.recent.hide(isHidden)
    this.shell.listsChanged()
    const shown = this.shell.tabs()?.paths().filter(isHidden) ?? []
    for (const path of shown) await this.close(path)
  }

  /** For what is to be saved there: other tabs that show the file close. Those without changes can stay when they read it again at once. */
  async makeRoom(path: string, saving: Page, what: Saved): Promise<Room> {
    const file = await this.#shownAs(path)
    const before = await writtenAt(file)
    const isInTheWay = async ({ host, view }: EditorTab): Promise<boolean> => what === 'document' || (await host.isUnsaved(view))
    if (!(await this.#closeTabsOf(file, saving, isInTheWay))) return 'kept'
    return (await writtenAt(file)) === before ? 'free' : 'saved'
  }

  async #closeTabsOf(path: string, except?: Page, isMeant: (tab: EditorTab) => Promise<boolean> = async () => true): Promise<boolean> {
    const tabs = this.shell.tabs()
    const active = tabs?.activeTab
    const closing: EditorTab[] = []
    for (const tab of tabs?.tabsOfFile(path) ?? []) if (tab.view.id !== except?.id && (await isMeant(tab))) closing.push(tab)
    for (const tab of closing) await this.shell.closeTab(tab.id)
    if (active && tabs?.activeTab !== active) tabs?.activateTab(active.id)
    return !tabs?.tabsOfFile(path).some(tab => closing.includes(tab))
  }

  async unsavedPages(path: string): Promise<Page[]> {
    const unsaved: Page[] = []
    const tabs = this.shell.tabs()?.tabsOfFile(await this.#shownAs(path)) ?? []
    for (const { host, view } of tabs) if (await host.isUnsaved(view)) unsaved.push(view)
    return unsaved
  }

  /** What becomes of a PDF's work when its file is changed elsewhere. */
  async stateInTab(path: string): Promise<'closed' | 'shown' | 'unsaved'> {
    const open = this.shell.tabs()?.findTabByPath('pdf', path)
    if (!open) return 'closed'
    return (await open.host.isUnsaved(open.view)) ? 'unsaved' : 'shown'
  }

  shown(page: Page, path: string): void {
    this.events.emit('shown', page, path)
    const tabs = this.shell.tabs()
    const tab = tabs?.tabOfView(page)
    // Pages of several documents load in any order; the list has that in which they were opened.
    if (tab?.filePath !== path) this.#recordRecentFile(path)
    if (!tab) return
    tabs?.setTabFile(tab, path)
    if (tab.pendingProject) this.#moveToProject(path, tab.pendingProject)
    tab.pendingProject = undefined
  }

  saved(page: Page, path: string): void {
    const oldPath = this.shell.tabs()?.tabOfView(page)?.filePath
    this.events.emit('saved', page, path)
    if (!this.records.nameOfKept?.(path)) this.shell.recent.recordSavedFile(path)
    this.shown(page, path)
    if (path === oldPath) return
    followed(() => this.records.projects.documentSaved(page.id, oldPath, path))
  }

  protectedBy(path: string, password: string | null): void {
    followed(() => this.records.projects.documentProtected(path, password))
  }

  willBeProtectedBy(path: string, password: string | null): void {
    this.records.projects.documentWillBeProtected(path, password)
  }

  /** What a tab has let go may never have had a file. */
  closed({ filePath, view }: EditorTab): void {
    // What a page that has died held is offered again at the next start.
    if (filePath === undefined && !view.isDestroyed) followed(() => this.records.projects.documentGivenUp(view.id))
  }

  renamed(page: Page, oldPath: string, newPath: string): void {
    const tabs = this.shell.tabs()
    const tab = tabs?.tabOfView(page)
    if (tab) tabs?.setTabFile(tab, newPath)
    this.#followRename(oldPath, newPath)
  }

  fileCreated(path: string): void {
    // A document whose file had gone is still the same when it gets that again.
    if (this.shell.tabs()?.paths().includes(path)) return
    followed(() => this.records.projects.fileCreated(path))
    followed(() => this.events.emit('fileCreated', path))
  }

  /** Fails when the disk is full: the file would lose its project and its chat. */
  fileWillBeRenamed(oldPath: string, newPath: string): void {
    this.records.projects.fileWillBeRenamed(oldPath, newPath)
  }

  /** After the shell has renamed a file on disk. */
  fileRenamed(oldPath: string, newPath: string): void {
    this.#followRename(oldPath, newPath)
    this.shell.tabs()?.renameTabFile(oldPath, newPath)
  }

  #followRename(oldPath: string, newPath: string): void {
    followed(() => this.records.projects.fileRenamed(oldPath, newPath))
    followed(() => this.shell.recent.replaceRecentFile(oldPath, newPath))
    followed(() => this.events.emit('renamed', oldPath, newPath))
    this.shell.listsChanged()
  }

  #recordRecentFile(path: string): void {
    if (this.records.nameOfKept?.(path)) return
    this.shell.recent.recordRecentFile(path)
    this.shell.listsChanged()
  }

  #moveToProject(path: string, projectId: string): void {
    followed(() => this.records.projects.moveFileToProject(path, projectId))
  }
}

async function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    status => status.isFile(),
    () => false,
  )
}

/** What others have written into the file meanwhile takes the place of what the tab shows, but not that of unsaved work. */
async function readAgain({ host, view }: EditorTab): Promise<void> {
  if ((await host.showsOldFile?.(view)) && !(await host.isUnsaved(view))) await view.reload()
}

/** Lists and projects come second: a document that has no place in them is open or saved all the same. */
function followed(change: () => void): void {
  try {
    change()
  } catch (error) {
    console.warn('[shell] a list could not follow a document:', error)
  }
}

async function writtenAt(path: string): Promise<number | undefined> {
  return stat(path).then(
    ({ mtimeMs }) => mtimeMs,
    () => undefined,
  )
}
