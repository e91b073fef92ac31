// A window in which somebody types on while pages and dialogs come and go. The browser, its pages and the frame document are played here: they
// keep, tell and let go of keys as `runtime/presses/in-page.ts` and `runtime/frame/early-keys.ts` do, and their messages take any time.

import { Hearing } from '../../runtime/presses/heard'
import type { EarlyKey } from '../../runtime/presses/press'
import { EarlyKeys, type KeysWindow } from '../../runtime/screen/early-keys'
import type { LivePage } from '../../runtime/screen/page'

/** Answers a whole number below the given one. */
export type Random = (below: number) => number

/** One message of so many meets a process that is busy, and takes longer than others. */
const BUSY_EACH = 25
const BUSY_TIMES = 5

/** What a document and the main process tell each other arrives in order, at any time. */
class Post {
  #lastAt = 0

  constructor(
    private readonly random: Random,
    private readonly slowestMs: number,
  ) {}

  send(deliver: () => void): void {
    const takesMs = this.random(this.slowestMs) * (this.random(BUSY_EACH) === 0 ? BUSY_TIMES : 1)
    this.#lastAt = Math.max(this.#lastAt, performance.now() + takesMs)
    setTimeout(deliver, this.#lastAt - performance.now())
  }

  ask<Answer>(run: () => Answer | Promise<Answer>, back: Post): Promise<Answer> {
    return new Promise(resolve => this.send(() => void Promise.resolve(run()).then(answer => back.send(() => resolve(answer)))))
  }
}

const keyOf = (name: string): EarlyKey => ({
  key: name,
  code: '',
  keyCode: 0,
  modifiers: 0,
  isKeypad: false,
  ...(name.length === 1 ? { text: name, chords: [] } : { chords: [name] }),
})

/** By the names of their keys. `leads`: to another page. `asks`: in a dialog, for the page where it was given. */
export interface Command {
  kind: 'leads' | 'asks'
  run: () => Promise<unknown>
}

class PlayedPage {
  readonly place = { isVisible: false }
  readonly clock = { startMs: 0 }
  isDestroyed = false
  takesKeys = false
  /** As the main process knows it. */
  hears: Hearing['hears'] = 'pressed'
  /** What its user has written. */
  text = ''
  readonly #toPage: Post
  readonly #toMain: Post
  readonly #hearing = new Hearing('pressed')
  #heard = 0
  /** When the last key or button was pressed that its document has heard; nothing when the program has pressed it. */
  #atHand: number | undefined
  /** By the Tab key, and it has not had the keyboard since. */
  hasWalked = false

  constructor(
    readonly id: number,
    private readonly window: PlayedWindow,
  ) {
    this.#toPage = window.post()
    this.#toMain = window.post()
  }

