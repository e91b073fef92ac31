// The contract between the shell and the editors: what every editor's host offers, and what the shell does for it.

import type { EditorModule } from '../../common'
import type { AppWindow, MenuItem, OpenDialogOptions, Page, PageOptions, Runtime, SaveDialogOptions, View } from '../../runtime/types'
import type { TabInfo } from './channels'
import type { PageLimits } from './page-limits'

/**
 * One for each kind of document, made when the first of its tabs opens. It answers the requests of its pages, which it registers
 * when it is made. A page that loads again, by `reload` or after a crash, asks anew for its document.
 */
export interface EditorHost {
  readonly kind: EditorModule

  /** The page of a new tab. One is loaded before anybody asks for a document. */
  page(): PageOptions

  /** Adds the page of a new tab to the window; it stays hidden until the tab is activated. Without a path it begins a document. */
  openView(window: AppWindow, document: DocumentStart): View

  /** The name of a document without a file. It keeps it when it is restored after a crash, until it has a file. */
  draftName?(view: View): string

  /** True also when the page does not tell in time. */
  isUnsaved(view: View): boolean | Promise<boolean>

  /**
   * Others have written the document's file since the page read or wrote it. Who opens the file again then sees it as it is now: the page
   * loads again, unless work is unsaved. Missing where pages look by themselves.
   */
  showsOldFile?(view: View): Promise<boolean>

  /** Asks to save, to drop the changes or to stay; the tab is active by then. True when the page may go, saved or not. */
  askBeforeClose(view: View): Promise<boolean>

  /** The document's file has been renamed; the page may go on naming the old path for a while. */
  fileRenamed(view: View, oldPath: string, newPath: string): void

  /** The whole menu bar, File first and Help last, in the current language. Asked for whenever the tab gets active. */
  menu(view: View): readonly MenuItem[] | Promise<readonly MenuItem[]>

  /**
   * The user has let the document go, with its tab or with the whole window: forget what is kept for the view, and its recovery
   * copies. The shell ends the page when this is done.
   */
  teardown?(view: View): void | Promise<void>

  /** For editors that need a file from the start: writes a blank document that the user has not named yet. */
  createBlankFile?(path: string): Promise<void>

  /** The program ends, everything has been asked: stop helpers. */
  stop?(): void | Promise<void>
}

export interface DocumentStart {
  path?: string
  /** The name of a new document that has none as a file yet, and of a file that the program keeps for the user. */
  title?: string
  /** A file of the program's own that holds what the new document begins with. */
  source?: string
  /** What the host itself gave to `openTab`, such as a text that the assistant wrote. */
  content?: unknown
}

export interface TabPlace {
  /** Whoever writes elsewhere goes on there, and finds the new tab in the bar. */
  isBehind?: boolean
}

/** What a host may ask of the shell. */
export interface EditorShell {
  readonly runtime: Runtime

  readonly documents: ShellDocuments
  readonly fileDialogs: ShellFileDialogs

  /** What a page may do without a question to the user. */
  readonly limits: PageLimits
  /** The user sees this page, which may be the home screen. */
  isInFront(page: Page): boolean
  /**
   * The place for a document that the user has asked for on this page a while ago. Whoever writes by now, there or elsewhere, is not
   * interrupted.
   */
  placeAfter(page: Page): TabPlace
  tabs(): TabInfo[]
  activateTab(id: string): void
  /** After its question, if there is something to ask. */
  closeActiveTab(): Promise<void>
  /** A slide show covers the tab bar. */
  setContentBleed(view: View, isOn: boolean): void

  /** Builds the menu bar again, when what `menu` answers has changed for another reason than a new active tab. */
  menuChanged(): void
  readonly menuItems: ShellMenuItems

  /** Where documents without a place of their own go; created when it is missing. */
  defaultSaveDir(): Promise<string>
  /** Shows the message with the error's text; nothing while another such box is open. */
  showError(message: string, error: unknown): void

