import { expect, test } from 'vitest'
import type { EarlyKey } from '../presses/press'
import { isWhole, learnKeyboard, nextKey } from './next-key'
import { textOf } from './press-key'
import { type Keyboard, type KeptKey, hear, keysFor } from './state'

const PLACES: Record<string, string> = { '´': 'BracketRight', '`': 'Shift+BracketRight', '~': 'Backslash', '^': 'Shift+Backslash' }

/** As documents tell them. Where the browser does not name an accent, a "?" stands before it. */
function keysOf(text: string): EarlyKey[] {
  return Array.from(text.matchAll(/\??[´`~^]|[^?]/gu), ([typed]) => {
    const place = PLACES[typed.at(-1)!]
    if (place) return { accent: typed.length === 1 ? typed : '', place }
    return { key: typed, code: '', keyCode: 0, modifiers: 0, isKeypad: false, text: typed, chords: [] }
  })
}

/** What is pressed of keys that are told in this order. */
function pressed(told: readonly KeptKey[]): string {
  const start = { startMs: 0 }
  let keyboard: Keyboard = { visits: [{ id: 1, since: { at: -Infinity, heardBy: start } }], keys: [] }
  for (const key of told) if (isWhole(key.key)) ({ keyboard } = hear(keyboard, { kind: 'key', key }))
  const keys: EarlyKey[] = []
  let waiting = keysFor(keyboard, () => true)
  for (let next = nextKey(waiting); next; next = nextKey(waiting)) {
    keys.push(next.key)
    waiting = waiting.slice(next.from.length)
  }
  return keys.map(textOf).join('')
}

test('keys are taken in the order of their press, whoever tells of them first', () => {
  const left = { startMs: 1_000 }
  const next = { startMs: 5_000 }
  const told = [
    ...keysOf('tres').map((key, index) => ({ key, at: 10 * index, heardBy: next })),
    ...keysOf('as ').map((key, index) => ({ key, at: 3_900 + 10 * index, heardBy: left })),
  ]
  expect(pressed(told)).toBe('as tres')
})

test('an accent that is written late stands before the letter that was pressed after it', () => {
  const heardBy = { startMs: 0 }
  expect(pressed(keysOf('o ´E').map((key, index) => ({ key, at: [10, 20, 90, 50][index]!, heardBy })))).toBe('o É')
})

test.each([
  ['´E s´o', 'É só'],
  // The browser has put them together itself.
  ['~ã', 'ã'],
  ['´x~ ´´', 'x~´'],
  // Known by then from its place.
  ['`a ?`as', 'à às'],
  // It waits for its letter.
  ['p~', 'p'],
])('accents stand on their letters: %s', (typed, written) => {
  const heardBy = { startMs: 0 }
  expect(pressed(keysOf(typed).map((key, at) => ({ key, at, heardBy })))).toBe(written)
})

test('a keyboard with a key for the tilde tells which accents are above it', () => {
  learnKeyboard([
    ['BracketRight', "'"],
    ['Backslash', '~'],
  ])
  const heardBy = { startMs: 0 }
  expect(pressed(keysOf('voc?^e ?`a').map((key, at) => ({ key, at, heardBy })))).toBe('você à')
})