  load(): void {
    this.#tell(() => {
      this.takesKeys = true
      this.window.keys.takes(this.live, true)
    })
  }

  /** Its page and its keyboard are one here. */
  get keyboard(): this {
    return this
  }

  get live(): LivePage {
    return this as unknown as LivePage
  }

  tellFocus(hasKeyboard: boolean): void {
    this.#toMain.send(() => this.window.hearFocus(this, hasKeyboard))
  }

  /** The user presses a key, and the browser gives it to this page, which may be busy. */
  press(name: string): void {
    const at = performance.now()
    this.#toPage.send(() => {
      if (this.#hearing.hears === 'all') {
        this.#atHand = at
        this.#take(name)
      } else this.#tell(() => this.window.keys.kept(this.live, keyOf(name), at))
    })
  }

  /** The browser gives it the keyboard, too. */
  click(): void {
    const at = (this.#atHand = performance.now())
    this.#toMain.send(() => this.window.keys.came(this.live, at))
    this.window.giveKeyboard(this)
  }

  /** Of the window's own page: a button that leads to another one. */
  clickOn(command: Command): void {
    this.click()
    this.#carryOut(command)
  }

  /** Without a press, as when its work has come to an end. */
  open(): void {
    this.#carryOut({ kind: 'leads', run: () => this.window.open() })
  }

  #take(name: string): void {
    this.hasWalked = name === 'Tab'
    const command = this.window.commands.get(name)
    if (name === 'Tab') {
      this.window.giveKeyboard(this.window.pages[0])
      this.#hearing.hears = 'none'
      this.#tell(() => undefined)
    } else if (command) this.#carryOut(command)
    else if (name.length === 1) this.text += name
  }

  /** The program presses it. */
  takePressed(key: EarlyKey): void {
    if (this.#hearing.goesBack(this.window.keyboard === this)) return this.#tell(() => this.window.keys.kept(this.live, key))
    this.#atHand = undefined
    this.#take((key as { key: string }).key)
  }

  #carryOut({ kind, run }: Command): void {
    const { keys } = this.window
    this.#leave(at => keys.leads(this.live, at))
    const begin = (): void => {
      if (kind === 'leads') void keys.lead(run, this.live)
      else void keys.carryOut(this.live, () => void this.ask(run), this.live)
    }
    this.#toMain.send(() => keys.hearCommand(this.live, begin))
  }

  /** By script, as a menu of it does that closes when its command has led away. */
  takeKeyboard(): void {
    if (this.#hearing.hears === 'none') this.window.giveKeyboard(this)
  }

  /** The page is told to ask its user in a dialog of the window. */
  ask(run: Command['run']): Promise<void> {
    return new Promise(resolve => this.#toPage.send(() => void this.#ask(run).then(resolve)))
  }

  /** As `whileAsking` does around longer work, which comes to its question only then, and says so again. */
  async #ask(run: () => Promise<unknown>, hasWork = this.window.random(2) === 0): Promise<void> {
    const { keys } = this.window
    this.#leave(at => keys.willAsk(this.live, at))
    if (hasWork) await this.window.pause().then(() => this.#ask(run, false))
    else await this.#toMain.ask(run, this.#toPage)
    this.#tell(() => keys.hasAsked(this.live))
  }

  #leave(tell: (at: number | undefined) => void): void {
    const at = this.#atHand
    this.#hearing.hears = 'none'
    this.#tell(() => tell(at))
  }

  #tell(hear: () => void): void {
    this.#hearing.count()
    const { hears } = this.#hearing
    this.#toMain.send(() => {
      this.#heard++
      this.hears = hears
      hear()
    })
  }

  // ---- Called by the main process

  answerSign(): Promise<void> {
    return this.#toPage.ask(() => undefined, this.#toMain)
  }

  untilShown(): Promise<void> {
    return this.answerSign()
  }

  async pressAgain(key: EarlyKey): Promise<void> {
    await this.#toPage.ask(() => this.takePressed(key), this.#toMain)
  }

  leftByTab(): Promise<number | undefined> {
    return this.#toPage.ask(() => (this.hasWalked ? (this.#atHand ?? 0) : undefined), this.#toMain)
  }

  async take(): Promise<void> {
    await this.#toPage.ask(() => this.window.giveKeyboard(this), this.#toMain)
  }

  async keepKeys(): Promise<void> {
    this.hears = 'pressed'
    const heard = this.#heard
    await this.#toPage.ask(() => this.#hearing.keepKeys(heard), this.#toMain)
  }

  async letKeysGo(): Promise<boolean> {
    this.hears = 'all'
    const heard = this.#heard
    const areGone = await this.#toPage.ask(() => this.#hearing.letKeysGo(heard), this.#toMain)
    if (!areGone && this.hears === 'all') this.hears = 'pressed'
    return areGone
  }
}

/** Of the window. Enter takes the name that was typed, after a look at the disk. */
interface PlayedDialog {
  /** Escape leaves a menu. */
  kind: 'name' | 'message' | 'menu'
  name: string
  /** It has the keyboard back afterwards. */
  holderBefore: () => PlayedPage | undefined
  answer: (name: string) => void
}

