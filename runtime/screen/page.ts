// One page: its place in the window's frame document, its process, and its link to this process.

import { channel } from 'node:diagnostics_channel'
import { setImmediate } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { WebSocket } from 'ws'
import type { FrameLink } from '../frame/link'
import type { FramedPage } from '../frame/pages'
import { type Session, ignoreGone } from '../protocol'
import type { Shortcuts } from '../keys'
import { PageQuestions } from '../page-questions'
import type { EarlyKey } from '../presses/press'
import { emitter } from '../signal'
import type { AppWindow, Channel, PageAction, PageOptions, QuestionOptions, Rectangle, View } from '../types'
import { type FromPage, type PageStart, type ToPage, type Wire, createWire } from '../wire'
import type { CallTable } from './channels'
import { slowFloods } from './floods'
import { Interruptions } from './interruptions'
import { wait } from './clock'
import { type KeyNews, PageKeyboard } from './page-keyboard'

export interface PageSetup {
  id: number
  /** Of its own, so that no other page shares its process or reads its storage. */
  origin: string
  window: PageWindow
  options: PageOptions
  isView: boolean
  /** It waits to be used (`pages-ahead.ts`). */
  isAhead: boolean
  /** The text of the bridge script. */
  bridge: Promise<string>
  /** Of the script that hears presses (`presses/in-page.ts`). */
  presses: Promise<string>
  host: PageHost
}

/** What pages need of their window. */
export interface PageWindow extends AppWindow {
  readonly frame: FrameLink
  tellFrame(name: string, ...args: unknown[]): void
  readonly earlyKeys: PageKeys
  setKeyboardOwner(page: LivePage, hasFocus: boolean): void
  pressKeys(page: LivePage, press: KeyPress): void
  capture(page: LivePage): Promise<Uint8Array>
  removeView(page: LivePage): void
  openDeveloperTools(): void
}

/** Who gets the keys of a window (`early-keys.ts`). */
export interface PageKeys {
  /** Runs a command that opens another page or a dialog, given in the page `from`. Answers what it answers. */
  lead<Answer>(run: () => Answer | Promise<Answer>, from?: LivePage): Promise<Answer>
  /** Runs a command that this page carries out, chosen in a menu, or given by a key in the page `from`. */
  carryOut(page: LivePage, run: () => void, from?: LivePage): Promise<void>
  /** The user is to write in this page. */
  focus(page: LivePage): void
  /** What he has typed for it waits until it is in sight and can take it. */
  hasKeysFor(page: LivePage): boolean
  /** The page has kept a key. Here and below: without `at` it comes from one that the program has pressed there. */
  kept(page: LivePage, key: EarlyKey, at?: number): void
  /** The user has clicked into the page. */
  came(page: LivePage, at: number): void
  /** The page has given a command that leads away. Who carries it out hears of it later, when it comes with large bytes or behind them. */
  leads(page: LivePage, at?: number): void
  /** A key had given it, and `run` tells of that. If nobody calls `lead` then, what was typed after it is for the page. */
  hearCommand(page: LivePage, run: () => void): void
  /** Another document has come into the page. */
  renewed(page: LivePage): void
  /** `isMeant`: what was typed for the page is for what it shows now. */
  takes(page: LivePage, isMeant: boolean): void
  /** The page is going to ask the user something in a dialog of the window, until it says that this is over. */
  willAsk(page: LivePage, at?: number): void
  hasAsked(page: LivePage): void
}

/** What pages need of the screen around them. */
export interface PageHost {
  readonly channels: CallTable
  readonly shortcuts: Shortcuts
  /** Opens the road for large bytes; answers its address and a function that closes it. */
  openSocket(origin: string, connected: (socket: WebSocket) => void): Promise<{ url: string; close: () => void }>
  /** What a page tells that concerns the whole program. */
  told(page: LivePage, message: Extract<FromPage, { kind: 'focus' | 'key' | 'menu' }>): void
  leaving(page: LivePage, url: string, isNewWindow: boolean): void
}

export interface KeyPress {
  key: string
  command: string
  withShift?: boolean
}

