// Has the keyboard between a command and the page or dialog that it opens. What is typed meanwhile goes to the main process, which knows
// for whom it is. A text field takes it, because input methods and dead keys write nowhere else.

import { giveFocus } from '../focus'
import { type EarlyKey, isComposed, isPressedByProgram, pressOf } from '../presses/press'
import { LEADS_AWAY } from '../page-keys'
import { answer, ask } from './document'
import { element } from './elements'

/** For a command that the main process does not know any more. */
const LONGEST_WAIT_MS = 2_000

const OF_BUTTONS = /^(?:Tab|Enter| |Escape|Arrow\w+)$/

/** Whoever has not paused for so long goes on writing, and has not seen what has come. */
const REST_MS = 1_000

/** Few people type slower in the middle of a word. */
const PAUSE_MS = 150

const field = element('textarea', { className: 'early-keys', tabIndex: -1 })
/** A dialog has opened, and gets first what was typed before it came. */
let isForDialog = false
/** It may close when this has ended. */
let work: Promise<unknown> = Promise.resolve()
let told = 0
/** Pressed before the main process listens. */
let unheard: EarlyKey[] | undefined = []
/** No page in sight has got the keyboard since. */
let isKeeping = false
let questionComes = (): void => undefined
/** Who has the keyboard after a menu or dialog that took it from here. */
let heir: HTMLElement | undefined
let patience: ReturnType<typeof setTimeout> | undefined
/** A message that has come by itself, over no other dialog. */
let notice: HTMLDialogElement | undefined
let writtenAt = 0
let isComposing = false
let keptAt = 0
/** Pages that wait for a moment between two letters. */
const takers: (() => void)[] = []

const tell = (key: EarlyKey | undefined, isLate = false): void => {
  if (!key) return
  if (unheard) unheard.push(key)
  else void ask('keptKey', key, ++told, isLate)
  keptAt = performance.now()
  letTake()
}

export function startEarlyKeys(): void {
  document.body.append(field)
  window.addEventListener(
    'keydown',
    event => {
      if (!event.isTrusted || isPressedByProgram(event)) return
      if (hasNobodyKeyboard()) {
        keepKeys()
        void ask('nobodyHasKeyboard')
      }
      const isLate = hasHeirTaken()
      const isKept = isForDialog || areKeysKept() || isLate || isForPageBelow(event)
      if (!isKept || isComposed(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      tell(pressOf(event), isLate)
    },
    true,
  )
  window.addEventListener(LEADS_AWAY, keepKeys)
  const takeWritten = (): void => {
    if (field.value !== '') tell({ written: field.value })
    field.value = ''
  }
  field.addEventListener('input', event => (event as InputEvent).isComposing || takeWritten())
  field.addEventListener('compositionstart', () => (isComposing = true))
  field.addEventListener('blur', () => {
    isComposing = false
    // An accent without its letter says nothing.
    if (field.value.length === 1) field.value = ''
    takeWritten()
    letTake()
  })
  field.addEventListener('compositionend', () => {
    isComposing = false
    takeWritten()
    letTake()
  })
  answer('keepKeys', () => {
    clearTimeout(patience)
    keepKeys()
  })
  // What was pressed before has been told by then.
  answer('sign', () => undefined)
  answer('letKeysGo', (known: number) => {
    if (known === told) isForDialog = false
    return !isForDialog
  })
  answer('hasNobodyKeyboard', hasNobodyKeyboard)
  // A key may have closed it.
  answer('isForDialog', async () => {
    await work
    return isForDialog
  })
  // For the first page, which the main process has not named yet.
  keepKeys()
}

export function mainListens(): void {
  const keys = unheard ?? []
  unheard = undefined
  for (const key of keys) tell(key)
}

/** A command was chosen in a menu. `before` has the keyboard again if nothing comes of it. */
export function keepKeysAfter(before: Element | null): void {
  keepKeys()
  patience = setTimeout(() => areKeysKept() && void giveFocus(before), LONGEST_WAIT_MS)
}

function keepKeys(): void {
  isKeeping = true
  heir = undefined
  field.focus({ preventScroll: true })
}

/** A page out of sight has taken the keyboard by script. False when it does not belong here either. */
export function keepOn(): boolean {
  if (isKeeping && !areKeysKept()) keepKeys()
  return isKeeping
}

/** A page in sight has the keyboard, or gets it. */
export function keepNoLonger(): void {
  isKeeping = false
}

/**
 * A page can take the keys that are kept. False when somebody else has the keyboard by now. Answers when no accent is waiting for its
 * letter, just after a key: the page has the others before the next one then.
 */
export async function mayTakeKeys(page: HTMLElement | undefined): Promise<boolean> {
  if (areKeysKept() && (isComposing || performance.now() - keptAt < PAUSE_MS))
    await new Promise<void>(resolve => {
      takers.push(resolve)
      setTimeout(() => isComposing || resolve(), PAUSE_MS)
    })
  heir = page
  return areKeysKept()
}

function letTake(): void {
  for (const take of takers.splice(0)) take()
}

export function areKeysKept(): boolean {
  return document.activeElement === field
}

/** The browser may lose it on its way from one page to another. */
function hasNobodyKeyboard(): boolean {
  return document.activeElement === document.body && !document.querySelector('dialog[open]')
}

/** A page has taken the keyboard from here. A key that was pressed a moment before still comes to this document. */
function hasHeirTaken(): boolean {
  return heir !== undefined && document.activeElement === heir
}

/** Who has the keyboard now, for whoever takes it for a while. */
export function keyboardHolder(): () => Element | null {
  const holder = document.activeElement
  return () => (holder === field && heir?.isConnected ? heir : holder)
}

/** Called by a dialog that has just taken the keyboard from here. `isMeant`: it has something to be chosen or filled in. */
export function keysForDialog(isMeant: boolean, whenReady: Promise<unknown>): void {
  isForDialog = true
  tellDialog(isMeant, whenReady)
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

function tellDialog(isMeant: boolean, whenReady: Promise<unknown>): void {
  void whenReady.then(() => isForDialog && ask('dialogOpened', isMeant, told))
}

/** It does what a key has asked for. Only then is it clear for whom the next ones are. */
export function dialogWorks(run: () => Promise<unknown>): void {
  const question = new Promise<void>(resolve => (questionComes = resolve))
  const isGiven = isForDialog
  isForDialog = true
  work = Promise.race([run().catch(reportError), question])
  if (!isGiven) tellDialog(true, work)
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
