// From the moment of a command, keys belong to what it opens. Neither the page where it was given nor any other hears of them until the
// page or dialog that comes can take them.
//
// Whoever has the keyboard meanwhile keeps them: the page that the user leaves, the window's frame document (`frame/early-keys.ts`), and the
// page that comes (`presses/in-page.ts`). Here they wait in one line for the command or the page that he has called last. Only when a page
// has got all of its line does it hear him itself.

import { AsyncLocalStorage } from 'node:async_hooks'
import { ignoreGone } from '../protocol'
import type { EarlyKey } from '../presses/press'
import { readStartMs, wait } from './clock'
import type { OpenFrameLink } from './frame-link'
import { KeyLine, type KeptKey, learnKeyboard } from './key-line'
import type { LivePage, PageKeys, PageWindow } from './page'
import { isText, isVisible, pressKey } from './press-key'

/** It opens something. */
class Command extends KeyLine {
  /** Carries it out. */
  by?: LivePage
  /** What has come. */
  page?: LivePage
  /** A dialog has come. */
  hasAsked = false
  /** It has something to be chosen or filled in. */
  isMeant = false
  /** It is over with its dialog, however long the work goes on. */
  onlyAsks = false
  isOver = false

  readonly from: LivePage | undefined

  constructor(from?: LivePage) {
    super()
    this.from = from
    if (from) this.tellers.add(from)
  }
}

class LineOfPage extends KeyLine {
  /** Given there, and not carried out yet. */
  readonly announced: Command[] = []
  /** It is to have the keyboard, whoever has it now. */
  isDue = false
  /** It opens what the next keys are for, and may take the keyboard by itself before that is there. */
  isOpening = false
  isServed = false
  hasNews = false
  /** The page has given a key back. */
  hasComeBack = false
}

export interface KeysWindow extends PageWindow {
  readonly frame: OpenFrameLink
  lastPage: LivePage
  hasKeyboardIn(page: LivePage): boolean
  /** Whether one of these is the shortcut of a command that opens something else. */
  leadsAway(chords: readonly string[]): boolean
  /** Runs the command that has one of these shortcuts, if it leads away: it is the way out when a page does not come. */
  leaveBy(chords: readonly string[]): boolean
}

/** A page that hangs does not tell of its keys. */
const PATIENCE_MS = 1_000

/** A key that was pressed just before the keyboard went on to another page may be heard after it, where it was pressed. */
const ON_THE_WAY_MS = 20

/** By then a press of the mouse has given the keyboard to the page where it was. */
const PRESS_MS = 150

/** A page that is busy for so long takes no keys in any case. */
const OPENING_MS = 10_000

/** Nobody is to be locked up with a page that does not come. */
const LONG_MS = 2_000

const running = new AsyncLocalStorage<Command>()

export class EarlyKeys implements PageKeys {
  readonly #window: KeysWindow
  readonly #lines = new WeakMap<LivePage, LineOfPage>()
  /** Those that he has given since he was in a page, and that have opened nothing yet. */
  readonly #commands = new Set<Command>()
  /** The last one that the user has given, or the page where he is to write. */
  #called: Command | LivePage
  #calledAt = 0
  /** Where the command was given that has called the last page, as by a press on its tab. */
  #calledIn: LivePage | undefined
  /** Until the first page is named. */
  #beginning: Command | undefined
  /** Given in the frame document, and not carried out yet. */
  readonly #announced: Command[] = []
  readonly #frame = { startMs: 0, told: 0 }
  #givenToDialog: Promise<void> = Promise.resolve()

