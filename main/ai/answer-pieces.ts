// The pieces of an answer on their way to its page. The page is waited for, and what comes meanwhile is joined: a provider may write
// faster than any page can show.

import type { Page } from '../../runtime/types'
import { ASSISTANT, type AnswerPiece } from './channels'

export class AnswerPieces {
  readonly #waiting: AnswerPiece[] = []
  #sending: Promise<void> | undefined

  constructor(
    private readonly page: Page,
    private readonly requestId: string,
  ) {}

  add(piece: AnswerPiece): void {
    const last = this.#waiting.at(-1)
    if (last?.type === 'delta' && piece.type === 'delta') last.text += piece.text
    else if (last?.type === 'reasoning' && piece.type === 'reasoning') last.text += piece.text
    else this.#waiting.push({ ...piece })
    this.#sending ??= this.#send()
  }

  /** Resolves when the page has everything, or is gone. */
  async taken(): Promise<void> {
    await this.#sending
  }

  async #send(): Promise<void> {
    const check = (): void => undefined
    while (this.#waiting.length > 0) {
      await this.page
        .ask(ASSISTANT.questions.takePieces, { check }, this.requestId, this.#waiting.splice(0))
        .catch(error => console.error('[ai] a page cannot take its answer:', error))
    }
    this.#sending = undefined
  }
}
