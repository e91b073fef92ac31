// What the desktop runtime offers to the rest of the program. Nobody outside `runtime` knows how it is done.

import type { PageSize } from './printed-pages'
import type { RuntimeTexts } from './texts'

/** Answers a function that ends the listening. */
export interface Signal<Event = void> {
  listen(handler: (event: Event) => void): () => void
}

export interface Runtime {
  readonly program: Program
  readonly channels: Channels
  readonly windows: Windows
  readonly menus: Menus
  readonly dialogs: Dialogs
  readonly clipboard: Clipboard
  readonly printing: Printing
  readonly secrets: Secrets
  readonly desktop: Desktop
  readonly schemes: Schemes
  readonly guards: Guards
}

// ---------------------------------------------------------------------------------------------------------------------------
// The program as a process. Everything here can be asked before `start`.

export interface Program {
  /** False for a run from the working tree (`npm run dev`), which may use development settings. */
  readonly isPackaged: boolean
  readonly version: string
  /** Its package.json, to which packaging may add. */
  readonly manifest: Readonly<Record<string, unknown>>
  /** Of the window that opens with the program, and of others like it. */
  readonly windowSize: Size
  /** What the user gave on the command line, without the program itself. */
  readonly commandLine: readonly string[]
  readonly workingFolder: string
  readonly folders: Folders
  /** What the runtime's own menus and dialogs say, in the user's language. English until it is given; may be given again. */
  setTexts(texts: RuntimeTexts): void

  /** Opens the connection to the screen; windows, menus, dialogs and secrets may be used from then on. */
  start(): Promise<void>
  /**
   * One running program for each user-data folder. True when this is it; otherwise the running one has been told, with `data`.
   * May be asked again.
   */
  takeLock(data: unknown): Promise<boolean>
  readonly secondStart: Signal<SecondStart>

  /**
   * Asked, one after the other, when the user or the program wants to quit; one `false` keeps everything running. Who was there first is
   * asked last, when nobody else can refuse any more: what he says yes to may be let go at once.
   */
  askBeforeQuit(question: () => Promise<boolean>): void
  /** Every question has been answered with a consent, or the system ends the program: helpers stop now. */
  readonly quitting: Signal
  readonly allWindowsClosed: Signal
  quit(): Promise<void>
  /** Processes and graphics as the browser tells of them, for whoever looks for the reason of a fault. */
  diagnose(): Promise<{ processes: unknown; graphics: unknown }>
}

export interface Folders {
  readonly appData: string
  readonly userData: string
  readonly documents: string
  readonly downloads: string
  readonly temporary: string
  readonly home: string
  /** What is shipped beside the program: pages, bridge scripts, fonts, helpers. */
  readonly resources: string
}

export interface SecondStart {
  commandLine: readonly string[]
  workingFolder: string
  data: unknown
}

// ---------------------------------------------------------------------------------------------------------------------------
// Pages, the windows that hold them, and the messages between them and this process.

export interface PageOptions {
  /** Tells pages of different sorts apart, in guards and for the storage that they keep: "shell", "docs" ... */
  kind: string
  /** Folder of the page's files, below the resources. */
  folder: string
  /** The document in it; "index.html" when not given. */
  file?: string
  query?: Record<string, string>
  /** The script that runs before the page's own and gives it its operations, below the resources. */
  bridge: string
  /** The only channels on which this page is heard. */
  channels: readonly string[]
  /** Those of requests that open another page or a dialog: what the user types from then on belongs there. */
  leadingChannels?: readonly string[]
  /** It may take the whole screen after a press. Another page could play the system there, and ask for a password. */
  fillsScreen?: boolean
  /** It says itself when its document can take keys (`page-keys.ts`). What is typed before is kept for it. */
  opensDocument?: boolean
  /**
   * Pages like this one are loaded ahead, so that the next document has its page at once. Until then only these requests are answered:
   * they tell nothing of a document.
   */
  answeredAhead?: readonly string[]
}

