// Adds up numbers so that nothing gets lost on the way, and nothing is left of amounts that cancel each other out.

/** Numbers that are no binary fractions are off by this part of them. */
const INACCURACY = 2 ** -53

export class Sum {
  #total = 0
  /** What additions have dropped. */
  #lost = 0
  /** The sum of all numbers without their signs. */
  #size = 0

  static of(all: readonly number[]): Sum {
    const sum = new Sum()
    for (const one of all) sum.add(one)
    return sum
  }

  add(value: number, size = Math.abs(value)): void {
    const next = this.#total + value
    this.#lost += Math.abs(this.#total) >= Math.abs(value) ? this.#total - next + value : value - next + this.#total
    this.#total = next
    this.#size += size
  }

  /** Another one, of the numbers of both. */
  with(other: Sum): Sum {
    const both = new Sum()
    for (const one of [this, other]) {
      both.add(one.#total, one.#size)
      both.#lost += one.#lost
    }
    return both
  }

  get value(): number {
    const exact = Number.isFinite(this.#total) ? this.#total + this.#lost : this.#total
    return Math.abs(exact) <= this.#size * INACCURACY ? 0 : exact
  }
}
