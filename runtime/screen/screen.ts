// The browser with its windows and pages.

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import type { FrameLink } from '../frame/link'
import { BrowserStartError, type Browser, type BrowserEnd, type Session, endForgotten, ignoreGone } from '../protocol'
import { emitter } from '../signal'
import type { AppWindow, ContextMenuRequest, Page, PageOptions, Rectangle, WindowOptions } from '../types'
import type { Shortcuts } from '../keys'
import type { FromPage } from '../wire'
import { createChannels } from './channels'
import { type LaunchOptions, frameAddress, launchBrowser } from '../launch'
import { type Loopback, openLoopback } from './loopback'
import { LivePage, attachNested, type PageHost, type PageWindow } from './page'
import { PagesAhead } from './pages-ahead'
import { type AskUser, createServer } from './serve'
import type { Screen } from './types'
import { type FrameTarget, LiveWindow, type WindowHost } from './window'

export interface ScreenOptions extends LaunchOptions {
  /** When it has been started already. */
  browser?: Browser
  /** For tests: a page that is on its way while another client joins the browser never comes. */
  firstPageAfter?: Promise<unknown>
  /** How often a page is asked for a sign of life. */
  signEveryMs?: number
  /** How many pages may be loaded ahead (`pages-ahead.ts`). None when not given. */
  pagesAhead?: number
}

const GRANTED = ['clipboard-read', 'clipboard-write', 'loopback-network', 'window-management']

/** The browser of a program that was killed may hold the profile folder for a while. */
const FOLDER_PATIENCE_MS = 5_000
/** One that is still there so long before the end of patience will not go by itself. */
const FORGOTTEN_BEFORE_MS = 3_000
const LAUNCH_PAUSE_MS = 100

const SIGN_EVERY_MS = 5_000

/** A page hangs when this many questions have found the first one unanswered; a computer that wakes up has missed one. */
const MISSED_SIGNS = 2

export class LiveScreen implements Screen, PageHost, WindowHost {
  readonly channels = createChannels()
  readonly guards = { leaving: emitter<{ page: Page; url: string; isNewWindow: boolean }>(), contextMenu: emitter<ContextMenuRequest>() }
  readonly allWindowsClosed = emitter()
  readonly lost = emitter<string>()
  readonly frameLoaded = emitter<{ window: AppWindow; frame: FrameLink }>()
  readonly shortcutPressed = emitter<{ window: AppWindow; shortcut: string; page?: Page }>()
  readonly windows = {
    open: (options: WindowOptions) => this.#open(options),
    all: () => this.#windows,
    focused: () => this.#windows.find(window => window.hasKeyboard),
    pages: () => this.#windows.flatMap(window => window.pages()),
    page: (id: number) => this.windows.pages().find(page => page.id === id),
    pageCreated: emitter<Page>(),
  }
  readonly schemes
  readonly frameAddress: string
  shortcuts: Shortcuts = {}
  /** Dialogs stand on the screen, so they are put in afterwards. */
  askUser: AskUser = async () => false

  readonly #options: ScreenOptions
  #loopback: Promise<Loopback> | undefined
  #presses: Promise<string> | undefined
  readonly #windows: LiveWindow[] = []
  readonly #ahead: PagesAhead
  readonly #missedSigns = new Map<LivePage, number>()
  readonly #emptyTargets: FrameTarget[] = []
  #awaited: { resolve(target: FrameTarget): void; reject(error: Error): void } | undefined
  #browser: Browser | undefined
  #patientUntil = 0
  #ending: Promise<unknown> | undefined
  #signs: NodeJS.Timeout | undefined
  #opening: Promise<unknown> = Promise.resolve()
  #colorScheme: 'light' | 'dark' | 'system' = 'system'
  #lastId = 0

