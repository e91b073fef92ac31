// One window: the browser's own window with the frame document in it, and the pages in that.

import { setTimeout } from 'node:timers/promises'
import type { Protocol } from 'devtools-protocol'
import type { FrameStart } from '../frame/frame'
import type { WindowState } from '../frame/window'
import { type Session, ignoreGone } from '../protocol'
import { emitter } from '../signal'
import type { DialogBox, PageOptions, Rectangle, Size, WindowOptions } from '../types'
import { EarlyKeys, type KeysWindow } from './early-keys'
import { type OpenFrameLink, linkFrame } from './frame-link'
import type { KeyPress, LivePage } from './page'

export interface FrameTarget {
  session: Session
  targetId: string
}

/** What windows need of the screen around them. */
export interface WindowHost {
  readonly browser: Session
  readonly frameAddress: string
  newPage(window: LiveWindow, options: PageOptions, isView: boolean): LivePage
  /** For a document, loaded ahead where that has been done. */
  newView(window: LiveWindow, options: PageOptions): LivePage
  expectView(window: LiveWindow, bounds: Rectangle, read: () => Promise<PageOptions>): Promise<void>
  /** Of all windows, with those that are loaded ahead. */
  allPages(): readonly LivePage[]
  created(page: LivePage): void
  /** The frame document has loaded, or loaded again after a crash. */
  loaded(window: LiveWindow): void
  /** A shortcut was pressed while the frame document itself had the keyboard. */
  pressed(window: LiveWindow, chord: string): void
  /** Of these shortcuts, the one whose command opens something else. */
  leadingShortcut(chords: readonly string[]): string | undefined
  ended(window: LiveWindow): void
}

const CONTROL_KEY = 2
const COMMAND_KEY = 4
const SHIFT_KEY = 8

type BrowserState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** Between two pages the keyboard belongs to none for a moment. */
const KEYBOARD_MOVES_MS = 50

/** A page does not get the keyboard while another program's window has it. */
const KEYBOARD_TIMEOUT_MS = 300

/** A page that hangs closes without having taken its last keys. */
const LAST_KEYS_MS = 300

export class LiveWindow implements KeysWindow {
  readonly id: number
  readonly page: LivePage
  readonly frame: OpenFrameLink
  readonly earlyKeys: EarlyKeys
  readonly resized = emitter<Size>()
  readonly moving = emitter()
  readonly focused = emitter()
  readonly closed = emitter()
  isDestroyed = false
  contentSize: Size
  hasKeyboard = false
  /** The page that has the keyboard, or had it last. */
  lastPage: LivePage

  readonly #options: WindowOptions
  readonly #host: WindowHost
  readonly #browser: Session
  readonly #target: FrameTarget
  readonly #browserWindow: Promise<number>
  readonly #views: LivePage[] = []
  readonly #closeQuestions: (() => Promise<boolean>)[] = []
  readonly #keyboardOwners = new Set<LivePage | undefined>()
  #title: string
  #progress = ''
  #state: BrowserState = 'normal'
  #stateBefore: BrowserState = 'normal'
  #stateChanges = 0
  #isAsking = false
  /** Where the user was when a page in a box came, and is again when it has closed. */
  readonly #pagesBelow = new WeakMap<LivePage, LivePage>()
  readonly #pressing = new WeakMap<LivePage, Promise<unknown>>()
  #fullScreenPage: LivePage | undefined

  constructor(id: number, options: WindowOptions, target: FrameTarget, host: WindowHost) {
    this.id = id
    this.#options = options
    this.#host = host
    this.#browser = host.browser
    this.#target = target
    this.#title = options.title
    this.contentSize = { width: options.width, height: options.height }
    this.page = host.newPage(this, options.page, false)
    this.lastPage = this.page
    // First of all, because the frame document is already loading.
    const source = `globalThis.ownPage = ${JSON.stringify(this.page.place)}`
    target.session.send('Page.addScriptToEvaluateOnNewDocument', { source }).catch(ignoreGone)
    this.frame = linkFrame(target.session)
    this.earlyKeys = new EarlyKeys(this)
    this.#browserWindow = this.#browser.send('Browser.getWindowForTarget', { targetId: target.targetId }).then(({ windowId }) => windowId)
    this.#watch()
  }