export class PlayedWindow {
  readonly pages: PlayedPage[] = []
  readonly commands = new Map<string, Command>()
  readonly keys: EarlyKeys
  /** What was typed into dialogs. */
  readonly names: string[] = []
  /** Commands that are to be carried out at once, before what was typed until then. */
  readonly waysOut: string[] = []
  /** How many commands have led somewhere. */
  carriedOut = 0
  /** Who has it in the browser; without a page, the frame document with its dialogs. */
  keyboard: PlayedPage | undefined
  readonly #toFrame: Post
  readonly #fromFrame: Post
  readonly #owners = new Set<unknown>()
  readonly #heard = new Map<string, (...args: never[]) => void>()
  /** The main process carries commands out one after the other. */
  #lastCommand: Promise<void> = Promise.resolve()
  // In the frame document.
  #told = 0
  #dialog: PlayedDialog | undefined
  /** A message that has come by itself: what is typed is for the page below. */
  #hasNotice = false
  #isForDialog = false
  #work: Promise<unknown> = Promise.resolve()
  #keyboardPage: PlayedPage | undefined

  constructor(
    readonly random: Random,
    private readonly slowestMs: number,
  ) {
    this.#toFrame = this.post()
    this.#fromFrame = this.post()
    const own = this.#newPage()
    const pressed = async (method: string, { type, key }: { type?: string; key?: string } = {}): Promise<unknown> => {
      // The page that gets the keyboard from a dialog may go, and then nobody answers for the rest of the key.
      if (type === 'keyUp' && key === 'Enter' && random(10) === 0) await new Promise(() => undefined)
      // It reaches whoever has the keyboard.
      const press = (): void => (this.keyboard ? this.keyboard.takePressed(keyOf(key!)) : this.#takeInDialog(key!))
      if (method === 'Input.dispatchKeyEvent' && type !== 'keyUp') await this.#toFrame.ask(press, this.#fromFrame)
      const metrics = { NavigationStart: 0, Timestamp: performance.now() / 1000 }
      return { metrics: Object.entries(metrics).map(([name, value]) => ({ name, value })) }
    }
    const window = {
      lastPage: own.live,
      frame: {
        ready: Promise.resolve(),
        session: { send: pressed },
        listen: (name: string, hear: (...args: never[]) => void) => void this.#heard.set(name, hear),
        ask: (name: string, about?: number) => this.#toFrame.ask(() => this.#answer(name, about), this.#fromFrame),
      },
      tellFrame: (name: string, about?: number) => this.#toFrame.send(() => void this.#answer(name, about)),
      hasKeyboardIn: (page: unknown) => this.#owners.has(page),
      leadsAway: () => true,
      leaveBy: (chords: readonly string[]) => {
        this.waysOut.push(...chords)
        return false
      },
    }
    this.keys = new EarlyKeys(window as unknown as KeysWindow)
  }

  post(): Post {
    return new Post(this.random, this.slowestMs)
  }

  // ---- What the user does

  press(name: string): void {
    if (this.keyboard) return this.keyboard.press(name)
    if (this.#dialog && !this.#isForDialog) return this.#takeInDialog(name)
    const at = performance.now()
    this.#tellMain('keptKey', keyOf(name), at, ++this.#told)
  }

  /** On a tab, in the window's own page, which gets the keyboard by it. */
  click(run: Command['run']): void {
    const own = this.pages[0]!
    own.clickOn({ kind: 'leads', run })
    // A busy browser does so again when it has long gone on.
    void this.pause().then(() => this.giveKeyboard(own))
  }

  /** He does nothing: a message comes, and goes by itself. */
  notify(): void {
    this.#toFrame.send(() => {
      const holder = this.#holder
      this.#hasNotice = true
      this.giveKeyboard(undefined)
      void this.pause().then(() => {
        this.#hasNotice = false
        this.#giveKeyboardBack(holder)
      })
    })
  }

  /** In a menu: the page in sight asks him something. */
  choose(run: Command['run']): void {
    const page = this.#pageInSight()
    this.chooseUnknown()
    this.#fromFrame.send(() => void this.keys.carryOut(page.live, () => void page.ask(run)))
  }

  /** In a menu: nobody knows the command any more. */
  chooseUnknown(): void {
    this.#answer('keepKeys', undefined)
    this.#tellMain('leads', performance.now())
  }

