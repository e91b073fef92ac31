// What a document hears of keys, and who decides about it: the page keeps and lets go as the main process says, and counts what it tells.

/**
 * `all`: its user's keys. `pressed`: those that the program presses; the user's wait behind them. `none`: he has left, or another document has
 * the keyboard, so those that the program presses go back as well.
 */
export type Heard = 'all' | 'pressed' | 'none'

export class Hearing {
  #told = 0

  constructor(public hears: Heard) {}

  /** To be called for each thing that the main process is told. */
  count(): void {
    this.#told++
  }

  /** The main process has heard `known` things: he is back, unless he has gone again meanwhile. */
  keepKeys(known: number): void {
    if (this.hears === 'all' || known === this.#told) this.hears = 'pressed'
  }

  /** False when there was more by now, and keys are still kept. */
  letKeysGo(known: number): boolean {
    if (known === this.#told) this.hears = 'all'
    return this.hears === 'all'
  }

  /** For a key that the program presses. Answers whether it goes back. */
  goesBack(hasKeyboard: boolean): boolean {
    if (this.hears === 'pressed' && !hasKeyboard) this.hears = 'none'
    return this.hears === 'none'
  }
}
