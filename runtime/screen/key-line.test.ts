import { expect, test } from 'vitest'
import type { EarlyKey } from '../presses/press'
import { KeyLine, learnKeyboard } from './key-line'
import { textOf } from './press-key'

const PLACES: Record<string, string> = { '´': 'BracketRight', '`': 'Shift+BracketRight', '~': 'Backslash', '^': 'Shift+Backslash' }

/** As documents tell them. Where the browser does not name an accent, a "?" stands before it. */
function keysOf(text: string): EarlyKey[] {
  return Array.from(text.matchAll(/\??[´`~^]|[^?]/gu), ([typed]) => {
    const place = PLACES[typed.at(-1)!]
    if (place) return { accent: typed.length === 1 ? typed : '', place }
    return { key: typed, code: '', keyCode: 0, modifiers: 0, isKeypad: false, text: typed, chords: [] }
  })
}

function takeAll(line: KeyLine): string {
  const keys: EarlyKey[] = []
  for (let next = line.takeNext(); next; next = line.takeNext()) keys.push(next)
  return keys.map(textOf).join('')
}

test('keys are taken in the order of their press, whoever tells of them first', () => {
  const line = new KeyLine()
  const left = { startMs: 1_000 }
  const next = { startMs: 5_000 }
  keysOf('tres').forEach((key, index) => line.add({ key, at: 10 * index, heardBy: next }))
  keysOf('as ').forEach((key, index) => line.add({ key, at: 3_900 + 10 * index, heardBy: left }))
  expect(takeAll(line)).toBe('as tres')
})

test('an accent that is written late stands before the letter that was pressed after it', () => {
  const line = new KeyLine()
  const heardBy = { startMs: 0 }
  keysOf('o ´E').forEach((key, index) => line.add({ key, at: [10, 20, 90, 50][index]!, heardBy }))
  expect(takeAll(line)).toBe('o É')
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
  const line = new KeyLine()
  keysOf(typed).forEach((key, at) => line.add({ key, at, heardBy: { startMs: 0 } }))
  expect(takeAll(line)).toBe(written)
})

test('a keyboard with a key for the tilde tells which accents are above it', () => {
  learnKeyboard([
    ['BracketRight', "'"],
    ['Backslash', '~'],
  ])
  const line = new KeyLine()
  keysOf('voc?^e ?`a').forEach((key, at) => line.add({ key, at, heardBy: { startMs: 0 } }))
  expect(takeAll(line)).toBe('você à')
})
