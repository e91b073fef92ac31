// Takes waiting keys in their order. An accent and its letter are two keys, and are put together here, as are the halves of the Alt key.

import { withAccent } from '../presses/accents'
import type { Accent, EarlyKey, KeyPress } from '../presses/press'
import { isText } from './press-key'
import type { KeptKey } from './state'

/** By the places of their keys. The browser names them only where they are written. */
const accents = new Map<string, string>()

export function learnAccent({ accent, place }: Accent): void {
  if (accent) accents.set(place, accent)
}

/** Above them, where a keyboard has a key for the tilde: the Portuguese and the Brazilian one. */
const WITH_SHIFT: Readonly<Record<string, string>> = { '~': '^', "'": '`' }

/** What its keys write without Shift. The acute accent is called an apostrophe there. */
export function learnKeyboard(keys: readonly (readonly [place: string, text: string])[]): void {
  const hasTilde = keys.some(([, text]) => text === '~')
  for (const [place, text] of keys) {
    learnAccent({ place, accent: text === "'" ? '´' : text })
    if (hasTilde) learnAccent({ place: `Shift+${place}`, accent: WITH_SHIFT[text] ?? '' })
  }
}

/** False for a part of a word of an input method, which comes as a whole: it looks like an accent that nobody knows. */
export function isWhole(key: EarlyKey): boolean {
  if (!('accent' in key)) return true
  learnAccent(key)
  return accents.has(key.place)
}

/** What is to be pressed, and which of the waiting keys it stands for. */
export interface NextKey {
  readonly key: EarlyKey
  readonly from: readonly KeptKey[]
}

/** Nothing while an accent waits for its letter, or Alt for its release. */
export function nextKey([first, second]: readonly KeptKey[]): NextKey | undefined {
  if (!first) return undefined
  if (halfOf(first.key) === 'pressed') {
    const isWhole = second && halfOf(second.key) === 'released'
    return second && (isWhole ? { key: { ...first.key, half: undefined }, from: [first, second] } : { key: first.key, from: [first] })
  }
  if (!('accent' in first.key)) return { key: first.key, from: [first] }
  const accent = first.key.accent || accents.get(first.key.place)!
  return second && { key: withAccent(accent, second.key), from: [first, second] }
}

/** One without the other does nothing. */
export function halfOf(key: EarlyKey): KeyPress['half'] {
  return 'half' in key ? key.half : undefined
}

/** The letters that come next. */
export function nextLetters(waiting: readonly KeptKey[]): NextKey[] {
  const letters: NextKey[] = []
  let at = 0
  for (let next = nextKey(waiting); next && isText(next.key); next = nextKey(waiting.slice(at, at + 2))) {
    letters.push(next)
    at += next.from.length
  }
  return letters
}
