// What the program does by itself has no press, and is placed between those of the user.

import { type Press, justAfter, later, timeOf } from './state'

export class PressClock {
  #last: Press = { at: -Infinity, heardBy: { startMs: 0 } }
  /** How far the clock of the documents is ahead of this process's: at least so far, since nobody hears of a time before it. */
  #aheadMs = -Infinity

  hear(press: Press): void {
    this.#last = later(this.#last, press)
    this.set(timeOf(press))
  }

  get last(): Press {
    return this.#last
  }

  /** A document has just told the time. */
  set(nowMs: number): void {
    this.#aheadMs = Math.max(this.#aheadMs, nowMs - performance.now())
  }

  now(): Press {
    return later(justAfter(this.#last), { at: performance.now() + this.#aheadMs, heardBy: { startMs: 0 } })
  }
}
