// Questions to a page, which may hang, load anew or end before it answers.

import type { QuestionOptions } from './types'

interface OpenQuestion {
  answered(value: unknown): void
  failed(error: Error): void
}

export class PageQuestions {
  /**
   * Questions by id, each from just before it is sent until its `ask` ends.
   */
  readonly #open = new Map<number, OpenQuestion>()
  #lastId = 0

  constructor(private readonly send: (id: number, channel: string, values: readonly unknown[]) => void) {}

  /** Nothing when no answer comes. */
  async ask<Answer>(
    channel: string,
    { check, patienceMs }: QuestionOptions<Answer>,
    values: readonly unknown[],
  ): Promise<Answer | undefined> {
    const id = ++this.#lastId
    let timer: NodeJS.Timeout | undefined
    try {
      const answer = await new Promise((resolve, reject) => {
        // Entered before sending, so even an answer that arrives during `send` finds its question.
        // If `send` throws, the promise rejects and the entry still goes.
        this.#open.set(id, { answered: resolve, failed: reject })
        if (patienceMs !== undefined) timer = setTimeout(() => resolve(undefined), patienceMs)
        this.send(id, channel, values)
      })
      // `check` never sees the `undefined` of a timeout or of `giveUp`.
      return answer === undefined ? undefined : check(answer)
    } finally {
      clearTimeout(timer)
      this.#open.delete(id)
    }
  }

  answered(id: number, value: unknown): void {
    // An answer after the timeout finds no entry and is dropped.
    this.#open.get(id)?.answered(value)
  }

  failed(id: number, message: string): void {
    this.#open.get(id)?.failed(new Error(message))
  }

  /** The document that was asked is gone. */
  giveUp(): void {
    // Entries are not deleted here: each waiting `ask` removes its own once it resumes.
    for (const question of this.#open.values()) question.answered(undefined)
  }
}
