// A window in which somebody types on while pages come, go and change places. The browser, its pages and the frame document are played here:
// they keep, tell and let go of keys as `runtime/presses/in-page.ts` and `runtime/frame/early-keys.ts` do, and their messages take any time.

import { EarlyKeys, type KeysWindow } from '../../runtime/screen/early-keys'
import type { LivePage } from '../../runtime/screen/page'
import type { EarlyKey } from '../../runtime/presses/press'

/** Answers a whole number below the given one. */
export type Random = (below: number) => number

/** What a document and the main process tell each other arrives in order, at any time. */
class Post {
  #lastAt = 0

  constructor(
    private readonly random: Random,
    private readonly slowestMs: number,
  ) {}

  send(deliver: () => void): void {
    this.#lastAt = Math.max(this.#lastAt, performance.now() + this.random(this.slowestMs))
    setTimeout(deliver, this.#lastAt - performance.now())
  }

  ask<Answer>(run: () => Answer, back: Post): Promise<Answer> {
    return new Promise(resolve =>
      this.send(() => {
        const answer = run()
        back.send(() => resolve(answer))
      }),
    )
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

class PlayedPage {
  readonly place = { isVisible: false }
  readonly startMs = 0
  isDestroyed = false
  takesKeys = false
  keepsKeys = true
  /** What its user has written. */
  text = ''
  readonly #toPage: Post
  readonly #toMain: Post
  // In the page's own process.
  #isHeld = true
  #isLed = false
  #isGivingBack = false
  #told = 0
  // In the main process.
  #heard = 0

  constructor(
    readonly id: number,
    private readonly window: PlayedWindow,
  ) {
    this.#toPage = window.post()
    this.#toMain = window.post()
  }

  load(): void {
    this.#tell(() => this.window.keys.takes(this.live, true))
  }

  get live(): LivePage {
    return this as unknown as LivePage
  }

  tellFocus(hasKeyboard: boolean): void {
    this.#toMain.send(() => this.window.hearFocus(this, hasKeyboard))
  }

  /** The user presses a key, and the browser gives it to this page. */
  press(name: string): void {
    const at = performance.now()
    if (!this.#isHeld && !this.#isLed) return this.#take(name, false)
    const isLed = this.#isLed
    this.#tell(() => this.window.keys.kept(this.live, keyOf(name), { at, isLed }))
  }

  /** Of the window's own page: a button that leads to another one. */
  click(command: () => Promise<void>): void {
    this.#isLed = false
    this.#lead(command, false)
  }

  #take(name: string, isPressed: boolean): void {
    if (name.length === 1) this.text += name
    else this.#lead(this.window.commands.get(name)!, isPressed)
  }

  #lead(command: () => Promise<void>, isPressed: boolean): void {
    this.#isLed = true
    this.#tell(() => this.window.keys.leads(this.live, isPressed))
    this.#toMain.send(() => this.window.keys.hearCommand(this.live, () => void this.window.keys.lead(command, this.live)))
  }

  #tell(hear: () => void): void {
    this.#told++
    this.#toMain.send(() => {
      this.#heard++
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
    await this.#toPage.ask(() => {
      this.#isGivingBack ||= this.#isHeld && this.window.keyboard !== this
      const { key: name } = key as { key: string }
      if (!this.#isGivingBack && !this.#isLed) return this.#take(name, true)
      const isLed = this.#isLed
      this.#tell(() => this.window.keys.kept(this.live, key, { isLed }))
    }, this.#toMain)
  }

  async takeKeyboard(): Promise<void> {
    await this.#toPage.ask(() => this.window.giveKeyboard(this), this.#toMain)
  }

  async keepKeys(): Promise<void> {
    this.keepsKeys = true
    const heard = this.#heard
    await this.#toPage.ask(() => {
      this.#isHeld = true
      if (heard === this.#told) this.#isLed = this.#isGivingBack = false
    }, this.#toMain)
  }

  async letKeysGo(): Promise<boolean> {
    this.keepsKeys = false
    const heard = this.#heard
    const areGone = await this.#toPage.ask(() => {
      if (heard === this.#told) this.#isHeld = false
      return !this.#isHeld
    }, this.#toMain)
    if (!areGone) this.keepsKeys = true
    return areGone
  }
}

export class PlayedWindow {
  readonly pages: PlayedPage[] = []
  /** By the names of their keys. */
  readonly commands = new Map<string, () => Promise<void>>()
  readonly keys: EarlyKeys
  /** How many commands have led somewhere. */
  carriedOut = 0
  /** Who has it in the browser; nobody but the frame document, when there is no page. */
  keyboard: PlayedPage | undefined
  readonly #toFrame: Post
  readonly #fromFrame: Post
  readonly #owners = new Set<unknown>()
  readonly #heard = new Map<string, (...args: never[]) => void>()
  #isFrameKeeping = true
  #told = 0
  /** The main process carries commands out one after the other. */
  #lastCommand: Promise<void> = Promise.resolve()