  /** Documents opened or saved last that still exist, newest first, at most 100. */
  recentFiles(): Promise<string[]>
}

/** The way of documents into tabs, and what a host tells of those that its pages show. */
export interface ShellDocuments {
  /**
   * Shows the file, as it is now, in a tab of its kind. False, after a message, when it is missing or of no kind that the program opens.
   */
  open(path: string, place?: TabPlace): Promise<boolean>
  /** Like `open`, for what the user picks in a list of files that he has had before: of a document of the service the current version. */
  openAgain(path: string): Promise<boolean>
  /** Opens a tab even when another shows the same file; nothing when there is no window. */
  openTab(kind: EditorModule, document?: DocumentStart, place?: TabPlace): Promise<View | undefined>
  /** Some tab shows this file, or is going to. */
  isOpen(path: string): boolean
  /** Those that show the file and have changes which it does not have. */
  unsavedPages(path: string): Promise<Page[]>
  /** False when the user keeps one of its tabs; the active tab stays active. */
  close(path: string): Promise<boolean>

  /** The page shows this file. It becomes the most recent one. */
  shown(page: Page, path: string): void
  /** The page's document has been written there, in place or as another file. */
  saved(page: Page, path: string): void
  /**
   * Without this password nobody reads the file, nor what the program keeps of it; null: it has none any more. Told before the file is
   * `shown` or `saved`.
   */
  protectedBy(path: string, password: string | null): void
  /**
   * The file, which has a password, is about to get this one. Until `protectedBy` tells which it has, both open what the program keeps of
   * it. Fails when that cannot be written: the file must stay as it is.
   */
  willBeProtectedBy(path: string, password: string | null): void
  /** The program has made a file where none stood. Told before the file is `shown` or `saved`. */
  fileCreated(path: string): void
  /** The host itself has given the file a new name. */
  renamed(page: Page, oldPath: string, newPath: string): void
}

/** File dialogs begin in the folder that the user chose last in any of them, else in the given one. */
export interface ShellFileDialogs {
  open(options: OpenDialogOptions, fallbackFolder?: string): Promise<readonly string[]>
  /** Begins in `folderFor` the page, unless the start path names a folder. */
  save(options: SaveDialogOptions, page: Page): Promise<string | undefined>
  /**
   * The same for what takes the place of a document. Other tabs that show it would go on with the old one, and save that over the new:
   * they close first. Nothing when the user keeps one of them; who saves one on that occasion is asked for another place.
   */
  saveDocument(options: SaveDialogOptions, page: Page): Promise<string | undefined>
  /** The same for what is made of a document and opened then, such as a PDF. Only tabs with unsaved changes are in its way. */
  saveMade(options: SaveDialogOptions, page: Page): Promise<string | undefined>
  /**
   * Where the user looks for what comes of a page's document: beside it. Without a place of its own, in the folder that he chose last,
   * else in `defaultSaveDir`.
   */
  folderFor(page: Page): Promise<string>
}

/** Ready parts of an editor's menus, in the current language. */
export interface ShellMenuItems {
  /** "New", with which the File menu begins: documents of all kinds. The usual key makes another one like that in front. */
  newDocument: (kind: EditorModule) => MenuItem
  /** "Open…", of the File menu. */
  open: () => MenuItem
  backToHome: () => MenuItem
  /** "Close", of the File menu: closes the tab. */
  closeTab: () => MenuItem
  /** The whole Edit menu, for pages that leave undo and redo to the browser. */
  edit: () => MenuItem
  /** The View menu, for pages that are zoomed with everything on them. `more` comes before its zoom. */
  view: (...more: readonly MenuItem[]) => MenuItem
  /** For the View menus of the editors that have it. */
  developerTools: () => MenuItem
  /** The Window menu, which stands before Help. */
  window: () => MenuItem
  /** With these ends the Help menu. */
  help: () => MenuItem[]
}
