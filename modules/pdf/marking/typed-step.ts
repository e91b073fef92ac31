// What of a text is taken back at once.

/** Before the name of a step that never goes on with the one before it. */
const ANEW = '+'

/**
 * Names the step that typing belongs to: letter after letter is one. What is deleted or pasted in one go, and each new line, is a step of its
 * own, and so is what is typed over selected words. So whoever takes back a slip keeps what he wrote before it.
 */
export function typedStep(step: string, before: string, after: string): string {
  const least = Math.min(before.length, after.length)
  let start = 0
  while (start < least && before[start] === after[start]) start++
  let end = 0
  while (end < least - start && before.at(-1 - end) === after.at(-1 - end)) end++
  const removed = before.length - start - end
  const added = after.slice(start, after.length - end)
  // Accents come in two goes, the second of which replaces a letter.
  if (before !== '' && (removed > 1 || added.length > 1 || added === '\n')) {
    return added.length === 1 && added !== '\n' ? `${ANEW}${step} on` : `${step} to ${after}`
  }
  return `${step} ${removed > added.length ? 'off' : 'on'}`
}

/** What the user is changing bit by bit, such as a field in which he types: that is one step. */
export class Steps {
  #last: string | undefined

  /** Whether a change belongs to the step before it. One without a name is a step by itself. */
  goesOn(step: string | undefined): boolean {
    const isSame = step !== undefined && step === this.#last
    this.#last = step?.startsWith(ANEW) ? step.slice(ANEW.length) : step
    return isSame
  }

  /** The last one, if it is about this. */
  of(subject: string): string | undefined {
    return this.#last?.startsWith(`${subject} `) ? this.#last : undefined
  }

  end(): void {
    this.#last = undefined
  }
}
