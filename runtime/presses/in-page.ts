// Hears the user's presses in every page, in a world of its own whose objects the page's scripts cannot reach: whatever they do, the event
// of a real key or button cannot be made. It keeps keys from a page that cannot take them yet, and from one where the user has given a
// command that leads away. The main process presses them again where they belong.

import { HAS_ASKED, KEEPS_KEYS, KEEPS_PRESSES, LEADS_AWAY, REFUSES_KEYS, TAKES_KEYS, WILL_ASK, activityOf } from '../page-keys'
import { accented, isAccent } from './accents'
import { catchClicks } from './catch-clicks'
import { catchKeys } from './catch-keys'
import { type Heard, Hearing } from './heard'
import { type Accent, type EarlyKey, type KeyPress, isComposed, isPressedByProgram, placeOf, pressOf } from './press'
import { quietly, wayBackTo } from './quiet-focus'

/** What the main process counts. Without a time it comes from a key that the program has pressed. */
export type AboutKeys =
  | { kind: 'kept'; key: EarlyKey; at?: number }
  | { kind: 'leads' | 'willAsk'; at?: number }
  | { kind: 'takes' | 'refuses' | 'hasAsked' }
  | { kind: 'keeps' }
  /** By the Tab key. */
  | { kind: 'left' }

/** What the page has got itself, which holds up nobody who waits for the keys that it keeps. */
export type AboutPresses =
  /** It was written in the page itself. */
  | { kind: 'accent'; accent: Accent }
  /** He has clicked into the page. */
  | { kind: 'came'; at: number }
  | { kind: 'writes' | 'acts' }

export type FromPresses = { hears: Heard; message: AboutKeys } | AboutPresses

declare global {
  /** The browser brings it. Nothing but a press is told by an empty text. */
  var tellPress: (text: string) => void
  /** Set before this script in a page's own document. One that opens another says itself when that takes keys. */
  var opensDocument: boolean | undefined
  /** Called by the main process, with the count of what it has been told. */
  var keepKeys: (told: number) => void
  /** False when there was more by now, or is about to be, and keys are still kept. */
  var letKeysGo: (told: number) => boolean
  /** When its user has left the page by the Tab key, if he has: 0 when the program has pressed that for him. */
  var leftByTab: () => number | undefined
}

const { tellPress, opensDocument } = globalThis

/** The code of keys that an input method has taken. */
const OF_INPUT_METHOD = 229
const BACKSPACE: KeyPress = { key: 'Backspace', code: 'Backspace', keyCode: 8, modifiers: 0, isKeypad: false, chords: ['Backspace'] }
/** While the kept ones arrive, the next is there sooner. */
const NEXT_KEY_MS = 1_000
/** Nobody waits longer to click elsewhere, whatever the page says. */
const MOMENT_MS = 5_000

const hearing = new Hearing(opensDocument === undefined ? 'all' : 'pressed')
/** Until then a click would overtake them. */
let keysComeUntil = 0
/** It is written in the page, and waits for its letter. */
let openAccent = ''
/** The last press. */
let atHand: Event | undefined
/** The last one that the document has heard. */
let heard: Event | undefined
/** The Tab key, as long as it has led to nothing in the page. */
let leaving: KeyboardEvent | undefined

function tell(message: AboutKeys): void {
  hearing.count()
  tellPress(JSON.stringify({ hears: hearing.hears, message } satisfies FromPresses))
}

function keysCome(withinMs = NEXT_KEY_MS): void {
  keysComeUntil = performance.now() + withinMs
}

/** Whoever writes is not to be interrupted, but by what he has asked for since. */
function tellWriting(event: KeyboardEvent): void {
  const activity = activityOf(isComposed(event) ? '´' : pressOf(event)?.text)
  if (activity) tellUncounted({ kind: activity })
}

function tellUncounted(message: AboutPresses): void {
  tellPress(JSON.stringify(message))
}

for (const name of ['pointerdown', 'mousedown'] as const)
  addEventListener(name, event => event.isTrusted && !isPressedByProgram(event) && tellPress(''), { capture: true, passive: true })
const clicks = catchClicks(
  () => {
    if (hearing.hears === 'pressed' && performance.now() < keysComeUntil) return 'mouseup'
    // By a key he has gone on to another document, or is just coming back. Only the main process knows where he means to click by now.
    if (hearing.hears === 'none' && opensDocument === true && heard instanceof KeyboardEvent) return 'mousedown'
    return undefined
  },
  (click, at) => tell({ kind: 'kept', key: click, at }),
)

