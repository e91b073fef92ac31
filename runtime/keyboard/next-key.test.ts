/*
 * Strings stand for typed keys here: they become key records with times, go through `hear` and
 * `keysFor`, and are taken out by `nextKey` until it has nothing more to give. What comes out is
 * compared as text or as key names. The accents learned by place live in the module and last from
 * one test to the next, so the order of the tests matters.
 */
import { expect, test } from 'vitest'
import type { EarlyKey, KeyPress } from '../presses/press'
import { halfOf, isWhole, learnKeyboard, nextKey } from './next-key'
import { textOf } from './press-key'
import { type Keyboard, type KeptKey, hear, keysFor } from './state'

const PLACES: Record<string, string> = { '´': 'BracketRight', '`': 'Shift+BracketRight', '~': 'Backslash', '^': 'Shift+Backslash' }

/** As documents tell them. Where the browser does not name an accent, a "?" stands before it. */
function keysOf(text: string): EarlyKey[] {
  // "?^" becomes one key with an empty accent and the place "Shift+Backslash"; "^" alone carries
  // its name as well.
  return Array.from(text.matchAll(/\??[´`~^]|[^?]/gu), ([typed]) => {
    const place = PLACES[typed.at(-1)!]
    if (place) return { accent: typed.length === 1 ? typed : '', place }
    return { key: typed, code: '', keyCode: 0, modifiers: 0, isKeypad: false, text: typed, chords: [] }
  })
}

/** What is pressed of keys that are told in this order. */
function pressedKeys(told: readonly KeptKey[]): EarlyKey[] {
  const start = { startMs: 0 }
  let keyboard: Keyboard = { visits: [{ id: 1, since: { at: -Infinity, heardBy: start } }], keys: [] }
  // `isWhole` also learns the accent's name from its place, which `nextKey` looks up later, so it
  // has to run first.
  for (const key of told) if (isWhole(key.key)) ({ keyboard } = hear(keyboard, { kind: 'key', key }))
  const keys: EarlyKey[] = []
  let waiting = keysFor(keyboard, () => true)
  // Ends too when an accent is left without a letter: "p~" gives only "p".
  for (let next = nextKey(waiting); next; next = nextKey(waiting)) {
    keys.push(next.key)
    waiting = waiting.slice(next.from.length)
  }
  // A half of Alt that found no partner comes out as a key of its own, and is dropped here.
  return keys.filter(key => halfOf(key) === undefined)
}

function pressed(told: readonly KeptKey[]): string {
  return pressedKeys(told).map(textOf).join('')
}

test('keys are taken in the order of their press, whoever tells of them first', () => {
  const left = { startMs: 1_000 }
  const next = { startMs: 5_000 }
  // Times count from the start of the document that heard them: "as " begins at 1000 + 3900 =
  // 4900, before "tres" at 5000.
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

test.each([
  ['press release', ['Alt']],
  ['press f release', ['f']],
  // Pressed where nobody kept keys.
  ['release a', ['a']],
  // The user has gone on to another program with it, and come back.
  ['press a press release', ['a', 'Alt']],
])('Alt is pressed when it is released alone, wherever the keyboard is by then: %s', (typed, expected) => {
  const halves: Record<string, KeyPress['half']> = { press: 'pressed', release: 'released' }
  const press = (name: string): KeyPress => {
    const half = halves[name]
    return { key: half ? 'Alt' : name, code: '', keyCode: 0, modifiers: 0, isKeypad: false, chords: [], half }
  }
  const heardBy = { startMs: 0 }
  const keys = pressedKeys(typed.split(' ').map((name, at) => ({ key: press(name), at, heardBy })))
  expect(keys.map(key => 'key' in key && key.key)).toEqual(expected)
})

test('a keyboard with a key for the tilde tells which accents are above it', () => {
  // The tilde key makes "^" known at "Shift+Backslash". No earlier test names that accent, so
  // "?^e" can become "ê" only through this call.
  learnKeyboard([
    ['BracketRight', "'"],
    ['Backslash', '~'],
  ])
  const heardBy = { startMs: 0 }
  expect(pressed(keysOf('voc?^e ?`a').map((key, at) => ({ key, at, heardBy })))).toBe('você à')
})
