// The words of texts without their order, to tell quickly how much two texts have in common.

export interface WordSet {
  /** Numbers of the words in ascending order, repeated as often as they occur. */
  words: Int32Array
  letters: number
}

const WORD = /[\p{L}\p{M}\p{N}]+|[^\s\p{L}\p{M}\p{N}]/gu

export class Vocabulary {
  readonly #numbers = new Map<string, number>()
  readonly #lengths: number[] = []

  read(text: string): WordSet {
    const words = Int32Array.from(text.match(WORD) ?? [], word => this.#numberOf(word)).toSorted()
    return { words, letters: this.#lettersIn(words) }
  }

  /** Letters of the words that both have. */
  common(one: WordSet, other: WordSet): number {
    let letters = 0
    for (let at = 0, otherAt = 0; at < one.words.length && otherAt < other.words.length;) {
      const difference = one.words[at]! - other.words[otherAt]!
      if (difference === 0) letters += this.#lengths[one.words[at]!]!
      if (difference <= 0) at++
      if (difference >= 0) otherAt++
    }
    return letters
  }

  /** What one has more than the other. */
  rest(one: WordSet, other: WordSet): WordSet {
    const words: number[] = []
    let otherAt = 0
    for (const word of one.words) {
      while (other.words[otherAt]! < word) otherAt++
      if (other.words[otherAt] === word) otherAt++
      else words.push(word)
    }
    return { words: Int32Array.from(words), letters: this.#lettersIn(words) }
  }

  #numberOf(word: string): number {
    const known = this.#numbers.get(word)
    if (known !== undefined) return known
    this.#numbers.set(word, this.#lengths.length)
    this.#lengths.push(word.length)
    return this.#lengths.length - 1
  }

  #lettersIn(words: Iterable<number>): number {
    let letters = 0
    for (const word of words) letters += this.#lengths[word]!
    return letters
  }
}