addEventListener(
  'pointerdown',
  event => {
    if (!event.isTrusted) return
    atHand = heard = event
    tellUncounted(isPressedByProgram(event) ? { kind: 'acts' } : { kind: 'came', at: event.timeStamp })
  },
  { capture: true, passive: true },
)

const areKeysKept = (): boolean => hearing.hears !== 'all'

addEventListener(
  'keydown',
  event => {
    if (!event.isTrusted) return
    atHand = event
    if (isPressedByProgram(event)) return takePressed(event)
    tellPress('')
    if (areKeysKept()) return
    hear(event)
    tellWriting(event)
    if (openAccent && event.isComposing && event.keyCode !== OF_INPUT_METHOD) writeAccented(event)
  },
  true,
)

function hear(event: KeyboardEvent): void {
  heard = event
  leaving = event.key === 'Tab' ? event : undefined
}

/**
 * When another document gets the keyboard just before a key that the program presses, the page hears of that and writes nothing. When the
 * page takes it by script, it hears of keys for the dialog before it. Those go back, with what is behind them.
 */
function takePressed(event: KeyboardEvent): void {
  keysCome()
  const goesBack = hearing.goesBack(document.hasFocus())
  if (!goesBack) hear(event)
  const key = pressOf(event)
  if (!key || !goesBack) return
  event.preventDefault()
  event.stopImmediatePropagation()
  tell({ kind: 'kept', key })
}

/**
 * The browser forgets an accent when another field has got the keyboard just before. It would write the letter beside it, and all that is
 * composed later in place of the accent. So the program takes the accent back and writes both, and what is typed meanwhile waits.
 */
function writeAccented(event: KeyboardEvent): void {
  const letter = pressOf(event)
  const field = document.activeElement
  if (!letter?.text?.trim() || !(field instanceof HTMLElement)) return
  const text = accented(openAccent, letter.text)
  event.preventDefault()
  event.stopImmediatePropagation()
  hearing.hears = 'pressed'
  const goBack = wayBackTo(field)
  quietly(() => field.blur())
  goBack()
  for (const key of [BACKSPACE, { ...letter, key: text, text }]) tell({ kind: 'kept', key, at: event.timeStamp })
}

catchKeys(areKeysKept, (key, at) => tell({ kind: 'kept', key, at }))

addEventListener(
  'compositionupdate',
  ({ data }) => {
    openAccent = isAccent(data) ? data : ''
    if (openAccent && atHand instanceof KeyboardEvent) tellUncounted({ kind: 'accent', accent: { accent: data, place: placeOf(atHand) } })
  },
  true,
)

addEventListener('compositionend', () => (openAccent = ''), true)

for (const [name, kind] of [
  [LEADS_AWAY, 'leads'],
  [WILL_ASK, 'willAsk'],
] as const)
  addEventListener(name, () => {
    hearing.hears = 'none'
    tell({ kind, at: heardAt() })
    clicks.tellAtOnce()
  })
addEventListener(HAS_ASKED, () => tell({ kind: 'hasAsked' }))
if (opensDocument === false) addEventListener('load', () => tell({ kind: 'takes' }))
addEventListener(TAKES_KEYS, () => {
  keysCome()
  tell({ kind: 'takes' })
})
addEventListener(REFUSES_KEYS, () => tell({ kind: 'refuses' }))
addEventListener(KEEPS_KEYS, () => {
  hearing.hears = 'pressed'
  keysComeUntil = 0
  tell({ kind: 'keeps' })
  const isAtHand = atHand instanceof KeyboardEvent && atHand.eventPhase !== Event.NONE && !isComposed(atHand)
  const key = isAtHand ? pressOf(atHand as KeyboardEvent) : undefined
  if (key) tell({ kind: 'kept', key, at: heardAt() })
})
addEventListener(KEEPS_PRESSES, () => {
  hearing.hears = 'pressed'
  keysCome(MOMENT_MS)
  tell({ kind: 'keeps' })
})

globalThis.keepKeys = known => {
  hearing.keepKeys(known)
  keysCome()
}
globalThis.letKeysGo = known => !clicks.isButtonDown() && hearing.letKeysGo(known)

addEventListener('focus', () => (leaving = undefined), true)
globalThis.leftByTab = () => (leaving === heard && !leaving?.defaultPrevented ? leaving?.timeStamp : undefined)
// The browser sends keys on to this document until it knows who has the keyboard now. They are for that one.
addEventListener('blur', ({ target }) => {
  if (target !== window || leftByTab() === undefined) return
  hearing.hears = 'none'
  tell({ kind: 'left' })
})

/** When the document has heard the last press, if its user has made that. */
function heardAt(): number | undefined {
  return heard === undefined || isPressedByProgram(heard) ? undefined : heard.timeStamp
}