export interface QuestionOptions<Answer> {
  /** Nobody vouches for what a page answers: gives it back in the form that was asked for, or fails. */
  check: (answer: unknown) => Answer
  /** For ever when not given. */
  patienceMs?: number
}

/** One web page, sandboxed and in a process of its own. */
export interface Page {
  /** Never used again in this run. */
  readonly id: number
  readonly kind: string
  readonly window: AppWindow
  readonly isDestroyed: boolean
  /** Sends an event to the page; a page that is gone or does not listen misses it. */
  push<Payload>(channel: Channel<Payload>, payload: Payload): void
  push(channel: string, payload?: unknown): void
  /**
   * Asks the page itself. Nothing when it does not answer: it hangs, loads anew or ends (`isDestroyed`). Fails when the page says why
   * it cannot answer, or answers in another form.
   */
  ask<Args extends readonly unknown[], Answer>(
    question: Channel<(...args: Args) => Answer>,
    options: QuestionOptions<Answer>,
    ...args: Args
  ): Promise<Answer | undefined>
  /** True for a file that the user has dropped on this page, or picked in it: the browser knows its place, and no page can make one up. */
  wasGiven(path: string): boolean
  /** True when the user has just pressed a key or button on this page, as the browser saw it. Each press counts once. */
  takePress(): Promise<boolean>
  /** How much larger than usual the user has made everything on it. */
  readonly zoom: number
  /** The user is writing there: he has done nothing else since, and his last letter was a moment ago. */
  readonly isWrittenIn: boolean
  /** What the user has typed for it has not reached it yet. It does so only in sight. */
  readonly hasWaitingKeys: boolean
  /** Resolves when all of that has come, or never will. */
  untilWritten(): Promise<void>
  focus(): void
  /** What the standard menu items do, done by this page. */
  run(action: PageAction): void
  /** Loads the same address again; the id stays, and so do the channels. */
  reload(): Promise<void>
  /** Ends a page that does not answer any more, and loads it again. */
  restart(): Promise<void>
  /** A picture of what the page shows now. */
  capture(): Promise<Uint8Array>
  readonly destroyed: Signal
  readonly fullScreenChanged: Signal<boolean>
  readonly zoomChanged: Signal
  /** True when the page has stopped responding, false when it responds again. */
  readonly hungChanged: Signal<boolean>
  /** The page's process died; `restart` brings the page back. */
  readonly crashed: Signal
}

export type PageAction =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pastePlain'
  | 'delete'
  | 'selectAll'
  | 'zoomIn'
  | 'zoomOut'
  | 'zoomReset'
  /** Opens the browser's tools for the page and those beside it, in a window of their own. */
  | 'developerTools'

/** A page placed over the window's own page. It is hidden at first; hidden views stay loaded and keep running. */
export interface View extends Page {
  show(): void
  hide(): void
  setBounds(bounds: Rectangle): void
  /** Takes the view out of its window and ends its page, without asking it. */
  close(): void
}

export interface Size {
  width: number
  height: number
}

export interface Rectangle extends Size {
  x: number
  y: number
}

export interface WindowOptions extends Size {
  title: string
  minWidth: number
  minHeight: number
  /** A picture file below the resources. */
  icon?: string
  page: PageOptions
  /** The program says by `focus` which page gets the keyboard first, and all that was typed before. Else it is the window's own. */
  awaitsFocus?: boolean
  /** The page has the whole window, and the shortcuts of the menus go on working. */
  hasNoMenuBar?: boolean
}

export interface DialogBox extends Size {
  title: string
  /** It comes by itself: what its user writes is for the page below, which gets it when the box has closed. */
  leavesKeys?: boolean
}