  get isMinimized(): boolean {
    return this.#state === 'minimized'
  }

  get isFullScreen(): boolean {
    return this.#state === 'fullscreen'
  }

  get hasMenuBar(): boolean {
    return !this.#options.hasNoMenuBar
  }

  views(): readonly LivePage[] {
    return this.#views
  }

  pages(): readonly LivePage[] {
    return [this.page, ...this.#views]
  }

  addView(options: PageOptions): LivePage {
    return this.#add(this.#host.newView(this, options))
  }

  expectView(bounds: Rectangle, read: () => Promise<PageOptions>): Promise<void> {
    return this.#host.expectView(this, bounds, read)
  }

  openDialog(options: PageOptions, { title, leavesKeys, ...size }: DialogBox): LivePage {
    const view = this.#host.newPage(this, options, true)
    this.#pagesBelow.set(view, this.lastPage)
    Object.assign(view.place, { isVisible: true, dialogTitle: title, leavesKeys, bounds: { x: 0, y: 0, ...size } })
    return this.#add(view)
  }

  async untilRest(): Promise<void> {
    // He may write in another page by then, or in a dialog. A window that is gone has none.
    const restsInMs = async (): Promise<number> => {
      const inDialogs = await this.frame.ask('restsInMs').catch(ignoreGone)
      return Math.max(this.lastPage.keyboard.restsInMs, (inDialogs ?? 0) as number)
    }
    for (let ms = await restsInMs(); ms > 0; ms = await restsInMs()) await setTimeout(ms)
  }

  /** That of the box in front, if there is one. */
  get dialogPage(): LivePage | undefined {
    return this.#views.findLast(view => view.place.dialogTitle !== undefined)
  }

  removeView(view: LivePage): void {
    const index = this.#views.indexOf(view)
    if (index < 0) return
    this.#views.splice(index, 1)
    this.#removeFrame(view).catch(ignoreGone)
    this.setKeyboardOwner(view, false)
    const below = this.#pagesBelow.get(view)
    if (this.lastPage === view) this.lastPage = below?.isDestroyed === false && below.place.isVisible ? below : this.page
    this.earlyKeys.closed(view)
    view.end()
  }

  setSize({ width, height }: Size): void {
    this.#tellBounds({ width, height })
  }

  setTitle(title: string): void {
    this.#title = title
    this.tellFrame('setTitle', this.#shownTitle)
  }

  setProgress(done: number | 'begun' | undefined): void {
    const progress = done === undefined ? '' : done === 'begun' ? '… ' : `${Math.floor(done * 100)} % `
    if (progress === this.#progress) return
    this.#progress = progress
    this.tellFrame('setTitle', this.#shownTitle)
  }

  /** Task bars show the titles of windows; a web browser reaches nothing else there. */
  get #shownTitle(): string {
    return this.#progress + this.#title
  }

  async otherScreens(): Promise<Rectangle[]> {
    return (await this.frame.ask('otherScreens')) as Rectangle[]
  }

  setBounds({ x, y, width, height }: Rectangle): void {
    this.#tellBounds({ left: Math.round(x), top: Math.round(y), width: Math.round(width), height: Math.round(height) })
  }

  setFullScreen(on: boolean): void {
    if (on === this.isFullScreen) return
    if (on) this.#stateBefore = this.#state
    this.#setState(on ? 'fullscreen' : this.#stateBefore)
  }

  reveal(): void {
    if (this.isMinimized) this.#setState('normal')
    this.frame.session.send('Page.bringToFront').catch(ignoreGone)
  }

  lead<Result>(run: () => Promise<Result>): Promise<Result> {
    return this.earlyKeys.lead(run)
  }

  minimize(): void {
    this.#setState('minimized')
  }

  askBeforeClose(question: () => Promise<boolean>): void {
    this.#closeQuestions.push(question)
  }

  async close(): Promise<void> {
    if (this.#isAsking || this.isDestroyed) return
    this.#isAsking = true
    try {
      for (const question of this.#closeQuestions) if (!(await question())) return
    } finally {
      this.#isAsking = false
    }
    this.destroy()
  }

  destroy(): void {
    if (this.isDestroyed) return
    this.#browser.send('Target.closeTarget', { targetId: this.#target.targetId }).catch(ignoreGone)
    this.end()
  }

  /** The browser's window is gone, or goes now. */
  end(): void {
    if (this.isDestroyed) return
    this.isDestroyed = true
    this.hasKeyboard = false
    this.frame.giveUp()
    for (const page of [...this.#views.splice(0), this.page]) page.end()
    this.#host.ended(this)
    this.closed.emit()
  }

  tellFrame(name: string, ...args: unknown[]): void {
    this.frame.ask(name, ...args).catch(ignoreGone)
  }

  async capture(page: LivePage): Promise<Uint8Array> {
    const clip = (await this.frame.ask('boundsOfPage', page.id)) as { x: number; y: number; width: number; height: number }
    const { data } = await this.frame.session.send('Page.captureScreenshot', { clip: { ...clip, scale: 1 } })
    return Buffer.from(data, 'base64')
  }

  /** Without a page the frame document itself is meant. */
  setKeyboardOwner(page: LivePage | undefined, hasFocus: boolean): void {
    // What it tells may come when it has closed.
    if (page?.isDestroyed) return
    if (hasFocus) this.#keyboardOwners.add(page)
    else this.#keyboardOwners.delete(page)
    if (hasFocus && page) this.earlyKeys.gained(page)
    else if (hasFocus) this.earlyKeys.lost()
    if (hasFocus && !this.hasKeyboard) {
      this.hasKeyboard = true
      this.focused.emit()
    } else if (this.#keyboardOwners.size === 0) {
      void setTimeout(KEYBOARD_MOVES_MS).then(() => (this.hasKeyboard = this.#keyboardOwners.size > 0))
    }
    const { dialogPage } = this
    const owner = this.#keyboardOwners.values().next().value
    // Pages can take it by script, and the frame document does not notice when one takes it from another.
    if (dialogPage && !dialogPage.place.leavesKeys && owner && !this.#keyboardOwners.has(dialogPage))
      this.tellFrame('focusPage', dialogPage.id)
  }

  hasKeyboardIn(page: LivePage): boolean {
    return this.#keyboardOwners.has(page)
  }

  leadsAway(chords: readonly string[]): boolean {
    return this.#host.leadingShortcut(chords) !== undefined
  }

  leaveBy(chords: readonly string[]): boolean {
    const chord = this.#host.leadingShortcut(chords)
    if (chord !== undefined) this.#host.pressed(this, chord)
    return chord !== undefined
  }

  openDeveloperTools(): void {
    this.#browser.send('Target.openDevTools', { targetId: this.#target.targetId }).catch(ignoreGone)
  }

  /** As if the user did it in this page; one press after the other. A page that hangs holds up no other. */
  pressKeys(page: LivePage, press: KeyPress): void {
    const before = this.#pressing.get(page) ?? Promise.resolve()
    this.#pressing.set(page, before.then(() => page.untilTaken(() => this.#press(page, press))).catch(ignoreGone))
  }

  #add(view: LivePage): LivePage {
    this.#views.push(view)
    this.#host.created(view)
    this.tellFrame('setPage', view.place)
    return view
  }

  /** The browser sends keys to a page until it knows that another has the keyboard, and never answers for those that it has not taken. */
  async #removeFrame(view: LivePage): Promise<void> {
    const hadKeyboard = await this.frame.ask('leavePage', view.id)
    if (hadKeyboard) await Promise.race([view.keyboard.untilKeysTaken(), setTimeout(LAST_KEYS_MS)])
    await this.frame.ask('removePage', view.id)
  }

  #watch(): void {
    const { frame } = this
    const { session } = frame
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return
      // The browser shows a question of its own until this is answered.
      session.send('Page.handleJavaScriptDialog', { accept: false }).catch(ignoreGone)
      this.close().catch(console.error)
    })
    session.on('Inspector.targetCrashed', () => {
      frame.restart()
      for (const page of this.#livingPages()) page.frameLost()
      this.earlyKeys.begin()
      this.lastPage.focus()
      this.#tellLoaded()
      session.send('Page.navigate', { url: this.#host.frameAddress }).catch(ignoreGone)
    })
    frame.listen('start', (): FrameStart => {
      const { icon } = this.#options
      const pages = this.#livingPages().map(page => page.place)
      return { title: this.#shownTitle, icon: icon && new URL(`../../${icon}`, this.#host.frameAddress).href, pages }
    })
    frame.listen('resized', (state: WindowState) => this.#resize(state))
    frame.listen('rested', ({ outer }: WindowState) => this.#keepMinimum(outer))
    frame.listen('moving', () => this.moving.emit())
    frame.listen('focus', (hasFocus: boolean) => this.setKeyboardOwner(undefined, hasFocus))
    frame.listen('key', (chord: string) => this.#host.pressed(this, chord))
    frame.listen('pageDismissed', (id: number) => this.#views.find(view => view.id === id)?.close())
    frame.listen('pageFullScreen', (id?: number) => this.#setFullScreenPage(id))
    this.#tellLoaded()
  }

  /** Also those that nobody uses yet. */
  #livingPages(): readonly LivePage[] {
    return this.#host.allPages().filter(({ window }) => window === this)
  }

  #tellLoaded(): void {
    void this.frame.ready.then(() => this.isDestroyed || this.#host.loaded(this))
  }

  #resize({ content }: WindowState): void {
    this.#readState().catch(ignoreGone)
    if (content.width === this.contentSize.width && content.height === this.contentSize.height) return
    this.contentSize = content
    this.resized.emit(content)
  }

  #keepMinimum(outer: Size): void {
    const { minWidth, minHeight } = this.#options
    if (this.#state !== 'normal' || (outer.width >= minWidth && outer.height >= minHeight)) return
    this.#tellBounds({ width: Math.max(outer.width, minWidth), height: Math.max(outer.height, minHeight) })
  }

  #setFullScreenPage(id: number | undefined): void {
    const page = this.pages().find(known => known.id === id)
    if (page === this.#fullScreenPage) return
    const before = this.#fullScreenPage
    this.#fullScreenPage = page
    before?.fullScreenChanged.emit(false)
    page?.fullScreenChanged.emit(true)
  }

  async #press(page: LivePage, { key, command, withShift }: KeyPress): Promise<void> {
    if (this.lastPage === page) await this.#giveKeyboard(page)
    // The page was busy, and the user has gone on to another.
    if (this.lastPage !== page) return
    const modifiers = (process.platform === 'darwin' ? COMMAND_KEY : CONTROL_KEY) + (withShift ? SHIFT_KEY : 0)
    const letter = key.toUpperCase()
    const press = {
      key: withShift ? letter : key,
      code: `Key${letter}`,
      keyCode: letter.charCodeAt(0),
      modifiers,
      isKeypad: false,
      chords: [],
    }
    await page.keyboard.pressAgain(press, command)
  }

  /** Keys pressed too early would miss the field that gets the keyboard back, also where the page has not yet heard that it had lost it. */
  async #giveKeyboard(page: LivePage): Promise<void> {
    await this.frame.ask('focusPage', page.id)
    const end = Date.now() + KEYBOARD_TIMEOUT_MS
    while (!this.#keyboardOwners.has(page) && Date.now() < end) await setTimeout(10)
    await page.answerSign()
  }

  async #readState(): Promise<void> {
    const changes = this.#stateChanges
    const { bounds } = await this.#browser.send('Browser.getWindowBounds', { windowId: await this.#browserWindow })
    // What was true before the last change counts no more.
    if (changes === this.#stateChanges) this.#state = bounds.windowState ?? 'normal'
  }

  #setState(state: BrowserState): void {
    // The browser goes from one special state to another only by way of the normal one.
    if (state !== 'normal' && this.#state !== 'normal') this.#tellBounds({ windowState: 'normal' })
    this.#state = state
    this.#stateChanges++
    this.#tellBounds({ windowState: state })
  }

  #tellBounds(bounds: Protocol.Browser.Bounds): void {
    this.#browserWindow.then(windowId => this.#browser.send('Browser.setWindowBounds', { windowId, bounds })).catch(ignoreGone)
  }
}
