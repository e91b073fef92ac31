// The changes of this page on their way to the host: one after the other, and for a while only those of the assistant.

import { Turns } from './turns'

export class EditQueue extends Turns {
  readonly #drafts = new Set<() => void>()
  #reserved: { step: string; reason: string } | undefined

  /** Until it is freed, only edits of this step reach the deck. The others are refused with the reason. */
  reserve(step: string, reason: string): void {
    this.#reserved = { step, reason }
  }

  free(): void {
    this.#reserved = undefined
  }

  /** The others wait for its end. */
  get isReserved(): boolean {
    return this.#reserved !== undefined
  }

  /** Nothing when an edit of that step may go. */
  refusalOf(step?: string): string | undefined {
    return this.#reserved?.step === step ? undefined : this.#reserved?.reason
  }

  /** `send` hands in what a field still has for itself. Answers what ends it. */
  beforeSettling(send: () => void): () => void {
    this.#drafts.add(send)
    return () => void this.#drafts.delete(send)
  }

  /** Resolves when the host has all that was changed so far. */
  settle(): Promise<void> {
    for (const send of this.#drafts) send()
    return this.end()
  }
}
