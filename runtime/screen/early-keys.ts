// Tells the record of a window's keyboard (`keyboard/state.ts`) what happens, and does what follows: it has pages and the frame document hold
// what is typed, and presses that again where it belongs.

import { AsyncLocalStorage } from 'node:async_hooks'
import { halfOf, isWhole, learnKeyboard, nextKey } from '../keyboard/next-key'
import { PressClock } from '../keyboard/press-clock'
import { isText, pressKey } from '../keyboard/press-key'
import {
  type Keyboard,
  type KeptKey,
  type News,
  type Press,
  type Visit,
  hear,
  justAfter,
  keysFor,
  later,
  placeOf,
  settled,
  timeOf,
  without,
} from '../keyboard/state'
import type { EarlyKey } from '../presses/press'
import { ignoreGone } from '../protocol'
import { readClock, wait } from './clock'
import type { OpenFrameLink } from './frame-link'
import { Handover, type KeyDesk, PATIENCE_MS, inWindow } from './hand-over'
import type { LivePage, PageKeys, PageWindow } from './page'

export interface KeysWindow extends PageWindow {
  readonly frame: OpenFrameLink
  lastPage: LivePage
  hasKeyboardIn(page: LivePage): boolean
  /** Whether one of these is the shortcut of a command that opens something else. */
  leadsAway(chords: readonly string[]): boolean
  /** Runs the command that has one of these shortcuts, if it leads away: it is the way out when a page does not come. */
  leaveBy(chords: readonly string[]): boolean
}

/** An accent waits for its letter. */
const LETTER_CHECK_MS = 20

/** Nobody answers sooner to what he sees. Whoever has not paused for so long goes on as he had meant to. */
const UNSEEN_MS = 200

/** Whoever carries out a command in a page waits so long for what comes of it, and then writes on in the page. */
const CARRYING_OUT_MS = 10_000

/** Whoever has waited so long for a page may leave it by another command, and one that nobody carries out by then is none. */
const COMING_MS = 2_000

/** The command at work, until it is over. */
const running = new AsyncLocalStorage<{ id: number | undefined }>()

export class EarlyKeys implements PageKeys, KeyDesk {
  #keyboard: Keyboard<LivePage> = { visits: [], keys: [] }
  #lastId = 0
  readonly #clock = new PressClock()
  /** Until the first page is named. */
  #beginning: number | undefined
  /** When the user went where he is. */
  #goneAt = 0
  readonly #handovers = new WeakMap<LivePage, Handover>()
  #frame = { startMs: 0, told: 0 }
  /** The last key that the program has pressed there. An accent and its letter are two. */
  #pressedInFrame: readonly KeptKey[] = []
  /** What has opened the last dialog. `unreadUntil`: then a message came that nobody had seen, and what was typed before is not for it. */
  #asking: { id: number; unreadUntil?: Press } | undefined
  #givenToDialog: Promise<void> = Promise.resolve()

