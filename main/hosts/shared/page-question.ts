// A question to a page, which answers with a message of its own; a page that hangs or has gone answers by what is assumed of it.

import type { Page } from '../../../runtime/types'

export interface QuestionOptions<Answer> {
  /** The event that asks the page. */
  channel: string
  timeoutMs: number
  whenLate: Answer
  whenGone: Answer
}

export class PageQuestion<Answer> {
  #answered?: Promise<Answer>
  #settle?: (answer: Answer) => void

  constructor(
    private readonly page: Page,
    private readonly options: QuestionOptions<Answer>,
  ) {
    page.destroyed.listen(() => this.answer(options.whenGone))
  }

  /** Everybody who asks before the answer comes gets the same one. */
  ask(): Promise<Answer> {
    const { channel, timeoutMs, whenLate, whenGone } = this.options
    if (this.page.isDestroyed) return Promise.resolve(whenGone)
    if (this.#answered) return this.#answered
    const answered = new Promise<Answer>(resolve => {
      const timer = setTimeout(() => this.answer(whenLate), timeoutMs)
      this.#settle = answer => {
        clearTimeout(timer)
        this.#answered = this.#settle = undefined
        resolve(answer)
      }
    })
    this.#answered = answered
    this.page.push(channel)
    return answered
  }

  /** Ignored when nobody asks, or asks any more. */
  answer(answer: Answer): void {
    this.#settle?.(answer)
  }
}
