// Who wrote what: each person who changed or commented something has a colour of his own, in the order in which they are met. The colours
// stand in `document.css`, at `data-person`.

const COLOURS = 6

export class People {
  readonly #numbers = new Map<string, number>()

  /** From 1 to 6; the seventh shares the first one's. */
  numberOf(author: string): number {
    const number = this.#numbers.get(author) ?? (this.#numbers.size % COLOURS) + 1
    this.#numbers.set(author, number)
    return number
  }
}