  get hasMessage(): boolean {
    return this.#dialog?.kind === 'message'
  }

  get hasDialog(): boolean {
    return this.#dialog !== undefined
  }

  // ---- Commands

  /** Opens a page, which loads for a while. */
  open(): Promise<void> {
    return this.#carryOut(() => {
      const page = this.#newPage()
      void this.pause().then(() => page.load())
      return page
    })
  }

  /** Leads to a page that is there. */
  goTo(number: number): Promise<void> {
    return this.#carryOut(() => this.pages[number]!)
  }

  /** Closes the page in sight, if it is not the last. The one before it takes its place. What was typed for it has to reach it first. */
  async close(): Promise<void> {
    await this.#lastCommand
    await this.#untilWritten(this.#pageInSight())
    return this.#carryOut(() => {
      const pages = this.#openPages()
      const index = pages.findIndex(({ place }) => place.isVisible)
      const [page] = pages.length > 1 ? pages.splice(index, 1) : []
      if (page) void this.pause().then(() => this.#remove(page))
      return pages[Math.max(0, index - 1)]!
    })
  }

  /** One that is out of sight. */
  async closeUnseen(number: number): Promise<void> {
    const page = this.pages[number]!
    const inSight = this.pages.findLastIndex(({ place }) => place.isVisible)
    await this.#untilWritten(page)
    await this.goTo(inSight)
    this.#remove(page)
  }

  async #untilWritten(page: PlayedPage): Promise<void> {
    if (!this.keys.hasKeysFor(page.live)) return
    await this.goTo(page.id)
    while (this.keys.hasKeysFor(page.live)) await new Promise(resolve => setTimeout(resolve, 20))
  }

  /** Would lead away from the page in sight if that did not ask him first, and he did not stay. */
  async stay(): Promise<void> {
    await this.#pageInSight().ask(() => this.askName())
    await this.pause()
  }

  /** Would lead to what does not come. */
  async waitFor(refusal: Promise<void>): Promise<void> {
    await refusal
    await this.#lastCommand
    this.carriedOut++
  }

  async enterMenu(): Promise<void> {
    await this.#toFrame.ask(() => this.#openDialog('menu'), this.#fromFrame)
    this.carriedOut++
  }

  /** Tells him why nothing comes. */
  async explain(): Promise<void> {
    await this.#toFrame.ask(() => this.#openDialog('message'), this.#fromFrame)
    this.carriedOut++
  }

  /** Asks for a name, and answers when it is taken. */
  async askName(): Promise<void> {
    this.names.push(await this.#toFrame.ask(() => this.#openDialog(), this.#fromFrame))
    this.carriedOut++
  }

  #openPages(): PlayedPage[] {
    return this.pages.slice(1).filter(({ isDestroyed }) => !isDestroyed)
  }

  #pageInSight(): PlayedPage {
    return this.#openPages().find(({ place }) => place.isVisible)!
  }

  #newPage(): PlayedPage {
    const page = new PlayedPage(this.pages.length, this)
    this.pages.push(page)
    return page
  }

  #remove(page: PlayedPage): void {
    if (this.keyboard === page) this.giveKeyboard(undefined)
    this.#owners.delete(page)
    page.isDestroyed = true
    this.keys.closed(page.live)
  }

  async #carryOut(command: () => PlayedPage): Promise<void> {
    const before = this.#lastCommand
    let end = (): void => undefined
    this.#lastCommand = new Promise(resolve => (end = resolve))
    await before
    await this.pause()
    const page = command()
    for (const other of this.pages.slice(1)) other.place.isVisible = other === page
    this.keys.focus(page.live)
    this.carriedOut++
    end()
  }

  pause(): Promise<void> {
    return new Promise(resolve => setTimeout(resolve, this.random(4 * this.slowestMs)))
  }

  // ---- The browser

  giveKeyboard(page: PlayedPage | undefined): void {
    const before = this.keyboard
    if (before === page) return
    this.keyboard = page
    if (page) page.hasWalked = false
    if (before) before.tellFocus(false)
    else this.#fromFrame.send(() => this.hearFocus(undefined, false))
    if (page) page.tellFocus(true)
    else this.#fromFrame.send(() => this.hearFocus(undefined, true))
    if (page) this.#toFrame.send(() => this.#hearTaken(page))
  }

  hearFocus(page: PlayedPage | undefined, hasKeyboard: boolean): void {
    if (page?.isDestroyed) return
    if (!hasKeyboard) return void this.#owners.delete(page)
    this.#owners.add(page)
    if (page) this.keys.gained(page.live)
    else this.keys.lost()
  }

  // ---- The frame document

  #tellMain(name: string, ...args: unknown[]): void {
    this.#fromFrame.send(() => this.#heard.get(name)!(...(args as never[])))
  }

  #answer(name: string, about: number | undefined): unknown {
    const page = this.pages[about ?? -1]
    if (name === 'keepKeys') {
      this.#keyboardPage = undefined
      if (!this.#isCovered) this.giveKeyboard(undefined)
    } else if (name === 'focusPage') {
      this.#keyboardPage = page
      if (!this.#isCovered) this.giveKeyboard(page)
    } else if (name === 'mayTakeKeys') {
      this.#keyboardPage = page
      if (this.#isCovered) return false
      const isFree = this.keyboard === undefined
      if (!isFree) this.giveKeyboard(page)
      return isFree
    } else if (name === 'pageHasKeyboard') return this.keyboard === page
    else if (name === 'letKeysGo' && about === this.#told) this.#isForDialog = false
    else if (name === 'isForDialog') return this.#work.then(() => this.#isForDialog)
    return undefined
  }

  /** A page has taken the keyboard, perhaps out of sight, or below a dialog. */
  #hearTaken(page: PlayedPage): void {
    if (this.#dialog) {
      this.giveKeyboard(undefined)
      this.#keepForDialog()
    } else if (this.#hasNotice) this.giveKeyboard(undefined)
    else if (page.place.isVisible) this.#keyboardPage = page
    else this.giveKeyboard(this.#keyboardPage?.place.isVisible ? this.#keyboardPage : undefined)
  }

  get #isCovered(): boolean {
    return this.#dialog !== undefined || this.#hasNotice
  }

  /** For whoever takes it for a while. */
  get #holder(): () => PlayedPage | undefined {
    const holder = this.keyboard
    return () => holder ?? this.#keyboardPage
  }

  #openDialog(kind: PlayedDialog['kind'] = 'name'): Promise<string> {
    const holderBefore = this.#holder
    this.#isForDialog = this.keyboard === undefined
    if (this.#isForDialog) this.#tellMain('dialogOpened', kind !== 'message', performance.now(), ++this.#told)
    return new Promise(answer => {
      this.#dialog = { kind, name: '', holderBefore, answer }
      this.giveKeyboard(undefined)
      void this.pause().then(
        () =>
          this.#dialog &&
          this.#openPages()
            .find(({ place }) => place.isVisible)
            ?.takeKeyboard(),
      )
    })
  }

  #giveKeyboardBack(holderBefore: () => PlayedPage | undefined): void {
    const holder = holderBefore()
    this.#answer('keepKeys', undefined)
    if (holder) this.#tellMain('keyboardFree')
  }

  #keepForDialog(): void {
    this.#isForDialog = true
    this.#tellMain('dialogOpened', true, performance.now(), ++this.#told)
  }

  #takeInDialog(name: string): void {
    const dialog = this.#dialog
    if (!dialog) return
    const close = (): void => {
      this.#isForDialog = false
      this.#dialog = undefined
      this.#giveKeyboardBack(dialog.holderBefore)
      dialog.answer(dialog.name)
    }
    if (dialog.kind === 'menu') return name === 'Escape' ? close() : undefined
    if (name !== 'Enter') return void (dialog.name += name)
    this.#keepForDialog()
    this.#work = this.pause().then(() => {
      this.#tellMain('dialogsClosed', false)
      close()
    })
  }
}
