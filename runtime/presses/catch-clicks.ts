// Keeps clicks from a document while keys that were pressed before them are on their way into it: else the letters would follow the click
// into another field. The main process clicks again when it is their turn.

import type { Click, Point } from './press'
import { isPressedByProgram, modifiersOf } from './press'

const LEFT_BUTTON = 0

const FOLLOWING = ['mousedown', 'pointerup', 'mouseup', 'click', 'dblclick'] as const

/** Nobody waits longer for a button to be released. */
const PATIENCE_MS = 1_000

/** With its release it may be a drag. Where another page may take the place of this one before that, it is told at once. */
export type ToldWith = 'mousedown' | 'mouseup'

export interface CaughtClicks {
  /** Whether a button is still down, and its click to be told. */
  isButtonDown: () => boolean
  /** The page goes, perhaps before the button is released: that would be heard by another. */
  tellAtOnce: () => void
}

/**
 * To be called before anybody else listens. `keep` is asked at each press, and answers nothing for those that are not kept. `at` is the time
 * of the press, counted from the document's start.
 */
export function catchClicks(keep: () => ToldWith | undefined, tell: (click: Click, at: number) => void): CaughtClicks {
  let begun: PointerEvent | undefined
  /** Its release would tell that of a click by the program that has come meanwhile. */
  let count = 0
  let toldWith: ToldWith | undefined
  let isDown = false
  const end = (to: MouseEvent): void => {
    // It may be the release of a button that was pressed in another page.
    if (!begun || !isDown) return
    isDown = false
    tell({ click: { from: pointOf(begun), to: pointOf(to), count, modifiers: modifiersOf(begun) } }, begun.timeStamp)
  }
  addEventListener(
    'pointerdown',
    event => {
      // The program may carry out the clicks before this one while the button is down.
      if (!event.isTrusted || isPressedByProgram(event)) return
      begun = undefined
      isDown = false
      if (event.button !== LEFT_BUTTON) return
      toldWith = keep()
      if (!toldWith) return
      event.stopImmediatePropagation()
      begun = event
      isDown = true
    },
    true,
  )
  for (const name of FOLLOWING)
    addEventListener(
      name,
      event => {
        if (!begun || !event.isTrusted || isPressedByProgram(event)) return
        event.preventDefault()
        event.stopImmediatePropagation()
        if (name === 'mousedown') count = event.detail
        if (name === toldWith) end(event)
      },
      true,
    )
  return {
    isButtonDown: () => isDown && performance.now() - begun!.timeStamp < PATIENCE_MS,
    tellAtOnce: () => begun && end(begun),
  }
}

function pointOf({ clientX: x, clientY: y }: MouseEvent): Point {
  return { x, y }
}