type Question = Extract<FromPage, { kind: 'ask' }>

/** Of a page that was loaded before anybody needed it. */
interface Ahead {
  /** What it says of its document waits for this. */
  readonly used: Promise<void>
  setUsed: () => void
  readonly told: { question: Question; answer: Promise<unknown> }[]
}

const BINDING = 'tellMain'

/** Tells a probe what the process does for whom. */
const HEARD = channel('page-message')

/**
 * Calls between browsers reach any address, whatever the page's policy says. No document has them, at whatever depth, and frames of
 * the page cannot lend them to it.
 */
const WITHOUT_CALLS = `for (const name of Object.getOwnPropertyNames(globalThis)) if (/^(?:webkit)?RTC/.test(name)) delete globalThis[name]`

const WRITTEN_CHECK_MS = 20

/** True in the page's own document, and not in one that is nested in it. */
const IS_PAGE = 'parent === top && self !== top'

const NOWHERE: Rectangle = { x: 0, y: 0, width: 0, height: 0 }

const ZOOM_STEP = 1.1
const LEAST_ZOOM = 0.5
const MOST_ZOOM = 3

/** A page that hangs may not even hear that it is to end. */
const CRASH_TIMEOUT_MS = 2_000

/** The keys that stand for the actions: pages may handle them, and where they do not the browser runs its command. */
const KEYS: Partial<Record<PageAction, KeyPress>> = {
  undo: { key: 'z', command: 'undo' },
  redo: { key: 'z', command: 'redo', withShift: true },
  cut: { key: 'x', command: 'cut' },
  copy: { key: 'c', command: 'copy' },
  paste: { key: 'v', command: 'paste' },
  pastePlain: { key: 'v', command: 'pasteAndMatchStyle', withShift: true },
  selectAll: { key: 'a', command: 'selectAll' },
}

export class LivePage implements View {
  readonly id: number
  readonly kind: string
  readonly window: PageWindow
  readonly origin: string
  readonly address: string
  readonly options: PageOptions
  readonly destroyed = emitter()
  readonly fullScreenChanged = emitter<boolean>()
  readonly zoomChanged = emitter()
  readonly hungChanged = emitter<boolean>()
  readonly crashed = emitter()
  isDestroyed = false
  /** It waits for the user's answer, and does not hang. */
  isAsking = false
  readonly interruptions = new Interruptions()
  readonly keyboard = new PageKeyboard(this)
  /** What the frame document needs to show it. */
  readonly place: FramedPage
  /** The browser's name for its frame; known from the page's first request on. */
  frameId: string | undefined

  readonly #bridge: Promise<string>
  readonly #presses: Promise<string>
  readonly #host: PageHost
  readonly #wire: Wire<ToPage>
  readonly #questions = new PageQuestions((id, channel, values) => this.tell({ kind: 'ask', id, channel, values }))
  #session: Session | undefined
  #context: number | undefined
  #closeSocket: (() => void) | undefined
  readonly #givenFiles = new Set<string>()
  #ahead: Ahead | undefined
  #isCrashed = false
  #isHung = false

