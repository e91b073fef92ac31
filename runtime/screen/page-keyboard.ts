// The keyboard of one page: which keys its document hears by itself, which ones it gets from here, and whether somebody writes there.

import { learnAccent } from '../keyboard/next-key'
import { isText, pressKey, textOf } from '../keyboard/press-key'
import { activityOf } from '../page-keys'
import type { Heard } from '../presses/heard'
import type { AboutKeys, FromPresses } from '../presses/in-page'
import type { EarlyKey } from '../presses/press'
import { type Session, ignoreGone } from '../protocol'
import { readClock } from './clock'

/** The name of the binding and of the world of `presses/in-page.ts`. */
const PRESS = 'tellPress'

/** As long as browsers let a page do more after it. */
const PRESS_LASTS_MS = 5_000

/** Whoever stops for longer has come to an end. */
const WRITING_PAUSE_MS = 5_000

/** Long enough to see what comes into sight before the next letter. */
const REST_MS = 1_000

/** What the window has to know (`early-keys.ts`). `renewed`: another document has come into the page. */
export type KeyNews = Exclude<AboutKeys, { kind: 'keeps' | 'left' }> | { kind: 'came'; at: number } | { kind: 'renewed' }

/** What it needs of its page. */
export interface KeyboardPage {
  readonly frameId: string | undefined
  readonly interruptions: { forget(): void }
  answerSign(): Promise<void>
  untilTaken(press: () => Promise<unknown>): Promise<void>
  tellWindow(news: KeyNews): void
}

export class PageKeyboard {
  /** When the page's document began (`clock.ts`). */
  clock = { startMs: 0 }
  /** The page's document is there. */
  takesKeys = false
  /** What the document hears of keys, as far as it has told. */
  hears: Heard = 'pressed'
  #session: Session | undefined
  #context: number | undefined
  /** How much the present document has told of keys. */
  #told = 0
  #pressedAt = -Infinity
  #writtenAt = -Infinity

  constructor(private readonly page: KeyboardPage) {}

  /** `presses` is the script that hears them in each document of the page. */
  async attach(session: Session, presses: string): Promise<void> {
    this.#session = session
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name === PRESS && context.auxData?.frameId === this.page.frameId) this.#renew(session, context.id)
    })
    session.on('Runtime.bindingCalled', ({ name, executionContextId, payload }) => {
      if (name !== PRESS) return
      if (payload === '') this.#pressed()
      else if (executionContextId === this.#context) this.#hear(JSON.parse(payload) as FromPresses)
    })
    await Promise.all([
      session.send('Runtime.addBinding', { name: PRESS, executionContextName: PRESS }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: presses, worldName: PRESS }),
    ])
  }

  #renew(session: Session, context: number): void {
    this.#context = context
    this.#told = 0
    const clock = (this.clock = { startMs: 0 })
    readClock(session).then(({ startMs }) => (clock.startMs = startMs), ignoreGone)
    this.page.tellWindow({ kind: 'renewed' })
    this.takeNone()
  }

  /** The document is gone, or not there yet. */
  takeNone(): void {
    this.takesKeys = false
    this.hears = 'pressed'
  }

  // ---- Called by whoever gives the keyboard to pages

  async take(): Promise<void> {
    await this.#ask('focus()')
  }

  async keepKeys(): Promise<void> {
    this.hears = 'pressed'
    await this.#ask(`keepKeys(${this.#told})`)
  }

  /** False when more keys were pressed meanwhile. */
  async letKeysGo(): Promise<boolean> {
    // At once: what the document tells after its answer may be heard before that is.
    this.hears = 'all'
    const areGone = (await this.#ask(`letKeysGo(${this.#told})`)) !== false
    if (!areGone && this.hears === 'all') this.hears = 'pressed'
    return areGone
  }

  /** When its user has left it by the Tab key, if he has: 0 when the program has pressed that for him. */
  async leftByTab(): Promise<number | undefined> {
    return (await this.#ask('leftByTab()')) as number | undefined
  }

  /** Reaches no other page, whoever has the keyboard by now. */
  async pressAgain(key: EarlyKey, command?: string): Promise<void> {
    this.#does(activityOf(textOf(key)))
    await this.page.untilTaken(async () => {
      await pressKey(this.#session!, key, command)
      // It can come later than the browser's answer.
      if (!isText(key)) await this.page.answerSign()
    })
  }

  /** Resolves when the page has taken all keys that were on their way to it: this one comes behind them, and means nothing. */
  async untilKeysTaken(): Promise<void> {
    await this.#session?.send('Input.dispatchKeyEvent', { type: 'keyUp' }).catch(ignoreGone)
  }

  /** Nothing when the page is gone. */
  async #ask(expression: string): Promise<unknown> {
    const answer = await this.#session
      ?.send('Runtime.evaluate', { expression, contextId: this.#context, userGesture: true })
      .catch(ignoreGone)
    return answer?.result.value as unknown
  }

  // ---- What the document tells

  #hear(told: FromPresses): void {
    if ('hears' in told) {
      this.#told++
      this.hears = told.hears
      if (told.message.kind === 'keeps') this.takeNone()
      else if (told.message.kind !== 'left') this.page.tellWindow(told.message)
    } else if (told.kind === 'accent') learnAccent(told.accent)
    else {
      this.#does(told.kind === 'writes' ? 'writes' : 'acts')
      if (told.kind === 'came') this.page.tellWindow(told)
    }
  }

  // ---- What the user does there

  #pressed(): void {
    this.#pressedAt = performance.now()
    this.page.interruptions.forget()
  }

  #does(activity: ReturnType<typeof activityOf>): void {
    if (activity) this.#writtenAt = activity === 'writes' ? performance.now() : -Infinity
  }

  /** In a menu or dialog he asks for something. */
  restNow(): void {
    this.#writtenAt = -Infinity
  }

  takePress(): boolean {
    const isRecent = performance.now() - this.#pressedAt < PRESS_LASTS_MS
    this.#pressedAt = -Infinity
    return isRecent
  }

  get isWrittenWith(): boolean {
    return performance.now() - this.#writtenAt < WRITING_PAUSE_MS
  }

  /** How long it takes at least until whoever writes has come to a rest; 0 when nobody does. */
  get restsInMs(): number {
    return Math.max(0, this.#writtenAt + REST_MS - performance.now())
  }
}