  constructor(window: KeysWindow) {
    this.#window = window
    this.#called = window.lastPage
    const { frame } = window
    frame.listen('keptKey', (key: EarlyKey, at: number, told: number) => {
      this.#frame.told = told
      if (!this.#leaves(key)) this.#keep({ key, at, heardBy: this.#frame }, this.#receiver)
    })
    frame.listen('keyboard', learnKeyboard)
    frame.listen('leads', () => {
      const command = this.#newCommand()
      this.#announced.push(command)
      // The program may not know it any more.
      void wait(LONG_MS).then(() => this.#forget(this.#announced, command))
    })
    frame.listen('dialogOpened', (isMeant: boolean) => {
      const command = this.#called instanceof Command ? this.#called : this.#newCommand({ onlyAsks: true })
      command.hasAsked = true
      command.isMeant = isMeant
      this.#serveDialog(command)
    })
    frame.listen('dialogsClosed', (isKeyboardFree: boolean) => {
      this.#endAsking(({ hasAsked }) => hasAsked)
      if (isKeyboardFree && !(this.#called instanceof Command)) this.#call(this.#window.lastPage, true)
    })
    this.begin()
  }

  /** The frame document is new, and keeps what is typed for the first page that is named, as after a command. */
  begin(): void {
    this.#beginning = this.#newCommand()
    const { frame } = this.#window
    frame.ready.then(() => readStartMs(frame.session)).then(startMs => (this.#frame.startMs = startMs), ignoreGone)
  }

  async lead<Answer>(run: () => Answer | Promise<Answer>, from?: LivePage): Promise<Answer> {
    const announced = (from ? this.#of(from).announced : this.#announced).shift()
    if (from && !from.place.isVisible) {
      if (announced) this.#end(announced)
      return run()
    }
    const command = announced ?? this.#newCommand({ from })
    this.#commands.add(command)
    this.#setCalled(command)
    this.#window.tellFrame('keepKeys')
    try {
      return await running.run(command, async () => run())
    } finally {
      command.isOver = true
      this.#end(command)
    }
  }

  /** Here and below: one out of sight has no say in where the user writes. */
  leads(page: LivePage, isPressed: boolean): void {
    if (page.place.isVisible) this.#of(page).announced.push(this.#newCommand({ from: page, isPressed }))
  }

  hearCommand(page: LivePage, run: () => void): void {
    const { announced } = this.#of(page)
    const [command] = announced
    run()
    this.#forget(announced, command)
  }

  renewed(page: LivePage): void {
    const { announced } = this.#of(page)
    for (const command of announced.slice()) this.#forget(announced, command)
    this.hasAsked(page)
  }

  async carryOut(page: LivePage, run: () => void, from?: LivePage): Promise<void> {
    await this.lead(async () => {
      const command = running.getStore()!
      command.by = page
      const line = this.#of(page)
      line.isOpening = true
      // Where a key has given the command, the page keeps the others already.
      if (!from) await Promise.race([page.keepKeys(), wait(PATIENCE_MS)])
      run()
      await Promise.race([page.untilShown(), wait(OPENING_MS)])
      line.isOpening = false
      // The user may have gone on, or the page is about to ask him something.
      if (this.#called === command) this.focus(page)
    }, from)
  }

  willAsk(page: LivePage, isPressed: boolean): void {
    this.hasAsked(page)
    if (!page.place.isVisible) return
    const chosen = [...this.#commands].find(({ by }) => by === page)
    const command = this.#newCommand({ from: page, isPressed, onlyAsks: true })
    if (chosen) command.takeOver(chosen)
    this.#window.tellFrame('keepKeys')
  }

  hasAsked(page: LivePage): void {
    this.#endAsking(({ from }) => from === page)
  }

  focus(page: LivePage): void {
    // Whoever opens it may not know yet that its user has closed it.
    if (page.isDestroyed) return
    const command = running.getStore()
    const given = [command?.isOver ? undefined : command, this.#beginning].filter(one => one !== undefined)
    this.#beginning = undefined
    for (const one of given) {
      // Of several pages the last one is in sight.
      this.#of(page).takeOver(one.page ? this.#of(one.page) : one)
      one.page = page
    }
    this.#window.lastPage = page
    this.#calledIn = command?.from
    this.#call(page, given.length > 0)
  }

  kept(page: LivePage, key: EarlyKey, { at, isLed = false }: { at?: number; isLed?: boolean }): void {
    const receiver = isLed ? this.#receiver : page
    // It has not heard yet that its user is back.
    if (isLed && receiver === page) page.keepsKeys = false
    // One that the page had begun to handle comes first.
    if (at === undefined) this.#of(page).hasComeBack = true
    this.#keep(at === undefined ? { key, at: 0, heardBy: { startMs: 0 } } : { key, at, heardBy: page }, receiver)
    // The page has taken the keyboard by script, as a menu does that closes, and has lost it again.
    if (!(receiver instanceof Command) || !receiver.hasAsked) return
    this.#window.tellFrame('keepForDialog')
    this.#serveDialog(receiver)
  }

  takes(page: LivePage, isMeant: boolean): void {
    page.takesKeys = true
    // What is pressed from now on is for what the user sees. A command that leads away, such as closing it, he has meant all the same.
    if (!isMeant) this.#of(page).clear(key => 'chords' in key && this.#window.leadsAway(key.chords))
    this.#serve(page)
  }

  /** The page is gone. Whoever is in sight then is told by `focus`. */
  closed(page: LivePage): void {
    this.renewed(page)
    if (this.#called !== page) return
    if (page.takesKeys) this.#called = this.#window.lastPage
    else this.#call(this.#window.lastPage, true)
  }

  /** The page has the keyboard. */
  gained(page: LivePage): void {
    const called = this.#called
    const isFromPress = page === this.#calledIn && performance.now() - this.#calledAt < PRESS_MS
    if (isFromPress && page !== called && !(called instanceof Command)) return this.#call(called, true)
    // A busy page may tell of it when the user has long gone on to another, and get no more keys.
    if (page.place.isVisible) this.#window.lastPage = page
    this.#serve(page)
  }

  /** The frame document has the keyboard, where the browser leaves it now and then. */
  lost(): void {
    if (!(this.#receiver instanceof Command)) this.#serve(this.#receiver)
  }

  /** Whom the next keys are for that are kept. */
  get #receiver(): Command | LivePage {
    const called = this.#called
    return called instanceof Command || !called.takesKeys ? called : this.#window.lastPage
  }

  /** The press that has called it, as on its tab, may only now give the keyboard to the page where that was. */
  #isAwaited(page: LivePage): boolean {
    return page === this.#receiver || page === this.#called
  }

  /** Its user has given a command there, and is on his way to what that opens. */
  #isLeft(page: LivePage): boolean {
    return this.#called instanceof Command && this.#called.from === page
  }

  #of(page: LivePage): LineOfPage {
    let line = this.#lines.get(page)
    if (!line) this.#lines.set(page, (line = new LineOfPage()))
    return line
  }

  #keep(key: KeptKey, receiver: Command | LivePage): void {
    if (receiver instanceof Command) return receiver.add(key)
    this.#of(receiver).add(key)
    this.#serve(receiver)
  }

  /** In good time such a shortcut waits for its turn: what was typed before it is for the page that comes. */
  #leaves(key: EarlyKey): boolean {
    const called = this.#called
    const isComing = called instanceof Command ? called !== this.#beginning && !called.hasAsked : !called.takesKeys
    const isLate = isComing && performance.now() - this.#calledAt > LONG_MS
    return isLate && 'chords' in key && this.#window.leaveBy(key.chords)
  }

  #newCommand({ from, isPressed = false, onlyAsks = false }: { from?: LivePage; isPressed?: boolean; onlyAsks?: boolean } = {}): Command {
    const command = new Command(from)
    command.onlyAsks = onlyAsks
    // The keys behind that one are for what it opens.
    if (from && isPressed) command.takeOver(this.#of(from))
    this.#commands.add(command)
    this.#setCalled(command)
    return command
  }

  #setCalled(called: Command | LivePage): void {
    this.#called = called
    this.#calledAt = performance.now()
  }

  /** Nobody carries it out. What was typed after it is for the page. */
  #forget(announced: Command[], command: Command | undefined): void {
    if (!command || !announced.includes(command)) return
    announced.splice(announced.indexOf(command), 1)
    command.hasAsked = true
    this.#end(command)
  }

  #endAsking(isMeant: (command: Command) => boolean): void {
    for (const command of this.#commands) if (command.onlyAsks && isMeant(command)) this.#end(command)
  }

  /** If nothing has come, the user goes on where he was. What he has typed since a dialog is for that, and else for nobody. */
  #end(command: Command): void {
    this.#commands.delete(command)
    if (this.#called !== command) return
    const before = [...this.#commands].at(-1)
    if (command.hasAsked) (before ?? this.#of(this.#window.lastPage)).takeOver(command)
    if (!before) return this.#call(this.#window.lastPage, true)
    before.hasAsked ||= command.hasAsked
    this.#called = before
  }

  /** `isDue`: the keyboard comes from a command, or goes to the page wherever it is. */
  #call(page: LivePage, isDue: boolean): void {
    this.#commands.clear()
    this.#setCalled(page)
    const line = this.#of(page)
    if (!page.takesKeys) this.#window.tellFrame('keepKeys')
    else if (isDue || page.keepsKeys || !line.isEmpty) {
      line.isDue = true
      this.#serve(page)
    } else this.#window.tellFrame('focusPage', page.id)
  }

  /** Whoever changes something for the page calls it. */
  #serve(page: LivePage): void {
    const line = this.#of(page)
    line.hasNews = true
    if (!line.isServed) void this.#giveAll(page, line)
  }

  async #giveAll(page: LivePage, line: LineOfPage): Promise<void> {
    line.isServed = true
    try {
      while (line.hasNews) {
        line.hasNews = false
        await this.#give(page, line).catch(ignoreGone)
      }
    } finally {
      line.isServed = false
    }
  }

  /** The keyboard and all keys of its line. Then the page hears its user itself. */
  async #give(page: LivePage, line: LineOfPage): Promise<void> {
    const isWaiting = page.keepsKeys || line.isDue || !line.isEmpty
    if (!isWaiting || !page.takesKeys || !page.place.isVisible || line.isOpening || this.#isLeft(page)) return
    // What is pressed from now on waits behind the others. The page learns that its user is back.
    if (!page.keepsKeys || line.isDue || line.hasComeBack) {
      line.hasComeBack = false
      await Promise.race([page.keepKeys(), wait(PATIENCE_MS)])
    }
    // Its field has it as well then.
    const hasKeyboard = this.#window.hasKeyboardIn(page) && (await this.#window.frame.ask('pageHasKeyboard', page.id))
    if (!hasKeyboard) return this.#giveKeyboard(page, line)
    line.isDue = false
    await wait(ON_THE_WAY_MS)
    await this.#untilTold(line)
    await this.#pressAgain(page, line)
  }

  async #giveKeyboard(page: LivePage, line: LineOfPage): Promise<void> {
    if (!this.#isAwaited(page)) return
    const isFree = await this.#window.frame.ask('mayTakeKeys', page.id)
    // The user may have gone on to another.
    if (!this.#isAwaited(page)) return
    // Given by the frame document, the keyboard would belong to nobody on its way.
    if (isFree) {
      await page.takeKeyboard()
      line.hasNews = true
    } else if (line.isDue) await this.#window.frame.ask('focusPage', page.id)
    line.isDue = false
  }

  async #pressAgain(page: LivePage, line: LineOfPage): Promise<void> {
    let isWriting = false
    while (page.takesKeys && !this.#isLeft(page)) {
      // The browser leaves it with nobody now and then, as when another page loads.
      if (line.hasComeBack || !this.#window.hasKeyboardIn(page)) return void (line.hasNews = true)
      const next: EarlyKey[] = isWriting ? line.takeText() : []
      if (next.length === 0) next.push(...[line.takeNext() ?? []].flat())
      if (next.length > 0) {
        await Promise.all(next.map(key => page.pressAgain(key)))
        const isTyped = next.every(isText)
        // The first letter may open the field for itself and all others. The page has said so by then, and these wait.
        if (isTyped && !isWriting) await page.answerSign()
        isWriting = isTyped && (isWriting || next.some(isVisible))
      } else if (!line.isEmpty) {
        // An accent waits for its letter.
        return
      } else if (await page.letKeysGo()) {
        if (line.isEmpty) return line.tellers.clear()
        // It was still on its way.
        await page.keepKeys()
        // A button of the mouse is still down.
      } else if (line.isEmpty) await wait(ON_THE_WAY_MS)
    }
  }

  /** One that has been at work takes keys again, perhaps before the last ones are through. */
  #serveDialog(command: Command): void {
    this.#givenToDialog = this.#givenToDialog.then(() => this.#giveToDialog(command)).catch(ignoreGone)
  }

  async #giveToDialog(command: Command): Promise<void> {
    const { frame } = this.#window
    await this.#untilTold(command)
    if (!command.isMeant) command.clear()
    // What follows the key that closes it is for whatever the command opens.
    while (await frame.ask('isForDialog')) {
      const next = command.takeNext()
      if (next) await pressKey(frame.session, next)
      else if (command.isEmpty) await frame.ask('letKeysGo', this.#frame.told)
      // An accent waits for its letter.
      else await wait(ON_THE_WAY_MS)
    }
  }

  /** Whatever was pressed elsewhere has been told by then. */
  async #untilTold(line: KeyLine): Promise<void> {
    const pages = [...line.tellers].filter(page => !page.isDestroyed)
    const signs = [this.#window.frame.ask('sign'), ...pages.map(page => page.answerSign())]
    await Promise.race([Promise.allSettled(signs), wait(PATIENCE_MS)])
  }
}
