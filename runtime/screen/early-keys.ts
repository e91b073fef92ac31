// From the moment of a command, keys belong to what it opens. Neither the page where it was given nor any other hears of them until the
// page or dialog that comes can take them. Then it gets them in their order, before whatever is pressed next.
//
// Three keep them: the page that the user leaves, the window's frame document, which has the keyboard in between (`frame/early-keys.ts`),
// and the page that comes, until it has been given the others (`presses/in-page.ts`).

import { AsyncLocalStorage } from 'node:async_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { ignoreGone } from '../protocol'
import type { EarlyKey } from '../presses/press'
import type { LivePage, PageKeys, PageWindow } from './page'
import { isText, isVisible, pressKey } from './press-key'

/** Keys that were pressed in one place. */
interface Typed {
  keys: EarlyKey[]
  /** It may still have to tell of some. The frame document does so at once. */
  readonly page?: LivePage
  /** It has got them all, and gets also one that was still on its way. */
  givenTo?: LivePage
}

/** It opens something. */
interface Command {
  /** What the page that comes gets, in this order. It shares the list. */
  readonly typed: Typed[]
  /** What was typed behind it in the page where it was given. */
  readonly behind: Typed
  readonly from?: LivePage
  /** Carries it out. */
  by?: LivePage
  /** What has come. */
  page?: LivePage
  hasAsked: boolean
  isOver: boolean
  /** Of one that only asks: the keyboard is free again when its dialog has closed, however long the work goes on. */
  end?: () => void
}

/** What is kept for a page, or by it. */
interface KeysOfPage {
  waiting: (readonly Typed[])[]
  own: Typed
  /** The last one that was given there. */
  command?: Command
  /** Those that it has only announced. */
  announced: Command[]
  isGiving: boolean
  /** It opens what the next keys are for, and may take the keyboard by itself before that is there. */
  isOpening: boolean
}

export interface KeysWindow extends PageWindow {
  lastPage: LivePage
  hasKeyboardIn(page: LivePage): boolean
  /** Runs the command that has one of these shortcuts, if it leads away: it is the way out when a page does not come. */
  leaveBy(chords: readonly string[]): boolean
}

/** A page that hangs does not tell of its keys. */
const PATIENCE_MS = 1_000

/** A key that was pressed just before the keyboard went on to another page may be heard after it, where it was pressed. */
const ON_THE_WAY_MS = 20

/** A page that is busy for so long takes no keys in any case. */
const OPENING_MS = 10_000

/** Nobody is to be locked up with a page that does not come. */
const LONG_MS = 2_000

const running = new AsyncLocalStorage<Command>()

export class EarlyKeys implements PageKeys {
  readonly #window: KeysWindow
  readonly #pages = new WeakMap<LivePage, KeysOfPage>()
  readonly #commands = new Set<Command>()
  /** Ends when the first page is named. */
  #beginning: { command: Command; end: () => void } | undefined
  /** Where the user is to write. */
  #wanted: LivePage | undefined
  /** The same page while it is not able to take keys yet. */
  #awaited: LivePage | undefined
  #awaitedSince = 0
  /** What the frame document keeps now. */
  #inWindow: Typed = { keys: [] }
  /** Nobody has been named yet for whom that is. */
  #isFree = true
  #toldByFrame = 0
  #givenToDialog: Promise<void> = Promise.resolve()
  /** Grows with every command and every page that the user is to write in: what was begun for an earlier one ends. */
  #turn = 0