  constructor(
    private readonly random: Random,
    private readonly slowestMs: number,
  ) {
    this.#toFrame = this.post()
    this.#fromFrame = this.post()
    const own = this.#newPage()
    const window = {
      lastPage: own.live,
      frame: {
        ready: Promise.resolve(),
        session: { send: async () => ({ metrics: [{ name: 'NavigationStart', value: 0 }] }) },
        listen: (name: string, hear: (...args: never[]) => void) => void this.#heard.set(name, hear),
        ask: (name: string, id?: number) => this.#toFrame.ask(() => this.#answer(name, this.pages[id ?? -1]), this.#fromFrame),
      },
      tellFrame: (name: string, id?: number) => this.#toFrame.send(() => this.#answer(name, this.pages[id ?? -1])),
      hasKeyboardIn: (page: unknown) => this.#owners.has(page),
      leadsAway: () => true,
      leaveBy: () => false,
    }
    this.keys = new EarlyKeys(window as unknown as KeysWindow)
  }

  post(): Post {
    return new Post(this.random, this.slowestMs)
  }

  /** A command that opens a page, which loads for a while. */
  open(): Promise<void> {
    return this.#carryOut(() => {
      const page = this.#newPage()
      void this.#pause().then(() => page.load())
      return page
    })
  }

  /** A command that leads to a page that is there. */
  goTo(number: number): Promise<void> {
    return this.#carryOut(() => this.pages[number]!)
  }

  press(name: string): void {
    if (this.keyboard) return this.keyboard.press(name)
    const at = performance.now()
    const told = ++this.#told
    this.#fromFrame.send(() => this.#heard.get('keptKey')!(...([keyOf(name), at, told] as never[])))
  }

  /** On a tab, in the window's own page, which gets the keyboard by it. */
  click(command: () => Promise<void>): void {
    const own = this.pages[0]!
    this.giveKeyboard(own)
    own.click(command)
  }

  giveKeyboard(page: PlayedPage | undefined): void {
    const before = this.keyboard
    if (before === page) return
    this.keyboard = page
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

  #newPage(): PlayedPage {
    const page = new PlayedPage(this.pages.length, this)
    this.pages.push(page)
    return page
  }

  /** A command that closes the page in sight, if it is not the last. The one before it takes its place. */
  close(): Promise<void> {
    const inSight = (): PlayedPage[] => this.pages.slice(1).filter(({ isDestroyed }) => !isDestroyed)
    return this.#carryOut(() => {
      const pages = inSight()
      const index = pages.findIndex(({ place }) => place.isVisible)
      const [page] = pages.length > 1 ? pages.splice(index, 1) : []
      if (page) void this.#pause().then(() => this.#remove(page))
      return pages[Math.max(0, index - 1)]!
    })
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
    await this.#pause()
    const page = command()
    for (const other of this.pages.slice(1)) other.place.isVisible = other === page
    this.keys.focus(page.live)
    this.carriedOut++
    end()
  }

  #pause(): Promise<void> {
    return new Promise(resolve => setTimeout(resolve, this.random(4 * this.slowestMs)))
  }

  #answer(name: string, page: PlayedPage | undefined): unknown {
    if (name === 'keepKeys') {
      this.#isFrameKeeping = true
      this.giveKeyboard(undefined)
    } else if (name === 'focusPage') {
      this.#isFrameKeeping = false
      this.giveKeyboard(page)
    } else if (name === 'mayTakeKeys') return this.keyboard === undefined
    else if (name === 'pageHasKeyboard') return this.keyboard === page
    return undefined
  }

  /** A page out of sight has taken the keyboard from here. */
  #hearTaken(page: PlayedPage): void {
    if (page.place.isVisible) this.#isFrameKeeping = false
    else if (this.#isFrameKeeping) this.giveKeyboard(undefined)
  }
}