export interface AppWindow {
  readonly id: number
  /** The page that fills the window's content area, below the menu bar. */
  readonly page: Page
  readonly isDestroyed: boolean
  readonly isMinimized: boolean
  readonly isFullScreen: boolean
  readonly hasMenuBar: boolean
  /** The content area; views are placed in its pixels. */
  readonly contentSize: Size
  addView(options: PageOptions): View
  /** The next view is probably like this one: its page is loaded ahead (`PageOptions.answeredAhead`), where the computer has room for that. */
  expectView(bounds: Rectangle, read: () => Promise<PageOptions>): Promise<void>
  /** A page in a box over the window; nothing else in it can be used until the page closes, by the program or the user. */
  openDialog(options: PageOptions, box: DialogBox): View
  /** Resolves when the user is not in the middle of writing. A dialog that came by itself before would get the rest of it. */
  untilRest(): Promise<void>
  views(): readonly View[]
  setTitle(title: string): void
  /** How far some long work is, for the task bar: from 0 to 1, "begun" while nobody knows, nothing when it has ended. */
  setProgress(done: number | 'begun' | undefined): void
  /** Those on which the window does not stand, in the coordinates of `setBounds`. */
  otherScreens(): Promise<readonly Rectangle[]>
  /** In the coordinates of the desktop, where it may lie on another screen. */
  setBounds(bounds: Rectangle): void
  setFullScreen(on: boolean): void
  /** Restores it when minimised, and gives it the keyboard. */
  reveal(): void
  /** For what the user has asked for outside of the window: what he types here from now on belongs to the page that `run` opens. */
  lead<Result>(run: () => Promise<Result>): Promise<Result>
  minimize(): void
  /** Asks first, as the user's click on the close button does. */
  close(): Promise<void>
  destroy(): void
  /** Asked when the window is to close; a `false` keeps it. While an answer is awaited, further clicks ask nothing. */
  askBeforeClose(question: () => Promise<boolean>): void
  readonly resized: Signal<Size>
  readonly moving: Signal
  readonly focused: Signal
  readonly closed: Signal
}

export interface Windows {
  open(options: WindowOptions): Promise<AppWindow>
  all(): readonly AppWindow[]
  /** The window with the keyboard, if it is one of this program's. */
  focused(): AppWindow | undefined
  /** Every living page: of each window its own, then its views. */
  pages(): readonly Page[]
  page(id: number): Page | undefined
  /** Called for every new page before it loads. */
  readonly pageCreated: Signal<Page>
}

declare const FORM: unique symbol

/** The name of a channel in a table (`channel-table`). What crosses there is known to the compiler alone. */
export type Channel<Form> = string & { readonly [FORM]: Form }

/** Arguments come from a sandboxed page and have not been checked. */
type Unchecked<Arguments extends readonly unknown[]> = { [Index in keyof Arguments]: unknown }

/** Names of channels with the form of their requests: `{ 'tabs:list': () => TabInfo[] }`. */
// oxlint-disable-next-line typescript/no-explicit-any -- any function type must fit
export type Requests<Table> = { [Channel in keyof Table]: (...args: any[]) => unknown }

export type Answers<Table extends Requests<Table>> = {
  [Channel in keyof Table]: (
    from: Page,
    ...args: Unchecked<Parameters<Table[Channel]>>
  ) => ReturnType<Table[Channel]> | Promise<ReturnType<Table[Channel]>>
}

export interface Channels {
  /**
   * What is thrown reaches the page as a failure with the same message. A second answerer for the same channel is refused. Channels that
   * stand in a table are answered by `answerPages` (`channel-table`), which checks the arguments first.
   */
  answer<Table extends Requests<Table>>(answers: Answers<Table>): void
  /** Hears messages that want no answer. */
  listen<Table extends Requests<Table>>(handlers: Answers<Table>): void
}

// ---------------------------------------------------------------------------------------------------------------------------
// Menus and dialogs. They are drawn by the program, work by keyboard and give the focus back.