  constructor(window: KeysWindow) {
    this.#window = window
    window.frame.listen('keptKey', (key: EarlyKey, told: number, isLate: boolean) => {
      this.#toldByFrame = told
      if (isLate && this.#isFree) this.#giveLate(this.#window.lastPage, key)
      else if (!this.#leaves(key)) this.#inWindow.keys.push(key)
    })
    // What is typed from now on is for the page in sight, unless a command opens another.
    window.frame.listen('nobodyHasKeyboard', () => {
      if (this.#commands.size === 0) this.#goOn([])
    })
    window.frame.listen('dialogOpened', (isMeant: boolean, told: number) => {
      this.#toldByFrame = told
      // One that has been at work takes keys again, perhaps before the last ones are through.
      this.#givenToDialog = this.#givenToDialog.then(() => this.#giveToDialog(isMeant)).catch(ignoreGone)
    })
    window.frame.listen('dialogsClosed', () => {
      this.#end(({ hasAsked }) => hasAsked)
      if (this.#isFree && this.#inWindow.keys.length > 0) this.#goOn([])
    })
    this.begin()
  }

  /** The frame document is new, and keeps what is typed for the first page that is named, as after a command. */
  begin(): void {
    void this.lead(() => new Promise<void>(end => (this.#beginning = { command: running.getStore()!, end })))
  }

  async lead<Answer>(run: () => Answer | Promise<Answer>, from?: LivePage): Promise<Answer> {
    const announced = from && this.#of(from).announced.shift()
    if (from && !from.place.isVisible) {
      if (this.#of(from).command === announced) this.#of(from).command = undefined
      return run()
    }
    return this.#carryOut(announced ?? this.#newCommand(from), run)
  }

  /** Here and below: one out of sight has no say in where the user writes. */
  leads(page: LivePage): void {
    if (page.place.isVisible) this.#of(page).announced.push(this.#newCommand(page))
  }

  hearCommand(page: LivePage, run: () => void): void {
    const keys = this.#of(page)
    const [command] = keys.announced
    run()
    if (!command || command !== keys.announced[0]) return
    keys.announced.shift()
    if (keys.command === command) keys.command = undefined
    keys.waiting.push(command.typed)
    this.#give(page, true).catch(ignoreGone)
  }

  renewed(page: LivePage): void {
    const keys = this.#of(page)
    if (keys.announced.includes(keys.command!)) keys.command = undefined
    keys.announced = []
  }

  #newCommand(from?: LivePage): Command {
    const behind: Typed = { keys: [], page: from }
    const command: Command = { typed: [behind], behind, from, hasAsked: false, isOver: false }
    if (!from) return command
    const keys = this.#of(from)
    keys.command = command
    if (keys.isGiving) {
      // One of the keys that the page gets now has given it. The others are for what it opens.
      command.typed.unshift(...keys.waiting.flat(), keys.own)
      keys.waiting = []
      keys.own = { keys: [], page: from }
    }
    return command
  }

  async #carryOut<Answer>(command: Command, run: () => Answer | Promise<Answer>): Promise<Answer> {
    command.typed.push(this.#takeWindow())
    this.#commands.add(command)
    this.#awaitedSince = performance.now()
    this.#turn++
    this.#window.tellFrame('keepKeys')
    try {
      return await running.run(command, async () => run())
    } finally {
      command.isOver = true
      this.#commands.delete(command)
      if (!command.page) this.#nothingCame(command)
    }
  }

  async carryOut(page: LivePage, run: () => void, from?: LivePage): Promise<void> {
    await this.lead(async () => {
      running.getStore()!.by = page
      const turn = this.#turn
      const keys = this.#of(page)
      keys.isOpening = true
      // Where a key has given the command, the page keeps the others already.
      if (!from) await Promise.race([page.keepKeys(), wait(PATIENCE_MS)])
      run()
      await Promise.race([page.untilShown(), wait(OPENING_MS)])
      keys.isOpening = false
      // The user may have gone on, or the page is about to ask him something.
      if (turn === this.#turn) this.focus(page)
    }, from)
  }

  willAsk(page: LivePage): void {
    this.hasAsked(page)
    if (!page.place.isVisible) return
    const chosen = [...this.#commands].find(({ by }) => by === page)
    const command = this.#newCommand(page)
    if (chosen) command.typed.unshift(...chosen.typed)
    void this.#carryOut(command, () => new Promise<void>(end => (command.end = end)))
  }

  hasAsked(page: LivePage): void {
    this.#end(({ from }) => from === page)
  }

  focus(page: LivePage): void {
    const given = running.getStore()
    const command = given?.isOver === false ? given : this.#beginning?.command
    const isLed = command !== undefined
    if (isLed) this.#cameTo(page, command)
    this.#beginning?.end()
    this.#beginning = undefined
    this.#window.lastPage = page
    this.#show(page, isLed)
  }

  kept(page: LivePage, key: EarlyKey, { isLed = false, isAtHand = false }): void {
    const keys = this.#of(page)
    // The page may not have heard yet that its user has come back.
    if (keys.command?.isOver && this.#wanted === page) keys.command = undefined
    if (isAtHand) keys.waiting.unshift([{ keys: [key] }])
    else if (isLed && keys.command) this.#follow(keys.command.behind, key)
    else {
      keys.own.keys.push(key)
      if (!isLed) return this.#check(page)
      page.keepsKeys = false
      this.#give(page, false).catch(ignoreGone)
    }
  }

  takes(page: LivePage, isMeant: boolean): void {
    page.takesKeys = true
    // What is pressed from now on is for what the user sees.
    if (!isMeant) takeAll(this.#of(page))
    if (this.#awaited !== page) return this.#check(page)
    this.#awaited = undefined
    this.#give(page, true).catch(ignoreGone)
  }

  /** The page is gone. Whoever is in sight then is told by `focus`. */
  closed(page: LivePage): void {
    if (this.#awaited === page) this.#show(this.#window.lastPage, true)
  }

  /** The page has the keyboard. */
  gained(page: LivePage): void {
    this.#check(page)
  }

  /** The frame document has the keyboard. What it keeps from now on follows what the page has kept. */
  lost(): void {
    const page = this.#wanted
    const keys = page && this.#of(page)
    if (!keys || keys.command || !(keys.isGiving || hasKeys(keys))) return
    keys.waiting.push([keys.own, this.#takeWindow()])
    keys.own = { keys: [], page }
    if (!keys.isGiving) this.#takeFromNobody().catch(ignoreGone)
  }

  #end(isMeant: (command: Command) => boolean): void {
    for (const command of this.#commands) if (isMeant(command)) command.end?.()
  }

  #of(page: LivePage): KeysOfPage {
    let keys = this.#pages.get(page)
    if (!keys) {
      const own = { keys: [], page }
      this.#pages.set(page, (keys = { waiting: [], own, announced: [], isGiving: false, isOpening: false }))
    }
    return keys
  }

  #follow(typed: Typed, key: EarlyKey): void {
    if (typed.givenTo) this.#giveLate(typed.givenTo, key)
    else typed.keys.push(key)
  }

  /** It was still on its way when the page had got all others. */
  #giveLate(page: LivePage, key: EarlyKey): void {
    const { waiting, command } = this.#of(page)
    waiting.push([{ keys: [key] }])
    // Where he has gone on, it waits until he comes back.
    if (page.place.isVisible && command?.isOver !== false) this.#give(page, true).catch(ignoreGone)
  }

  /** In good time such a shortcut waits for its turn: what was typed before it is for the page that comes. */
  #leaves(key: EarlyKey): boolean {
    const hasNothingCome = [...this.#commands].some(command => !command.page && command !== this.#beginning?.command)
    const isLate = (this.#awaited || hasNothingCome) && performance.now() - this.#awaitedSince > LONG_MS
    return isLate && 'chords' in key && this.#window.leaveBy(key.chords)
  }

  #takeWindow(): Typed {
    // Keys may come a moment before the command that they follow.
    if (!this.#isFree) this.#inWindow = { keys: [] }
    this.#isFree = false
    return this.#inWindow
  }

  /** Of several pages the last one is in sight. */
  #cameTo(page: LivePage, command: Command): void {
    if (command.page) {
      const before = this.#of(command.page)
      before.waiting = before.waiting.filter(typed => typed !== command.typed)
    }
    command.page = page
    this.#of(page).waiting.push(command.typed)
    if (command.from === page) this.#of(page).command = undefined
  }

  /** The user goes on where he was. What he has typed since a dialog is for that page, and else for nobody. */
  #nothingCame(command: Command): void {
    const { from, typed, hasAsked } = command
    if (from && this.#of(from).command === command) this.#of(from).command = undefined
    if (this.#commands.size > 0) return
    this.#goOn(hasAsked ? typed : [])
  }

  #goOn(typed: readonly Typed[]): void {
    const page = this.#awaited ?? this.#window.lastPage
    this.#of(page).waiting.push([...typed, this.#takeWindow()])
    this.#show(page, true)
  }

  #show(page: LivePage, isLed: boolean): void {
    this.#turn++
    this.#wanted = page
    this.#awaited = page.takesKeys ? undefined : page
    this.#awaitedSince = performance.now()
    if (this.#awaited) {
      if (!isLed) this.#of(page).waiting.push([this.#takeWindow()])
      this.#window.tellFrame('keepKeys')
    } else if (isLed || page.keepsKeys) this.#give(page, false).catch(ignoreGone)
    else this.#window.tellFrame('focusPage', page.id)
  }

  /** `isLate`: the user may have gone on to a menu, or to something beside the page. */
  async #give(page: LivePage, isLate: boolean): Promise<void> {
    const turn = this.#turn
    // What is pressed from now on waits behind the others.
    if (!page.keepsKeys) await Promise.race([page.keepKeys(), wait(PATIENCE_MS)])
    await this.#untilTold(this.#of(page).waiting)
    const isFree = await this.#window.frame.ask('mayTakeKeys', page.id)
    if (turn !== this.#turn) return
    // Given by the frame document, the keyboard would belong to nobody on its way.
    if (isFree) await page.takeKeyboard()
    else if (!isLate) await this.#window.frame.ask('focusPage', page.id)
    this.#check(page)
  }

  #check(page: LivePage): void {
    const keys = this.#of(page)
    // One out of sight that takes the keyboard by script loses it again.
    const isReady = page.takesKeys && page.place.isVisible && this.#window.hasKeyboardIn(page)
    if (!isReady || !page.keepsKeys || keys.isGiving || keys.isOpening) return
    keys.isGiving = true
    this.#pressAgain(page, keys)
      .catch(ignoreGone)
      .finally(() => (keys.isGiving = false))
  }

  async #pressAgain(page: LivePage, keys: KeysOfPage): Promise<void> {
    // The page's field has it as well then.
    await this.#window.frame.ask('pageHasKeyboard', page.id)
    if (hasKeys(keys)) {
      await wait(ON_THE_WAY_MS)
      await this.#untilTold(keys.waiting)
    }
    let isWriting = false
    while (page.takesKeys) {
      if (hasKeys(keys) && !this.#window.hasKeyboardIn(page)) {
        // It goes on when the page has it again, which may be at once: nothing is to be awaited here.
        this.#takeFromNobody().catch(ignoreGone)
        return
      }
      const text = isWriting ? takeText(keys) : []
      const next: EarlyKey[] = text.length > 0 ? text : [takeNext(keys) ?? []].flat()
      if (next.length > 0) {
        const { command } = keys
        const isTyped = next.every(isText)
        const areLast = isTyped && !hasKeys(keys)
        await Promise.all([...next.map(key => page.pressAgain(key)), areLast && page.letKeysGoBehind()])
        // The first letter may open the field for itself and all others. The page has said so by then, and these wait.
        if (isTyped && !isWriting) await page.answerSign()
        isWriting = isTyped && (isWriting || next.some(isVisible))
        const hasLedAway = keys.command !== undefined && keys.command !== command
        if (hasLedAway) return
      } else if ((await page.letKeysGo()) && !page.keepsKeys) {
        if (!hasKeys(keys)) return this.#hasGot(page, keys)
        // It was still on its way.
        await page.keepKeys()
      }
    }
  }

  /** Where the browser leaves it now and then, as when another page loads. */
  async #takeFromNobody(): Promise<void> {
    if (await this.#window.frame.ask('hasNobodyKeyboard')) this.#goOn([])
  }

  #hasGot(page: LivePage, keys: KeysOfPage): void {
    const typed = keys.waiting.flat()
    for (const place of typed) place.givenTo = page
    if (typed.includes(this.#inWindow)) this.#isFree = true
    keys.waiting = []
  }

  /** It belongs to the command that was given last, which may go on afterwards. Without one, the keys go on waiting for their page. */
  async #giveToDialog(isMeant: boolean): Promise<void> {
    const { frame } = this.#window
    const command = [...this.#commands].findLast(({ page }) => page === undefined)
    const keys = { waiting: [command?.typed ?? (this.#isFree ? [this.#inWindow] : [])], own: { keys: [] } }
    if (command) command.hasAsked = true
    await this.#untilTold(keys.waiting)
    if (!isMeant) takeAll(keys)
    // What follows the key that closes it is for whatever the command opens.
    while (await frame.ask('isForDialog')) {
      const next = takeNext(keys)
      if (next) await pressKey(frame.session, next)
      else await frame.ask('letKeysGo', this.#toldByFrame)
    }
  }

  /** Whatever was pressed elsewhere has been told by then. */
  async #untilTold(waiting: KeysOfPage['waiting']): Promise<void> {
    const pages = waiting.flat().flatMap(({ page }) => (page && !page.isDestroyed ? [page] : []))
    const signs = [this.#window.frame.ask('sign'), ...pages.map(page => page.answerSign())]
    await Promise.race([Promise.allSettled(signs), wait(PATIENCE_MS)])
  }
}

type Waiting = Pick<KeysOfPage, 'waiting' | 'own'>

function hasKeys({ waiting, own }: Waiting): boolean {
  return [...waiting.flat(), own].some(({ keys }) => keys.length > 0)
}

function takeNext({ waiting, own }: Waiting): EarlyKey | undefined {
  return [...waiting.flat(), own].find(({ keys }) => keys.length > 0)?.keys.shift()
}

/** The letters that come next. They need not wait for each other. */
function takeText({ waiting, own }: Waiting): EarlyKey[] {
  const text: EarlyKey[] = []
  for (const { keys } of [...waiting.flat(), own]) {
    while (keys.length > 0 && isText(keys[0]!)) text.push(keys.shift()!)
    if (keys.length > 0) break
  }
  return text
}

function takeAll({ waiting, own }: Waiting): EarlyKey[] {
  return [...waiting.flat(), own].flatMap(({ keys }) => keys.splice(0))
}
