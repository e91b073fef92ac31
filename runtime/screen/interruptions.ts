// A question to the user stands before the whole window. A page that was taken over, or an assistant that a document has talked into it,
// could bring up one after the other, and he could neither save nor close anything any more.

import { AsyncLocalStorage } from 'node:async_hooks'

/** So many within a minute: nobody answers more without a press in the page itself, or a command from the menus. */
const MOST = 10
const MINUTE_MS = 60_000

interface Request {
  of: Interruptions
  isAllowed?: boolean
}

const answered = new AsyncLocalStorage<Request>()

/** The questions that one page has put to the user since he last pressed something in it or gave it a command. */
export class Interruptions {
  #moments: number[] = []

  /** Whatever is asked while this runs is asked for the page. */
  during<Answer>(answer: () => Answer): Answer {
    return answered.run({ of: this }, answer)
  }

  /** Counts one more. False when there were too many. */
  take(): boolean {
    const now = performance.now()
    this.#moments = this.#moments.filter(moment => now - moment < MINUTE_MS)
    if (this.#moments.length >= MOST) return false
    this.#moments.push(now)
    return true
  }

  forget(): void {
    this.#moments = []
  }
}

/** One request may put several questions, such as one for each document that it closes. */
export function mayInterrupt(): boolean {
  const request = answered.getStore()
  return request === undefined || (request.isAllowed ||= request.of.take())
}