  constructor(options: ScreenOptions) {
    this.#options = options
    this.frameAddress = frameAddress(options.resources)
    this.#ahead = new PagesAhead(options.pagesAhead ?? 0, (window, page, isAhead) => this.newPage(window, page, true, isAhead))
    this.schemes = createServer({
      resources: options.resources,
      loopback: () => this.#openLoopback(),
      pages: () => this.allPages(),
      frameFiles: new URL('../../', this.frameAddress).href,
      askUser: (...question) => this.askUser(...question),
      leaving: (page, url, isNewWindow) => this.leaving(page, url, isNewWindow),
    })
  }

  start(): void {
    this.#launch(this.#options.browser)
  }

  async end(): Promise<void> {
    clearInterval(this.#signs)
    const browser = this.#browser
    this.#browser = undefined
    await browser?.end()
    ;(await this.#loopback)?.close()
  }

  frameOf(window: AppWindow | undefined): FrameLink {
    return this.#windowFor(window).frame
  }

  untilRest(window: AppWindow | undefined): Promise<void> {
    return this.#windowFor(window).untilRest()
  }

  #windowFor(window: AppWindow | undefined): LiveWindow {
    const found = (window as LiveWindow | undefined) ?? this.windows.focused() ?? this.#windows[0]
    if (!found) throw new Error('no window is open')
    return found as LiveWindow
  }

  lead(window: AppWindow | undefined, run: () => unknown, from?: Page): Promise<unknown> {
    return this.#windowFor(window).earlyKeys.lead(run, from as LivePage | undefined)
  }

  carryOut(page: Page, run: () => void, from?: Page): void {
    void (page as LivePage).window.earlyKeys.carryOut(page as LivePage, run, from as LivePage | undefined)
  }

  commanded(page: Page): void {
    ;(page as LivePage).interruptions.forget()
  }

  hasDialog(window: AppWindow): boolean {
    return (window as LiveWindow).dialogPage !== undefined
  }

  pageWithKeyboard(window: AppWindow): Page {
    return (window as LiveWindow).lastPage
  }

  setShortcuts(shortcuts: Shortcuts): void {
    this.shortcuts = shortcuts
    for (const window of this.#windows) window.tellFrame('setShortcuts', shortcuts)
    for (const page of this.allPages()) page.tell({ kind: 'shortcuts', shortcuts })
  }

  setColorScheme(scheme: 'light' | 'dark' | 'system'): void {
    this.#colorScheme = scheme
    for (const window of this.#windows) this.#applyColorScheme(window)
  }

  async diagnose(): Promise<{ processes: unknown; graphics: unknown }> {
    const { browser } = this
    const [{ processInfo }, { gpu }] = await Promise.all([browser.send('SystemInfo.getProcessInfo'), browser.send('SystemInfo.getInfo')])
    return { processes: processInfo, graphics: gpu.featureStatus }
  }

  // -------------------------------------------------------------------------------------------------------------------------
  // What windows and pages ask for and tell.

  get browser(): Session {
    return this.#browser!.session
  }

  newView(window: LiveWindow, options: PageOptions): LivePage {
    return this.#ahead.pageFor(window, options)
  }

  expectView(window: LiveWindow, bounds: Rectangle, read: () => Promise<PageOptions>): Promise<void> {
    return this.#ahead.expect(window, bounds, read)
  }

  allPages(): readonly LivePage[] {
    return [...this.#windows.flatMap(window => window.pages()), ...this.#ahead.pages]
  }

  newPage(window: PageWindow, options: PageOptions, isView: boolean, isAhead = false): LivePage {
    return new LivePage({
      id: ++this.#lastId,
      origin: this.#freeOrigin(options.kind),
      window,
      options,
      isView,
      isAhead,
      bridge: readFile(join(this.#options.resources, options.bridge), 'utf8'),
      presses: (this.#presses ??= readFile(new URL('in-page.js', this.frameAddress), 'utf8')),
      host: this,
    })
  }

  created(page: LivePage): void {
    this.windows.pageCreated.emit(page)
  }

  loaded(window: LiveWindow): void {
    window.tellFrame('setShortcuts', this.shortcuts)
    this.frameLoaded.emit({ window, frame: window.frame })
  }

  ended(window: LiveWindow): void {
    this.#windows.splice(this.#windows.indexOf(window), 1)
    this.#ahead.closed(window)
    if (this.#windows.length > 0) return
    // The browser ends with its last window; the next one gets a new browser.
    const browser = this.#browser
    this.#browser = undefined
    this.#ending = browser?.end()
    this.allWindowsClosed.emit()
  }

  pressed(window: AppWindow, shortcut: string, page?: Page): void {
    this.shortcutPressed.emit({ window, shortcut, page })
  }

  leadingShortcut(chords: readonly string[]): string | undefined {
    return chords.find(chord => this.shortcuts[chord])
  }

  async openSocket(origin: string, connected: (socket: WebSocket) => void): Promise<{ url: string; close: () => void }> {
    return (await this.#openLoopback()).openDoor(origin, connected)
  }

  /** An address can carry a text away, so a page names one only when its user has just done something there. */
  leaving(page: LivePage, url: string, isNewWindow: boolean): void {
    page.takePress().then(isPressed => isPressed && this.guards.leaving.emit({ page, url, isNewWindow }), ignoreGone)
  }

  told(page: LivePage, message: Extract<FromPage, { kind: 'focus' | 'key' | 'menu' }>): void {
    if (message.kind === 'focus') return page.window.setKeyboardOwner(page, message.hasFocus)
    if (message.kind === 'key') return this.pressed(page.window, message.chord, page)
    const { isEditable, selectedText } = message
    const { bounds, zoom } = page.place
    this.guards.contextMenu.emit({
      page,
      x: (bounds?.x ?? 0) + message.x * zoom,
      y: (bounds?.y ?? 0) + message.y * zoom,
      isEditable,
      selectedText,
      canCut: isEditable && selectedText !== '',
      canCopy: selectedText !== '',
      canPaste: isEditable,
    })
  }

  // -------------------------------------------------------------------------------------------------------------------------

  /** One after the other, since a new window of the browser does not say who wanted it. */
  #open(options: WindowOptions): Promise<AppWindow> {
    const opened = this.#opening.then(async () => {
      const ready = this.#windows.length === 0 ? this.#options.firstWindowSize : undefined
      const target = await this.#takeEmptyWindow()
      await this.#options.firstPageAfter
      const window = new LiveWindow(++this.#lastId, options, target, this)
      if (ready?.width !== options.width || ready.height !== options.height) window.setSize(options)
      this.#windows.push(window)
      this.created(window.page)
      this.#applyColorScheme(window)
      if (!options.awaitsFocus) window.page.focus()
      await window.frame.ready
      return window
    })
    this.#opening = opened.catch(() => undefined)
    return opened
  }

  async #takeEmptyWindow(): Promise<FrameTarget> {
    if (!this.#browser) {
      await this.#ending
      this.#launch()
    }
    const arrived = this.#emptyTargets.shift()
    if (arrived) return arrived
    const target = new Promise<FrameTarget>((resolve, reject) => (this.#awaited = { resolve, reject }))
    // Only a window without address bar opens another one.
    await this.#windows[0]?.frame.session.send('Runtime.evaluate', {
      expression: `void open(location.href, '_blank', 'popup,noopener')`,
      userGesture: true,
    })
    return target
  }

  /** Not before the browser has been started, which takes longest. */
  #openLoopback(): Promise<Loopback> {
    return (this.#loopback ??= openLoopback())
  }

  #launch(browser = launchBrowser(this.#options)): void {
    this.#patientUntil = performance.now() + FOLDER_PATIENCE_MS
    this.#use(browser)
  }

  #use(browser: Browser): void {
    this.#browser = browser
    void this.#openLoopback()
    const { session } = browser
    this.schemes.attach(session)
    this.#watchTargets(session)
    session.send('Browser.setDownloadBehavior', { behavior: 'deny' }).catch(ignoreGone)
    for (const name of GRANTED) session.send('Browser.setPermission', { permission: { name }, setting: 'granted' }).catch(ignoreGone)
    clearInterval(this.#signs)
    this.#signs = setInterval(() => this.#askForSigns(), this.#options.signEveryMs ?? SIGN_EVERY_MS).unref()
    void browser.ended.then(end => this.#browserEnded(browser, end))
  }

  async #browserEnded(browser: Browser, { failure, isFolderInUse }: BrowserEnd): Promise<void> {
    // One that finds another in its folder may hand its window over to that one, and end content.
    const isTooEarly = this.#windows.length === 0 && (isFolderInUse || !failure)
    if (isTooEarly && this.#browser === browser && performance.now() < this.#patientUntil) {
      if (performance.now() > this.#patientUntil - FORGOTTEN_BEFORE_MS) endForgotten(this.#options.profileFolder)
      await wait(LAUNCH_PAUSE_MS)
      if (this.#browser === browser) this.#use(launchBrowser(this.#options))
      return
    }
    if (this.#browser !== browser) return
    this.#browser = undefined
    this.#emptyTargets.length = 0
    const awaited = this.#awaited
    this.#awaited = undefined
    if (awaited) awaited.reject(new BrowserStartError(failure ?? 'the browser has ended without opening a window'))
    // Before there was a window nothing is lost: whoever opens the first one starts the browser anew, and hears why it ends.
    else if (failure && this.#windows.length > 0) this.lost.emit(failure)
    for (const window of this.#windows.slice()) window.end()
  }

  /** Every new target waits until it is told to go on, whoever it is: pages get their bridge first. */
  #watchTargets(parent: Session): void {
    parent.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, targetId, url } }) => {
      const session = parent.child(sessionId)
      this.#watchTargets(session)
      const page = this.allPages().find(({ frameId }) => frameId === targetId)
      if (type === 'page' && !url.startsWith('devtools:')) this.#addEmptyWindow({ session, targetId })
      const goOn = (): void => void session.send('Runtime.runIfWaitingForDebugger').catch(ignoreGone)
      if (page) page.attach(session).catch(console.error).then(goOn, goOn)
      else if (type === 'iframe') attachNested(session).catch(ignoreGone).then(goOn, goOn)
      else goOn()
    })
    parent.on('Target.detachedFromTarget', ({ sessionId }) => {
      const session = parent.child(sessionId)
      this.#windows.find(({ frame }) => frame.session === session)?.end()
      for (const page of this.allPages()) page.detached(session)
    })
    parent.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }).catch(ignoreGone)
  }

  #addEmptyWindow(target: FrameTarget): void {
    if (this.#awaited) this.#awaited.resolve(target)
    else this.#emptyTargets.push(target)
    this.#awaited = undefined
  }

  /** The first page of a kind always has the same address, so that what it stores is there again after a restart. */
  #freeOrigin(kind: string): string {
    const taken = new Set(this.allPages().map(({ origin }) => origin))
    const name = kind.toLowerCase().replace(/[^a-z0-9]+/g, '-')
    for (let number = 1; ; number++) {
      const origin = `https://${name}-${number}.test`
      if (!taken.has(origin)) return origin
    }
  }

  #applyColorScheme(window: LiveWindow): void {
    const value = this.#colorScheme === 'system' ? '' : this.#colorScheme
    window.frame.session.send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] }).catch(ignoreGone)
  }

  #askForSigns(): void {
    for (const page of this.allPages()) {
      const missed = this.#missedSigns.get(page)
      if (page.isAsking) {
        // It could not answer, and begins anew when the user has.
        if (missed !== undefined) this.#missedSigns.set(page, 0)
        continue
      }
      if (missed !== undefined) {
        this.#missedSigns.set(page, missed + 1)
        if (missed + 1 >= MISSED_SIGNS) page.setHung(true)
        continue
      }
      this.#missedSigns.set(page, 0)
      page
        .answerSign()
        .catch(ignoreGone)
        .finally(() => {
          this.#missedSigns.delete(page)
          page.setHung(false)
        })
    }
  }
}
