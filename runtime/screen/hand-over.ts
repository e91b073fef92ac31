// Gives a page the keyboard, and all keys that wait for it. Then it hears its user itself.

import { type NextKey, halfOf, nextKey, nextLetters } from '../keyboard/next-key'
import { isText, isVisible } from '../keyboard/press-key'
import { type KeptKey, type Press, timeOf } from '../keyboard/state'
import type { Click, EarlyKey, Point } from '../presses/press'
import type { FrameLink } from '../frame/link'
import { ignoreGone } from '../protocol'
import { wait } from './clock'
import type { LivePage } from './page'

/** What it needs of the keyboard (`early-keys.ts`). */
export interface KeyDesk {
  readonly window: { readonly frame: FrameLink; hasKeyboardIn(page: LivePage): boolean }
  /** The user is there, or on his way, and the page is ready. */
  isAwaited(page: LivePage): boolean
  /** The press by which he has gone on from there, if he has. */
  leftByTab(page: LivePage): Promise<Press | undefined>
  keysFor(page: LivePage): readonly KeptKey[]
  drop(keys: readonly KeptKey[]): void
  /** Resolves when all documents have told of the keys that were pressed before. */
  untilTold(): Promise<void>
  /** All is told, and nothing waits for the page. */
  settle(): void
}

/** A page that hangs does not answer. */
export const PATIENCE_MS = 1_000

/** A key that was pressed just before the keyboard went on to another page may be heard after it, where it was pressed. */
const ON_THE_WAY_MS = 20

export class Handover {
  /** The page is to have the keyboard, whoever has it now. */
  isDue = false
  /** The last keys that the program has pressed there. */
  pressed: readonly KeptKey[] = []
  /** How many of them have come back: with the first one, all behind it. */
  cameBack = 0
  /** It is being given keyboard and keys. */
  isRunning = false
  #hasNews = false

  constructor(
    private readonly page: LivePage,
    private readonly desk: KeyDesk,
  ) {}

  /** To be called whenever something has changed for the page. */
  serve(isDue: boolean): void {
    this.isDue ||= isDue
    this.#hasNews = true
    if (!this.isRunning) void this.#giveAll()
  }

  async #giveAll(): Promise<void> {
    this.isRunning = true
    try {
      while (this.#hasNews) {
        this.#hasNews = false
        await this.#give().catch(ignoreGone)
      }
    } finally {
      this.isRunning = false
    }
  }

  async #give(): Promise<void> {
    const { page, desk } = this
    const isWaiting = page.keyboard.hears !== 'all' || this.isDue || desk.keysFor(page).length > 0
    if (!isWaiting || !desk.isAwaited(page)) return
    // What is pressed from now on waits behind the others.
    if (page.keyboard.hears !== 'pressed') await Promise.race([page.keyboard.keepKeys(), wait(PATIENCE_MS)])
    // Its field has it as well then.
    const hasKeyboard = desk.window.hasKeyboardIn(page) && (await desk.window.frame.ask('pageHasKeyboard', page.id))
    if (!hasKeyboard) return (await desk.leftByTab(page)) ? undefined : this.#giveKeyboard()
    this.isDue = false
    await wait(ON_THE_WAY_MS)
    await desk.untilTold()
    await this.#giveKeys()
  }

  async #giveKeyboard(): Promise<void> {
    const { page, desk } = this
    if (!desk.isAwaited(page)) return
    const isFree = await desk.window.frame.ask('mayTakeKeys', page.id)
    // If it has got the keyboard, it has told so by then, and nobody takes it for a script of the page.
    if (!isFree) await Promise.race([page.answerSign(), wait(PATIENCE_MS)])
    // The user may have gone on to another.
    if (!desk.isAwaited(page)) return
    // Given by the frame document, the keyboard would belong to nobody on its way.
    if (isFree) {
      await page.keyboard.take()
      this.#hasNews = true
    }
    this.isDue = false
  }

  async #giveKeys(): Promise<void> {
    const { page, desk } = this
    let isWriting = false
    while (desk.isAwaited(page)) {
      // The browser leaves it with nobody now and then, as when another page loads.
      if (page.keyboard.hears === 'none' || !desk.window.hasKeyboardIn(page)) return void (this.#hasNews = true)
      const waiting = desk.keysFor(page)
      const first = nextKey(waiting)
      if (first) {
        // The first letter may open the field for itself and all others, which wait.
        const letters: readonly NextKey[] = isWriting ? nextLetters(waiting) : []
        const next: readonly NextKey[] = letters.length > 0 ? letters : [first]
        await this.#press(next)
        isWriting = next.every(({ key }) => isText(key)) && (isWriting || next.some(({ key }) => isVisible(key)))
      } else if (waiting.length > 0) {
        // An accent waits for its letter.
        return
      } else if (await page.keyboard.letKeysGo()) {
        // Who has gone on meanwhile may have typed what is not told yet.
        if (desk.keysFor(page).length === 0) return desk.isAwaited(page) ? desk.settle() : undefined
        // It was still on its way.
        await page.keyboard.keepKeys()
        // A button of the mouse is still down.
      } else if (desk.keysFor(page).length === 0) await wait(ON_THE_WAY_MS)
    }
  }

  async #press(next: readonly NextKey[]): Promise<void> {
    const { page, desk } = this
    this.pressed = next.flatMap(({ from }) => from)
    this.cameBack = 0
    await Promise.all(next.filter(one => isMeantFor(page, one)).map(({ key }) => page.keyboard.pressAgain(inPage(page, key))))
    // It has told by then what they have opened, and which of them it gives back.
    await page.answerSign()
    desk.drop(next.slice(0, next.length - this.cameBack).flatMap(({ from }) => from))
  }
}

/** Who has clicked meant a document that was there. */
function isMeantFor({ keyboard }: LivePage, { key, from }: NextKey): boolean {
  return 'click' in key ? timeOf(from[0]!) > keyboard.clock.startMs : halfOf(key) === undefined
}

/** A click is kept with its place in the window: the page that was there when it was made may have gone out of sight. */
export function inWindow({ place: { bounds, zoom } }: LivePage, { click }: Click): Click {
  return moved(click, ({ x, y }) => ({ x: x * zoom + (bounds?.x ?? 0), y: y * zoom + (bounds?.y ?? 0) }))
}

function inPage({ place: { bounds, zoom } }: LivePage, key: EarlyKey): EarlyKey {
  if (!('click' in key)) return key
  return moved(key.click, ({ x, y }) => ({ x: (x - (bounds?.x ?? 0)) / zoom, y: (y - (bounds?.y ?? 0)) / zoom }))
}

function moved(click: Click['click'], move: (point: Point) => Point): Click {
  return { click: { ...click, from: move(click.from), to: move(click.to) } }
}
