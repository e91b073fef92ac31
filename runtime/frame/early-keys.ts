// Has the keyboard between a command and the page or dialog that it opens. What is typed meanwhile goes to the main process, which knows
// for whom it is.

import { catchKeys } from '../presses/catch-keys'
import { type EarlyKey, pressOf } from '../presses/press'
import { LEADS_AWAY, activityOf } from '../page-keys'
import { giveFocus } from '../focus'
import { answer, ask } from './document'

const OF_BUTTONS = /^(?:Tab|Enter| |Escape|Arrow\w+)$/

/** Whoever has not paused for so long goes on writing, and has not seen what has come. */
const REST_MS = 1_000

let field: HTMLElement
/** The last press, which may have chosen a command. */
let atHand: Event | undefined
/** A dialog has opened, and gets first what was typed before it came. */
let isForDialog = false
/** It may close when this has ended. */
let work: Promise<unknown> = Promise.resolve()
let told = 0
/** Pressed before the main process listens. */
let unheard: [key: EarlyKey, at: number][] | undefined = []
/** It has the keyboard, or gets it after a menu or dialog. None while keys are kept for one that is not there. */
let keyboardPage: HTMLIFrameElement | undefined
let questionComes = (): void => undefined
/** A message that has come by itself, over no other dialog. */
let notice: HTMLDialogElement | undefined
let writtenAt = 0
/** In a dialog of this document, by the user or with what the program still had of his letters. */
let writtenHereAt = -Infinity

export function startEarlyKeys(): void {
  for (const name of ['keydown', 'pointerdown', 'pointerup']) window.addEventListener(name, event => (atHand = event), true)
  window.addEventListener('keydown', event => activityOf(pressOf(event)?.text) === 'writes' && (writtenHereAt = performance.now()), true)
  field = catchKeys(event => {
    if (hasNobodyKeyboard()) keepKeys()
    return isForDialog || areKeysKept() || hasPageKeyboard() || isForPageBelow(event)
  }, tell)
  window.addEventListener(LEADS_AWAY, () => document.querySelector('dialog[open]') || keepKeysAfter())
  answer('keepKeys', keepKeys)
  // How long it takes at least until whoever writes has come to a rest.
  answer('restsInMs', () => Math.max(0, writtenHereAt + REST_MS - performance.now()))
  // What was pressed before has been told by then.
  answer('sign', () => undefined)
  answer('letKeysGo', (known: number) => {
    if (known === told) isForDialog = false
    return !isForDialog
  })
  // A key may have closed it.
  answer('isForDialog', async () => {
    await work
    return isForDialog
  })
  // For the first page, which the main process has not named yet.
  keepKeys()
}

function tell(key: EarlyKey, at: number): void {
  if (unheard) unheard.push([key, at])
  else void ask('keptKey', key, at, ++told)
}

declare global {
  interface Navigator {
    /** Not on every system. */
    readonly keyboard?: { getLayoutMap(): Promise<ReadonlyMap<string, string>> }
  }
}

export function mainListens(): void {
  void navigator.keyboard?.getLayoutMap().then(keys => ask('keyboard', [...keys]))
  const keys = unheard ?? []
  unheard = undefined
  for (const key of keys) tell(...key)
}

/** A command was chosen in a menu. The main process gives the keyboard back if nothing comes of it. */
export function keepKeysAfter(): void {
  keepKeys()
  void ask('leads', atHand?.timeStamp)
}

export function keepKeys(): void {
  keyboardPage = undefined
  if (!field.isConnected) document.body.append(field)
  field.focus({ preventScroll: true })
}

export function setKeyboardPage(page: HTMLIFrameElement | undefined): void {
  keyboardPage = page
}

export function getKeyboardPage(): HTMLIFrameElement | undefined {
  return keyboardPage
}

export function areKeysKept(): boolean {
  return document.activeElement === field
}

/** The browser may lose it on its way from one page to another. */
export function hasNobodyKeyboard(): boolean {
  return document.activeElement === document.body && !document.querySelector('dialog[open]')
}

/** A key that was pressed while the keyboard was on its way there still comes to this document. */
function hasPageKeyboard(): boolean {
  return document.activeElement instanceof HTMLIFrameElement
}

/** Who has the keyboard now, for whoever takes it for a while. */
export function keyboardHolder(): () => Element | null {
  const holder = document.activeElement
  return () => (holder === field && keyboardPage?.isConnected ? keyboardPage : holder)
}

/** Called by a menu or dialog that goes. Given from here, the keyboard would belong to nobody on its way to a page. */
export async function giveKeyboardBack(holder: Element | null): Promise<void> {
  if (!(holder instanceof HTMLIFrameElement) || document.querySelector('dialog[open]')) return giveFocus(holder)
  keepKeys()
  void ask('keyboardFree')
}

/** Called by a dialog that has just taken the keyboard from here. `isMeant`: it has something to be chosen or filled in. */
export function keysForDialog(isMeant: boolean, whenReady: Promise<unknown>): void {
  isForDialog = true
  work = whenReady
  void ask('dialogOpened', isMeant, performance.now(), ++told)
}

/** A key opens a menu, and what was typed behind it is for that. */
export function keysForMenu(): void {
  if (areKeysKept()) keysForDialog(true, Promise.resolve())
}

export function keysNotForMenu(): void {
  isForDialog = false
}

/** Called by a message that has just taken the keyboard from whoever had it. */
export function keysForPageBelow(message: HTMLDialogElement): void {
  notice = message
  writtenAt = performance.now()
}

function isForPageBelow(event: KeyboardEvent): boolean {
  if (!notice?.open || !pressOf(event) || document.querySelectorAll('dialog[open]').length > 1) return false
  const now = performance.now()
  if (OF_BUTTONS.test(event.key) && now - writtenAt > REST_MS) return false
  writtenAt = now
  return true
}

/** It does what a key has asked for. Only then is it clear for whom the next ones are. */
export function dialogWorks(run: () => Promise<unknown>): void {
  const question = new Promise<void>(resolve => (questionComes = resolve))
  keepForDialog()
  work = Promise.race([run().catch(reportError), question])
}

/** Some that are for the open dialog may still be on their way: those behind them wait. */
export function keepForDialog(): void {
  isForDialog = true
  void ask('dialogOpened', true, performance.now(), ++told)
}

/** A dialog comes over another one. What was typed before is for neither. */
export function dialogAsks(): void {
  isForDialog = false
  questionComes()
}

export function dialogCloses(): void {
  isForDialog = false
  // One over another leaves that open.
  if (document.querySelectorAll('dialog[open]').length < 2) void ask('dialogsClosed')
}