  constructor(readonly window: KeysWindow) {
    const { frame } = window
    frame.listen('keptKey', (key: EarlyKey, at: number, told: number) => {
      this.#frame.told = told
      if (!this.#leaves(key)) this.#keep({ key, at, heardBy: this.#frame })
    })
    frame.listen('keyboard', learnKeyboard)
    frame.listen('leads', (at: number) => {
      const id = this.#go({ isAnnounced: true }, at ? { at, heardBy: this.#frame } : justAfter(this.#pressedInFrame[0]))
      // The program may not know the command any more.
      void wait(COMING_MS).then(() => this.#forget(id))
    })
    frame.listen('dialogOpened', (isMeant: boolean, at: number, told: number) => {
      this.#frame.told = told
      const { page, id: called } = this.#place
      const press = { at, heardBy: this.#frame }
      const id = page ? this.#go({ onlyAsks: true }, press) : called
      const known = this.#asking?.id === id ? this.#asking.unreadUntil : undefined
      this.#asking = { id, unreadUntil: isMeant ? known : press }
      this.#hear({ kind: 'asks', id })
    })
    frame.listen('dialogsClosed', () => this.#endAsking(({ hasAsked }) => hasAsked === true))
    frame.listen('keyboardFree', () => this.#giveBack())
    this.begin()
  }

  /** The frame document is new, and keeps what is typed for the first page that is named, as after a command. */
  begin(): void {
    const { frame } = this.window
    const clock = (this.#frame = { startMs: 0, told: 0 })
    const set = ({ startMs, nowMs }: Awaited<ReturnType<typeof readClock>>): void => {
      clock.startMs = startMs
      this.#clock.set(nowMs)
    }
    frame.ready.then(() => readClock(frame.session)).then(set, ignoreGone)
    const id = (this.#beginning = ++this.#lastId)
    const { visits, keys } = this.#keyboard
    this.#keyboard = { visits: [...visits, { id, since: this.#clock.now() }], keys }
  }

  // ---- What happens

  async lead<Answer>(run: () => Answer | Promise<Answer>, from?: LivePage): Promise<Answer> {
    const announced = this.#announcedIn(from)
    // Here and below: a page out of sight has no say in where the user writes.
    if (announced === undefined && from?.place.isVisible === false) return run()
    const id = announced ?? this.#go({ from })
    this.#hear({ kind: 'begins', id, from })
    const command: { id: number | undefined } = { id }
    try {
      return await running.run(command, async () => run())
    } finally {
      command.id = undefined
      this.#end(id)
    }
  }

  leads(page: LivePage, at?: number): void {
    if (page.place.isVisible) this.#go({ from: page, isAnnounced: true }, this.#pressOf(page, at))
  }

  hearCommand(page: LivePage, run: () => void): void {
    const announced = this.#announcedIn(page)
    run()
    this.#forget(announced)
  }

  async carryOut(page: LivePage, run: () => void, from?: LivePage): Promise<void> {
    const show = async (): Promise<void> => {
      const id = running.getStore()!.id!
      this.#hear({ kind: 'begins', id, from: page })
      // Where a key has given the command, the page keeps the others already.
      if (!from) await Promise.race([page.keyboard.keepKeys(), wait(PATIENCE_MS)])
      run()
      await Promise.race([page.untilShown(), wait(CARRYING_OUT_MS)])
      // The user may have gone on, or the page is about to ask him something.
      if (this.#place.id === id) this.focus(page)
    }
    await this.lead(show, from)
  }

  willAsk(page: LivePage, at?: number): void {
    if (page.place.isVisible) this.#go({ from: page, onlyAsks: true }, this.#pressOf(page, at))
  }

  hasAsked(page: LivePage): void {
    this.#endAsking(({ from }) => from === page)
  }

  focus(page: LivePage): void {
    // Whoever opens it may not know yet that its user has closed it.
    if (page.isDestroyed) return
    this.window.lastPage = page
    this.#goneAt = performance.now()
    this.#handoverTo(page).isDue = true
    const openers = [running.getStore()?.id, this.#beginning].filter(id => id !== undefined)
    for (const id of openers) this.#hear({ kind: 'opens', id, page })
    this.#beginning = undefined
    const { page: called } = this.#place
    // He may have given the next command before this one was carried out.
    const hasGoneOn = openers.length > 0 && !called
    if (called === page || hasGoneOn) this.#hear({ kind: 'changes' })
    else this.#go({ page })
  }

  hasKeysFor(page: LivePage): boolean {
    // The command that asks for it may have come by the key that is being pressed.
    const { pressed } = this.#handoverTo(page)
    const keys = this.keysFor(page)
    // An accent may never get its letter.
    return nextKey(keys) !== undefined && keys.some(({ key }) => isText(key) || !pressed.some(one => one.key === key))
  }

  kept(page: LivePage, key: EarlyKey, at?: number): void {
    if (at !== undefined) return this.#keep({ key: this.#placed(page, key, at), at, heardBy: page.keyboard.clock })
    const { hasAsked, page: called } = this.#place
    if (hasAsked && !called) {
      // It was for a dialog, from which the page has taken the keyboard by script.
      this.#keyboard = { ...this.#keyboard, keys: [...this.#pressedInFrame, ...this.#keyboard.keys] }
      this.#hear({ kind: 'changes' })
    } else this.#handoverTo(page).cameBack++
  }

  /** A click comes where the user is going if he cannot have seen that he is still here, and else where he has clicked. */
  #placed(page: LivePage, key: EarlyKey, at: number): EarlyKey {
    if (!('click' in key)) return key
    const restMs = timeOf({ at, heardBy: page.keyboard.clock }) - timeOf(this.#clock.last)
    if (this.#place.from !== page || restMs > UNSEEN_MS) this.came(page, at)
    return inWindow(page, key)
  }

  came(page: LivePage, at: number): void {
    const { page: before } = this.#place
    if (before === page) return
    this.#go({ page }, { at, heardBy: page.keyboard.clock })
    // The browser may have given it the keyboard first, and then the other one, as the program had asked before the click.
    if (before && this.#handoverTo(before).isRunning) void this.#follow(before, page)
  }

  takes(page: LivePage, isMeant: boolean): void {
    page.keyboard.takesKeys = true
    if (!isMeant) {
      // What is pressed from now on is for what the user sees. A click, or a command that leads away, such as closing it, he has meant all the
      // same.
      const keys = this.keysFor(page)
      const wayOut = keys.findIndex(({ key }) => 'click' in key || ('chords' in key && this.window.leadsAway(key.chords)))
      this.drop(wayOut < 0 ? keys : keys.slice(0, wayOut))
    }
    this.#hear({ kind: 'changes' })
  }

  /** Another document has come into the page. */
  renewed(page: LivePage): void {
    for (const { id, from } of this.#keyboard.visits) if (from === page) this.#forget(id)
    this.hasAsked(page)
  }

  /** The page is gone. Whoever is in sight then is told by `focus`. */
  closed(page: LivePage): void {
    this.renewed(page)
    this.drop(this.keysFor(page))
    if (this.#place.page === page) this.focus(this.window.lastPage)
  }

  /** The page has the keyboard. */
  gained(page: LivePage): void {
    // A busy page may tell of it when the user has long gone on to another, and get no more keys.
    if (!page.place.isVisible) return
    const { page: called } = this.#place
    if (called?.keyboard.takesKeys && called !== page) return void this.#follow(page, called)
    this.window.lastPage = page
    this.#hear({ kind: 'changes' })
  }

  /** The frame document has the keyboard, where the browser leaves it now and then. */
  lost(): void {
    this.#hear({ kind: 'changes' })
  }

  // ---- What follows

  get #place(): Visit<LivePage> {
    return placeOf(this.#keyboard)
  }

  #hear(news: News<LivePage>): void {
    const { keyboard, orders } = hear(this.#keyboard, news)
    this.#keyboard = keyboard
    for (const order of orders) {
      if (order.do === 'keep') this.window.tellFrame('keepKeys')
      else if (order.do === 'fill') this.#serveDialog()
      else this.#handoverTo(order.page).serve(order.isDue)
    }
  }

  /** Without a press the program leads him there. */
  #go(visit: Omit<Visit<LivePage>, 'id' | 'since'>, press?: Press): number {
    const id = ++this.#lastId
    this.#goneAt = performance.now()
    if (press) this.#clock.hear(press)
    this.#hear({ kind: 'goes', visit: { id, since: press ?? this.#clock.now(), ...visit } })
    return id
  }

  /**
   * By the Tab key, or by a click, which tells of itself. Pages take it by script, too, when nobody is given keys. But where he has given the
   * command that led him here, a busy browser may give the keyboard back.
   */
  async #follow(page: LivePage, before: LivePage): Promise<void> {
    const place = this.#place
    const isGiven = [before, page].some(one => this.#handoverTo(one).isRunning)
    const mayTake = !isGiven && place.from !== page
    const press = await this.leftByTab(before, place)
    // He may have gone on since: what he has typed between the two is for this page all the same.
    if (press) this.#go({ page }, press)
    else if (this.#place.id === place.id) {
      if (!mayTake) return this.#giveBack()
      this.#go({ page })
    }
    if (this.#place.page === page) this.window.lastPage = page
  }

  #giveBack(): void {
    const { page } = this.#place
    if (page) this.#handoverTo(page).serve(true)
  }

  #keep(kept: KeptKey): void {
    this.#clock.hear(kept)
    if (isWhole(kept.key)) this.#hear({ kind: 'key', key: kept })
  }

  /**
   * A page tells when it has heard its last press, or nothing when the program has pressed that. Its user may have come there since, and what
   * he has chosen in a menu is carried out without any press in the page.
   */
  #pressOf(page: LivePage, at: number | undefined): Press | undefined {
    const press = at === undefined ? justAfter(this.#handoverTo(page).pressed[0]) : { at, heardBy: page.keyboard.clock }
    const visit = this.#keyboard.visits.findLast(one => (one.page ?? one.from) === page)
    return visit ? later(visit.until ?? visit.since, press) : press
  }

  /** In good time such a shortcut waits for its turn: what was typed before it is for the page that comes. */
  #leaves(key: EarlyKey): boolean {
    const { id, page, hasAsked } = this.#place
    const isComing = page ? !page.keyboard.takesKeys : id !== this.#beginning && !hasAsked
    const isLate = isComing && performance.now() - this.#goneAt > COMING_MS
    return isLate && 'chords' in key && this.window.leaveBy(key.chords)
  }

  /** The command that was given there first, of those that nobody carries out yet. */
  #announcedIn(page: LivePage | undefined): number | undefined {
    return this.#keyboard.visits.find(({ from, isAnnounced }) => isAnnounced && from === page)?.id
  }

  #end(id: number, isUnknown?: boolean): void {
    this.#hear({ kind: 'ends', id, at: this.#clock.now(), isUnknown })
  }

  /** If nobody carries it out, what was typed after it is for the page. */
  #forget(announced: number | undefined): void {
    const visit = this.#keyboard.visits.find(({ id }) => id === announced)
    if (visit?.isAnnounced) this.#end(visit.id, true)
  }

  #endAsking(isMeant: (visit: Visit<LivePage>) => boolean): void {
    for (const visit of this.#keyboard.visits) if (visit.onlyAsks && isMeant(visit)) this.#end(visit.id)
  }

  #handoverTo(page: LivePage): Handover {
    let handover = this.#handovers.get(page)
    if (!handover) this.#handovers.set(page, (handover = new Handover(page, this)))
    return handover
  }

  // ---- What a page needs while it gets its keys

  isAwaited(page: LivePage): boolean {
    return this.#place.page === page && page.keyboard.takesKeys && page.place.isVisible
  }

  async leftByTab(page: LivePage, { since } = this.#place): Promise<Press | undefined> {
    const at = await page.keyboard.leftByTab()
    if (at === undefined) return undefined
    const press = at > 0 ? { at, heardBy: page.keyboard.clock } : this.#handoverTo(page).pressed.at(-1)
    return press && timeOf(press) >= timeOf(since) ? press : undefined
  }

  keysFor(page: LivePage): readonly KeptKey[] {
    return keysFor(this.#keyboard, visit => visit.page === page)
  }

  drop(keys: readonly KeptKey[]): void {
    this.#keyboard = without(this.#keyboard, keys)
  }

  settle(): void {
    this.#keyboard = settled(this.#keyboard)
  }

  // ---- A dialog gets what was typed before it came

  /** One that has been at work takes keys again, perhaps before the last ones are through. */
  #serveDialog(): void {
    this.#givenToDialog = this.#givenToDialog.then(() => this.#giveToDialog()).catch(ignoreGone)
  }

  async #giveToDialog(): Promise<void> {
    const { frame } = this.window
    const asking = this.#asking!
    await this.untilTold()
    const waiting = (): KeptKey[] => keysFor(this.#keyboard, ({ id }) => id === asking.id)
    const { unreadUntil } = asking
    if (unreadUntil) this.drop(waiting().filter(key => timeOf(key) < timeOf(unreadUntil)))
    // A page that hangs does not tell that it has lost the keyboard.
    const patienceEnds = performance.now() + PATIENCE_MS
    // What follows the key that closes it is for whatever the command opens.
    while ((await frame.ask('isForDialog')) && asking === this.#asking) {
      const next = nextKey(waiting())
      const isHeard = !this.#hasPageBelowKeyboard() || performance.now() > patienceEnds
      if (isHeard && next) {
        this.drop(next.from)
        this.#pressedInFrame = next.from
        // The browser never answers for a key whose end comes to a page that goes.
        if (!('click' in next.key) && halfOf(next.key) === undefined)
          await Promise.race([pressKey(frame.session, next.key), wait(PATIENCE_MS)])
        // It has told by then that the key has come to it.
        await Promise.race([this.window.lastPage.answerSign().catch(ignoreGone), wait(patienceEnds - performance.now())])
      } else if (isHeard && waiting().length === 0) await frame.ask('letKeysGo', this.#frame.told)
      else await wait(LETTER_CHECK_MS)
    }
  }

  /** It got that when the dialog was about to come, which takes it back. */
  #hasPageBelowKeyboard(): boolean {
    const { lastPage } = this.window
    return lastPage.place.dialogTitle === undefined && this.window.hasKeyboardIn(lastPage)
  }

  /** Whatever was pressed elsewhere has been told by then. */
  async untilTold(): Promise<void> {
    const pages = new Set(this.#keyboard.visits.flatMap(({ from, page }) => [from, page]))
    const signs = [...pages].map(page => page?.isDestroyed === false && page.answerSign())
    await Promise.race([Promise.allSettled([this.window.frame.ask('sign'), ...signs]), wait(PATIENCE_MS)])
  }
}
