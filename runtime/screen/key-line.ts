// Keys that wait for somebody, in the order of their press, wherever they were heard.

import { withAccent } from '../presses/accents'
import type { Accent, EarlyKey } from '../presses/press'
import { isText } from './press-key'

export interface KeptKey {
  key: EarlyKey
  /** Counted from the start of the document that has heard it. */
  at: number
  heardBy: { readonly startMs: number }
}

/** A page that may still have to tell of keys. */
interface Teller {
  readonly isDestroyed: boolean
  answerSign(): Promise<void>
}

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

export class KeyLine {
  readonly tellers = new Set<Teller>()
  #keys: KeptKey[] = []

  get isEmpty(): boolean {
    return this.#keys.length === 0
  }

  add(kept: KeptKey): void {
    const { key } = kept
    if ('accent' in key) {
      learnAccent(key)
      // Part of a word of an input method.
      if (!accents.has(key.place) && !key.accent) return
    }
    // A document tells of keys in their order. When an accent was pressed it may not know, only when the browser has written it.
    for (const before of this.#keys) if (before.heardBy === kept.heardBy) before.at = Math.min(before.at, kept.at)
    this.#keys.push(kept)
  }

  takeOver(other: KeyLine): void {
    if (other === this) return
    // Who clicked meant what he saw there.
    this.#keys.push(...other.#keys.splice(0).filter(({ key }) => !('click' in key)))
    for (const page of other.tellers) this.tellers.add(page)
    other.tellers.clear()
  }

  /** Up to the first key that is wanted: that one and those behind it stay. */
  clear(isWanted: (key: EarlyKey) => boolean = () => false): void {
    const first = this.#sorted().findIndex(({ key }) => isWanted(key))
    this.#keys.splice(0, first < 0 ? Infinity : first)
  }

  /** Those that were pressed before others may be told of later. Nothing while an accent waits for its letter. */
  takeNext(isWanted: (key: EarlyKey) => boolean = () => true): EarlyKey | undefined {
    const [first, second] = this.#sorted()
    const accent = first && 'accent' in first.key ? first.key.accent || accents.get(first.key.place)! : undefined
    const next = accent === undefined ? first?.key : second && withAccent(accent, second.key)
    if (!next || !isWanted(next)) return undefined
    this.#keys.splice(0, accent === undefined ? 1 : 2)
    return next
  }

  /** The letters that come next. */
  takeText(): EarlyKey[] {
    const text: EarlyKey[] = []
    for (let next = this.takeNext(isText); next; next = this.takeNext(isText)) text.push(next)
    return text
  }

  #sorted(): KeptKey[] {
    return this.#keys.sort((one, other) => pressedAt(one) - pressedAt(other))
  }
}

function pressedAt({ at, heardBy }: KeptKey): number {
  return heardBy.startMs + at
}