export interface MenuItem {
  /** For `menus.update`. */
  id?: string
  /** Without a label the item is a separator. */
  label?: string
  tip?: string
  /** "Control" stands for Command on macOS: "Control+Shift+S", "F11", "Control+=". It works while the menu is closed. */
  shortcut?: string
  /** A picture file below the resources, shown 16 pixels wide; one of double size may lie beside it as "<name>@2x". */
  icon?: string
  isChecked?: boolean
  isDisabled?: boolean
  /** Its shortcut works all the same. */
  isHidden?: boolean
  /** A line of text that names what follows. */
  isHeading?: boolean
  items?: readonly MenuItem[]
  /** It opens another page or a dialog, until `run` has ended. What is typed from now on belongs there, and reaches no other page. */
  leadsAway?: boolean
  /** This page carries it out. What is typed after the choice is for the field or dialog that it opens. */
  page?: Page
  /** That page asks for a file's place or a printer, so what follows its shortcut is not for the page either. */
  asks?: boolean
  role?: MenuRole
  run?: (window: AppWindow | undefined) => unknown
}

/** Standard actions on the focused page or window; the caller gives the label. */
export type MenuRole = PageAction | 'fullScreen' | 'minimize' | 'close' | 'quit'

export interface Menus {
  /** The menu bar of every window, replaced whole. */
  setApplicationMenu(items: readonly MenuItem[]): void
  update(id: string, change: Pick<MenuItem, 'isChecked' | 'isDisabled' | 'label'>): void
  /** At a point of the window's content area, or at the pointer. */
  popup(window: AppWindow, items: readonly MenuItem[], at?: { x: number; y: number }): void
}

export interface FileFilter {
  name: string
  /** Without points; "*" for every file. */
  extensions: readonly string[]
}

export interface OpenDialogOptions {
  title?: string
  buttonLabel?: string
  /** A folder, or a file to begin with. */
  startPath?: string
  filters?: readonly FileFilter[]
  /** Folders instead of files. */
  picksFolder?: boolean
  isMultiple?: boolean
}

export interface SaveDialogOptions {
  title?: string
  /** A full path, or a bare name for the folder shown first. */
  startPath?: string
  filters?: readonly FileFilter[]
}

export interface MessageOptions {
  type: 'information' | 'warning' | 'error' | 'question'
  title?: string
  message: string
  detail?: string
  /** "OK" alone when none are given. */
  buttons?: readonly string[]
  defaultButton?: number
  /** The answer when the box is dismissed; the last button when not given. */
  cancelButton?: number
  /**
   * What it says is true until then: it is dismissed by itself, or does not come at all. It tells of a page that has come to a stop, so
   * whoever writes on writes there.
   */
  until?: Promise<unknown>
  /** This button opens another page: what is typed behind it is for that. It has run when the answer comes. */
  leadsAway?: { button: number; run: () => Promise<unknown> }
}

/** Modal to the given window, else to the focused one, else to any. */
export interface Dialogs {
  /** Empty when cancelled. */
  open(window: AppWindow | undefined, options: OpenDialogOptions): Promise<readonly string[]>
  /** Adds the filter's extension to a name without one, and then asks before an existing file is replaced. */
  save(window: AppWindow | undefined, options: SaveDialogOptions): Promise<string | undefined>
  /** The index of the button. */
  message(window: AppWindow | undefined, options: MessageOptions): Promise<number>
}

// ---------------------------------------------------------------------------------------------------------------------------
// The system around the program.

export interface Clipboard {
  /** All forms in one step; `image` is a PNG. */
  write(content: { text?: string; html?: string; image?: Uint8Array }): Promise<void>
  readText(): Promise<string>
}

