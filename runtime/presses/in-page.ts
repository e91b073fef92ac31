// Hears the user's presses in every page, in a world of its own whose objects the page's scripts cannot reach: whatever they do, the event
// of a real key or button cannot be made. It keeps keys from a page that cannot take them yet, and from one where the user has given a
// command that leads away. The main process presses them again where they belong.

import { HAS_ASKED, KEEPS_KEYS, LEADS_AWAY, REFUSES_KEYS, RESUME, TAKES_KEYS, WILL_ASK, activityOf } from '../page-keys'
import { type EarlyKey, isComposed, isPressedByProgram, pressOf } from './press'

/** `isLed`: after a command that leads away. `isAtHand`: the page had begun to handle it. */
export type FromPresses =
  | { kind: 'kept'; key: EarlyKey; isLed: boolean; isAtHand?: boolean }
  | { kind: 'takes' | 'refuses' | 'keeps' | 'leads' | 'willAsk' | 'hasAsked' | 'writes' | 'acts' }

declare global {
  /** The browser brings it. Nothing but a press is told by an empty text. */
  var tellPress: (text: string) => void
  /** Set before this script in a page's own document. One that opens another says itself when that takes keys. */
  var opensDocument: boolean | undefined
  /** Called by the main process, with the count of what it has been told. */
  var keepKeys: (told: number) => void
  /** False when there was more by now, and keys are still kept. */
  var letKeysGo: (told: number) => boolean
}

const { tellPress, opensDocument } = globalThis

/** Until the main process lets them go. */
let isHeld = opensDocument !== undefined
/** After a command that leads away. The page hears again when its user comes back. */
let isLed = false
let told = 0
let atHand: KeyboardEvent | undefined

function tell(message: FromPresses): void {
  told++
  tellPress(JSON.stringify(message))
}

function keep(event: KeyboardEvent, isAtHand?: true): void {
  const key = pressOf(event)
  if (key) tell({ kind: 'kept', key, isLed, isAtHand })
}

/** Whoever writes is not to be interrupted, but by what he has asked for since. */
function tellWriting(event: KeyboardEvent): void {
  const activity = activityOf(isComposed(event) ? '´' : pressOf(event)?.text)
  if (activity) tellUncounted(activity)
}

/** Keys that the page has got itself hold up nobody who waits for those that it keeps. */
function tellUncounted(kind: 'acts' | 'writes'): void {
  tellPress(JSON.stringify({ kind } satisfies FromPresses))
}

for (const name of ['pointerdown', 'mousedown'] as const)
  addEventListener(name, event => event.isTrusted && tellPress(''), { capture: true, passive: true })
addEventListener('pointerdown', event => event.isTrusted && tellUncounted('acts'), { capture: true, passive: true })

addEventListener(
  'keydown',
  event => {
    if (!event.isTrusted) return
    atHand = event
    if (isPressedByProgram(event)) return
    tellPress('')
    if (!isHeld && !isLed) return tellWriting(event)
    if (isComposed(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    keep(event)
  },
  true,
)

// Whatever was pressed before this has been kept by now, and the page gets the rest itself, with its accents.
addEventListener(
  'keyup',
  event => {
    if (!event.isTrusted || !isPressedByProgram(event) || event.code !== RESUME) return
    event.stopImmediatePropagation()
    globalThis.letKeysGo(event.keyCode)
  },
  true,
)

// Where no text is written, input methods and dead keys hand over a letter here.
addEventListener(
  'keypress',
  event => {
    if ((!isHeld && !isLed) || !event.isTrusted || isPressedByProgram(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (atHand && isComposed(atHand)) tell({ kind: 'kept', key: { written: event.key }, isLed })
  },
  true,
)

// Not when he leaves: a key that was pressed a moment before can still come.
addEventListener('focus', event => {
  if (event.target === window) isLed = false
})

addEventListener(LEADS_AWAY, () => {
  isLed = true
  tell({ kind: 'leads' })
})
addEventListener(WILL_ASK, () => {
  isLed = true
  tell({ kind: 'willAsk' })
})
addEventListener(HAS_ASKED, () => tell({ kind: 'hasAsked' }))
if (opensDocument === false) addEventListener('load', () => tell({ kind: 'takes' }))
addEventListener(TAKES_KEYS, () => tell({ kind: 'takes' }))
addEventListener(REFUSES_KEYS, () => tell({ kind: 'refuses' }))
addEventListener(KEEPS_KEYS, () => {
  isHeld = true
  tell({ kind: 'keeps' })
  if (atHand && atHand.eventPhase !== Event.NONE) keep(atHand, true)
})

globalThis.keepKeys = known => {
  isHeld = true
  // He is back, unless he has given another command meanwhile.
  if (known === told) isLed = false
}
globalThis.letKeysGo = known => {
  if (known === told) isHeld = false
  return !isHeld
}
