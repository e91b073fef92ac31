// A key that was pressed before what it is meant for was there, as the browser can be made to press it again.

import { chordsOf } from '../shortcuts'

export interface KeyPress {
  key: string
  code: string
  keyCode: number
  /** As the browser's protocol adds them up. */
  modifiers: number
  isKeypad: boolean
  /** What it writes. */
  text?: string
  /** What a menu may call it. */
  chords: readonly string[]
  /** Of the Alt key, when the keyboard has gone on to another document before it was released. */
  half?: 'pressed' | 'released'
}

/** It waits for its letter (`accents.ts`). */
export interface Accent {
  /** Empty where the browser does not tell. */
  accent: string
  /** Of its key, with the others that were held. */
  place: string
}

/** Of the mouse's first button, in the page's own pixels. It may have been dragged on before it was released. */
export interface Click {
  click: { from: Point; to: Point; count: number; modifiers: number }
}

export interface Point {
  x: number
  y: number
}

/** Input methods hand over a text. A click between the keys waits for its turn. */
export type EarlyKey = KeyPress | { written: string } | Accent | Click

const MODIFIERS = [
  ['altKey', 1],
  ['ctrlKey', 2],
  ['metaKey', 4],
  ['shiftKey', 8],
] as const

/** They say something only together with another key. */
const ALONE = /^(?:Control|Shift|Alt|Meta|AltGraph|CapsLock|NumLock|Unidentified)$/

export const IS_MAC = /^mac/i.test(navigator.platform)

/** What the program presses has no time, and no user ever pressed anything then. */
export function isPressedByProgram({ timeStamp }: Event): boolean {
  return timeStamp === 0
}

/** An input method is at work with it, and will hand over a text. */
export function isComposed({ isComposing, key }: KeyboardEvent): boolean {
  return isComposing || key === 'Process' || key === 'Dead'
}

/** Nothing for keys that do nothing by themselves. */
export function pressOf(event: KeyboardEvent): KeyPress | undefined {
  const { key, code, keyCode, location } = event
  if (ALONE.test(key)) return undefined
  // It counts as Control and Alt on some systems, and has done its work already.
  const isAltGraph = event.getModifierState('AltGraph')
  const modifiers = isAltGraph ? (event.shiftKey ? 8 : 0) : modifiersOf(event)
  const isCommand = !isAltGraph && (event.ctrlKey || event.metaKey || (event.altKey && !IS_MAC))
  const text = isCommand ? undefined : key === 'Enter' ? '\r' : /^.$/u.test(key) ? key : undefined
  return {
    key,
    code,
    keyCode,
    modifiers,
    isKeypad: location === KeyboardEvent.DOM_KEY_LOCATION_NUMPAD,
    text,
    chords: chordsOf(event, IS_MAC),
  }
}

export function modifiersOf(event: KeyboardEvent | MouseEvent): number {
  return MODIFIERS.reduce((sum, [name, value]) => sum + (event[name] ? value : 0), 0)
}

export function placeOf(event: KeyboardEvent): string {
  return [event.shiftKey && 'Shift', event.getModifierState('AltGraph') && 'AltGraph', event.code].filter(Boolean).join('+')
}

/** As on a keyboard that has a key for it. */
export function pressOfText(text: string): KeyPress {
  return { key: text, code: '', keyCode: 0, modifiers: 0, isKeypad: false, text, chords: [] }
}