export interface PdfOptions {
  /** Readers show it in the place of the file's name. What the HTML says when not given. */
  title?: string
  /** Inches. When not given: what the document's own style says, else A4 upright. */
  paper?: Size
  isLandscape?: boolean
  /** Inches, on every side or for each; 0 when not given. */
  margin?: number | Margins
  /** 1 when not given. */
  scale?: number
  /** HTML drawn in the margins, with the page's number in elements of the class "pageNumber" and the count in "totalPages". */
  header?: string
  footer?: string
  /** Whether the PDF tells headings, lists and texts from each other, for those who hear it; true when not given. */
  isTagged?: boolean
  /** Ends the work; the call fails with the signal's reason. */
  signal?: AbortSignal
}

export interface Margins {
  top: number
  bottom: number
  left: number
  right: number
}

export interface PrintedDocument {
  title: string
  pdf: Uint8Array
  /** By them it gets its own paper, and the user hears which there are. */
  pages?: readonly PageSize[]
  /** A file for each list of pages, counted from 0. Without it all pages lie on one kind of paper. */
  split?: (parts: readonly (readonly number[])[]) => Promise<readonly Uint8Array[]>
}

export interface Printing {
  /** Prints a whole HTML document with its scripts off, no network and backgrounds on. */
  toPdf(html: string, options?: PdfOptions): Promise<Uint8Array>
  /** For work that ends on paper and takes a while: false, after a message, when there is no printer. */
  hasPrinter(window: AppWindow | undefined): Promise<boolean>
  /** Asks for a printer and prints. False when the user cancelled, or was told that the printer refuses. */
  toPaper(window: AppWindow | undefined, document: PrintedDocument): Promise<boolean>
}

/** Small secrets, protected by the system for its present user. */
export interface Secrets {
  /** Nothing where the system cannot protect it: keep the secret in memory then, and write it nowhere. */
  encrypt(secret: string): Promise<Uint8Array | undefined>
  /** Nothing when the bytes cannot be read: made by another user, or damaged. */
  decrypt(bytes: Uint8Array): Promise<string | undefined>
}

export interface Desktop {
  /** In the browser or the mail program; where there is none, the user gets the address to copy. Callers check it first. */
  openUrl(url: string): Promise<void>
  /** With the file's default program; fails with the system's message. */
  openPath(path: string): Promise<void>
  /** In the file manager. Who has asked for it gets the path where there is none; else that fails. */
  reveal(path: string, isAsked?: boolean): Promise<void>
  /** Resolves only when the file lies in the trash. */
  trash(path: string): Promise<void>
  /** Shows what lies in the trash. */
  openTrash(): Promise<void>
  /** The proxy that the system's settings name for this secure web address, as "host:port". */
  readProxy(address: string): Promise<string | undefined>
  /** What the pages' style sheets see as the preferred colour scheme. */
  setColorScheme(scheme: 'light' | 'dark' | 'system'): void
  /** A tag such as "pt-PT". */
  readonly locale: string
}

export interface SchemeResponse {
  status: number
  headers?: Record<string, string>
  /** Bytes, or the path of a file. */
  body?: Uint8Array | { file: string }
}

export interface Schemes {
  /** Pictures under "<scheme>:" addresses; the page that asks is given, so that it gets nothing of others. */
  serve(scheme: string, answer: (address: URL, page: Page) => Promise<SchemeResponse>): void
  /** Files under "/fonts/installed/", for scripts that draw text themselves. Nothing where there is no such font. */
  serveFonts(answer: (address: URL, page: Page) => Promise<Uint8Array | undefined>): void
}

export interface ContextMenuRequest {
  page: Page
  /** In the pixels of the window's content area. */
  x: number
  y: number
  isEditable: boolean
  selectedText: string
  canCut: boolean
  canCopy: boolean
  canPaste: boolean
}

/** Pages never leave their address, open no windows and load nothing from outside; this tells what they tried. */
export interface Guards {
  /** The user's press of a key or button made a page want to go to another address, here or in a new window. */
  readonly leaving: Signal<{ page: Page; url: string; isNewWindow: boolean }>
  /** A right click that the page did not handle itself. */
  readonly contextMenu: Signal<ContextMenuRequest>
}