  constructor({ id, origin, window, options, isView, isAhead, bridge, presses, host }: PageSetup) {
    this.id = id
    this.kind = options.kind
    this.window = window
    this.options = options
    this.origin = origin
    this.#bridge = bridge
    this.#presses = presses
    this.#host = host
    if (isAhead) {
      let setUsed!: () => void
      const used = new Promise<void>(resolve => (setUsed = resolve))
      this.#ahead = { used, setUsed, told: [] }
    }
    const query = new URLSearchParams(options.query).toString()
    this.address = `${origin}/${options.file ?? 'index.html'}${query && `?${query}`}`
    this.place = {
      id,
      address: this.address,
      isVisible: !isView,
      zoom: 1,
      ...(isView && { bounds: NOWHERE }),
      ...(options.fillsScreen && { fillsScreen: true }),
    }
    this.#wire = createWire<FromPage, ToPage>({
      sendText: text => void this.#evaluate(`hearMain(${JSON.stringify(text)})`),
      receive: message => HEARD.runStores(message, () => this.#receive(message)),
      firstParcel: 0,
    })
  }

  /** The page's process is there and waits: all is prepared before its first script runs. */
  async attach(session: Session): Promise<void> {
    this.#session = session
    slowFloods(session)
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.auxData?.frameId !== this.frameId) return
      if (!context.auxData?.isDefault) return
      this.#context = context.id
      this.#isCrashed = false
      this.#wire.reset()
      this.#questions.giveUp()
    })
    // Documents nested in the page have the binding too, and are not heard.
    session.on('Runtime.bindingCalled', ({ name, executionContextId, payload }) => {
      if (name !== BINDING || executionContextId !== this.#context) return
      try {
        this.#wire.receiveText(payload)
      } catch (error) {
        console.error(`[${this.kind}] a message makes no sense:`, error)
      }
    })
    session.on('Page.windowOpen', ({ url }) => {
      // A link without an address leads to the page itself, whose host nobody else knows.
      if (!url.startsWith(`${this.origin}/`)) this.#host.leaving(this, url, true)
    })
    session.on('Inspector.targetCrashed', () => {
      this.#isCrashed = true
      this.#questions.giveUp()
      this.crashed.emit()
    })
    const [bridge, presses, socket] = await Promise.all([this.#bridge, this.#presses, this.#openSocket()])
    const isPage = `if (${IS_PAGE}) globalThis.opensDocument = ${this.options.opensDocument === true};`
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: BINDING }),
      this.keyboard.attach(session, isPage + presses),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: bridgeSource(bridge, { socket, shortcuts: this.#host.shortcuts, leadingChannels: this.options.leadingChannels ?? [] }),
      }),
    ]).catch(ignoreGone)
  }

  /** It gets its document. Where it has been told what is true no more, it loads again, and is like any other page. */
  async use(): Promise<void> {
    // Whoever opens it makes ready to answer first.
    await setImmediate()
    const { told, setUsed } = this.#ahead!
    const areTrue = told.map(async ({ question, answer }) => isDeepStrictEqual(await this.#call(question), await answer))
    const isOutdated = await Promise.all(areTrue).then(
      answers => answers.includes(false),
      () => true,
    )
    this.#ahead = undefined
    if (isOutdated) {
      // Its document is heard no more.
      this.#context = undefined
      this.reload().catch(ignoreGone)
    }
    setUsed()
  }

  /** When a debugger joins in, the browser forgets the pages that are just on their way. */
  detached(session: Session): void {
    if (session === this.#session && this.#context === undefined && !this.isDestroyed) this.reload().catch(ignoreGone)
  }

  push(channel: string, payload?: unknown): void {
    this.tell({ kind: 'push', channel, values: [payload] })
  }

  async ask<Args extends readonly unknown[], Answer>(
    question: Channel<(...args: Args) => Answer>,
    options: QuestionOptions<Answer>,
    ...args: Args
  ): Promise<Answer | undefined> {
    return this.isDestroyed || this.#isCrashed ? undefined : this.#questions.ask(question, options, args)
  }

  tell(message: ToPage): void {
    if (!this.isDestroyed) this.#wire.send(message)
  }

  wasGiven(path: string): boolean {
    return this.#givenFiles.has(path)
  }

  focus(): void {
    this.window.earlyKeys.focus(this)
  }

  run(action: PageAction): void {
    if (action === 'developerTools') return this.window.openDeveloperTools()
    if (action === 'zoomReset') return this.#setZoom(1)
    if (action === 'zoomIn') return this.#setZoom(Math.min(this.zoom * ZOOM_STEP, MOST_ZOOM))
    if (action === 'zoomOut') return this.#setZoom(Math.max(this.zoom / ZOOM_STEP, LEAST_ZOOM))
    const press = KEYS[action]
    if (press) this.window.pressKeys(this, press)
    else void this.#evaluate(`document.execCommand('${action}')`)
  }

  get zoom(): number {
    return this.place.zoom
  }

  async reload(): Promise<void> {
    await this.window.frame.ask('loadPage', this.id)
  }

  async restart(): Promise<void> {
    const session = this.#session
    if (session && !this.#isCrashed) {
      const gone = new Promise<void>(resolve => {
        session.on('Inspector.targetCrashed', () => resolve())
        setTimeout(resolve, CRASH_TIMEOUT_MS).unref()
      })
      // It has no time to answer.
      session.send('Page.crash').catch(ignoreGone)
      await gone
    }
    await this.reload()
  }

  capture(): Promise<Uint8Array> {
    return this.window.capture(this)
  }

  show(): void {
    this.#setPlace({ isVisible: true })
  }

  hide(): void {
    this.#setPlace({ isVisible: false })
  }

  setBounds(bounds: Rectangle): void {
    this.#setPlace({ bounds })
  }

  close(): void {
    this.window.removeView(this)
  }

  /** The frame document has crashed, and loads the page again. */
  frameLost(): void {
    this.frameId = undefined
    this.keyboard.takeNone()
  }

  /** Called by the window when the page's frame is gone. */
  end(): void {
    if (this.isDestroyed) return
    this.isDestroyed = true
    this.#closeSocket?.()
    this.#questions.giveUp()
    this.destroyed.emit()
  }

  /** Resolves when the page's process has time for it. */
  async answerSign(): Promise<void> {
    if (!this.#isCrashed) await this.#session?.send('Runtime.evaluate', { expression: '0' })
  }

  /** Resolves when the page shows what has come of all that it was told. */
  async untilShown(): Promise<void> {
    const expression = 'new Promise(done => requestAnimationFrame(() => requestAnimationFrame(() => setTimeout(() => done()))))'
    await this.#session?.send('Runtime.evaluate', { expression, awaitPromise: true }).catch(ignoreGone)
  }

  /** The browser never answers for keys that the page has not taken before it goes. */
  async untilTaken(press: () => Promise<unknown>): Promise<void> {
    if (this.isDestroyed) return
    let stopListening = (): void => undefined
    const gone = new Promise<void>(resolve => {
      const endings = [this.destroyed, this.crashed].map(signal => signal.listen(resolve))
      stopListening = () => endings.forEach(end => end())
    })
    try {
      await Promise.race([press(), gone])
    } finally {
      stopListening()
    }
  }

  tellWindow(news: KeyNews): void {
    const { earlyKeys } = this.window
    if (news.kind === 'renewed') earlyKeys.renewed(this)
    else if (news.kind === 'came') earlyKeys.came(this, news.at)
    else if (news.kind === 'kept') earlyKeys.kept(this, news.key, news.at)
    else if (news.kind === 'leads') earlyKeys.leads(this, news.at)
    else if (news.kind === 'willAsk') earlyKeys.willAsk(this, news.at)
    else if (news.kind === 'hasAsked') earlyKeys.hasAsked(this)
    else earlyKeys.takes(this, news.kind === 'takes')
  }

  async takePress(): Promise<boolean> {
    // What the page has told before is heard then.
    await this.answerSign()
    return this.keyboard.takePress()
  }

  get isWrittenIn(): boolean {
    return this.keyboard.isWrittenWith
  }

  get hasWaitingKeys(): boolean {
    return this.window.earlyKeys.hasKeysFor(this)
  }

  async untilWritten(): Promise<void> {
    while (this.hasWaitingKeys && !this.isDestroyed && !this.#isCrashed && !this.#isHung) await wait(WRITTEN_CHECK_MS)
  }

  setHung(isHung: boolean): void {
    if (isHung === this.#isHung) return
    this.#isHung = isHung
    this.hungChanged.emit(isHung)
  }

  #receive(message: FromPage): void {
    if (this.#ahead && (message.kind === 'ask' || message.kind === 'tell')) return this.#receiveAhead(message, this.#ahead)
    if (message.kind === 'ask') {
      const call = (): Promise<unknown> => this.#call(message)
      const isLeading = this.options.leadingChannels?.includes(message.channel)
      void this.#answer(message.id, isLeading ? () => this.window.earlyKeys.lead(call, this) : call)
    } else if (message.kind === 'tell')
      this.interruptions.during(() => this.#host.channels.tell(this, this.options.channels, message.channel, message.values))
    else if (message.kind === 'answer') this.#questions.answered(message.id, message.values[0])
    else if (message.kind === 'failure') this.#questions.failed(message.id, message.message)
    else if (message.kind === 'path') void this.#answer(message.id, () => this.#pathOfFile())
    else if (message.kind === 'leaving') this.#host.leaving(this, message.url, false)
    else if (message.kind === 'socketRefused') this.#wire.useTextForBytes()
    else {
      if (message.kind === 'focus') this.keyboard.restNow()
      const tell = (): void => this.#host.told(this, message)
      if (message.kind === 'key' && message.leadsAway) this.window.earlyKeys.hearCommand(this, tell)
      else tell()
    }
  }

  #receiveAhead(message: FromPage, { used, told }: Ahead): void {
    if (message.kind === 'ask' && this.options.answeredAhead?.includes(message.channel)) {
      const answer = this.#call(message)
      told.push({ question: message, answer })
      return void this.#answer(message.id, () => answer)
    }
    const context = this.#context
    // A page that has been loaded again meanwhile asks anew.
    void used.then(() => context === this.#context && this.#receive(message))
  }

  #call({ channel, values }: Question): Promise<unknown> {
    return this.interruptions.during(() => this.#host.channels.call(this, this.options.channels, channel, values))
  }

  async #answer(id: number, call: () => Promise<unknown>): Promise<void> {
    try {
      this.tell({ kind: 'answer', id, values: [await call()] })
    } catch (error) {
      const { message, code } = error instanceof Error ? (error as Error & { code?: unknown }) : { message: String(error) }
      this.tell({ kind: 'failure', id, message, ...(typeof code === 'string' && { code }) })
    }
  }

  /** Empty for a file that a script has made: only the browser knows the place of a real one. */
  async #pathOfFile(): Promise<string> {
    const { result } = await this.#session!.send('Runtime.evaluate', { expression: 'fileForMain' })
    const { path } = await this.#session!.send('DOM.getFileInfo', { objectId: result.objectId! })
    if (path) this.#givenFiles.add(path)
    return path
  }

  async #openSocket(): Promise<string> {
    this.#closeSocket?.()
    const { url, close } = await this.#host.openSocket(this.origin, socket => {
      let parcel = 0
      socket.on('message', (data: Buffer, isBinary: boolean) => {
        if (isBinary) this.#wire.receiveBytes(parcel, new Uint8Array(data.buffer, data.byteOffset, data.length))
        else parcel = Number(data.toString())
      })
      const useSocket = (): void =>
        this.#wire.setBytesRoad((number, bytes) => {
          socket.send(String(number))
          socket.send(bytes)
        })
      // With the page's answer it is certain that its present document has been seen, whose start closes the road of the last one.
      this.answerSign().then(useSocket, ignoreGone)
    })
    this.#closeSocket = close
    return url
  }

  async #evaluate(expression: string): Promise<void> {
    await this.#session?.send('Runtime.evaluate', { expression, userGesture: true }).catch(ignoreGone)
  }

  #setZoom(zoom: number): void {
    this.#setPlace({ zoom })
    this.zoomChanged.emit()
  }

  #setPlace(change: Partial<FramedPage>): void {
    Object.assign(this.place, change)
    if (!this.isDestroyed) this.window.tellFrame('setPage', this.place)
  }
}

/** For documents nested in a page that have a process of their own. */
export function attachNested(session: Session): Promise<unknown> {
  // The first document may be there already, without having run a script.
  return session.send('Page.addScriptToEvaluateOnNewDocument', { source: WITHOUT_CALLS, runImmediately: true })
}

/** Documents nested in the page run it as well: they get no bridge. */
function bridgeSource(bridge: string, start: PageStart): string {
  return `${WITHOUT_CALLS}
if (${IS_PAGE}) { globalThis.pageStart = ${JSON.stringify(start)}; ${bridge}
} else delete globalThis.${BINDING}`
}
