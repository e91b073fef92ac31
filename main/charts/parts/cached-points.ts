// The texts and numbers that a chart part keeps of its workbook, each at its position.

/** A sheet has no more rows. Positions beyond are ignored: a number in a file must not decide how much memory is taken. */
const MAX_POSITIONS = 1_048_576
/** For all lists of one chart together; a list that no longer fits is left empty. */
const MAX_POSITIONS_IN_ALL = 4 * MAX_POSITIONS

const DECIMAL = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?\s*$/

/** One for each chart that is read. */
export class PositionRoom {
  #left = MAX_POSITIONS_IN_ALL

  /** A list as long as its last point or `count` asks for; `null` where no point stands. */
  place<T>(points: Iterable<readonly [index: number, value: T]>, count = 0): (T | null)[] {
    const kept = new Map<number, T>()
    let length = Math.min(Math.max(0, count), MAX_POSITIONS)
    for (const [index, value] of points) {
      if (index < 0 || index >= MAX_POSITIONS) continue
      kept.set(index, value)
      length = Math.max(length, index + 1)
    }
    if (length > this.#left) return []
    this.#left -= length
    const list = Array<T | null>(length).fill(null)
    for (const [index, value] of kept) list[index] = value
    return list
  }
}

export function numberOf(text: string | null): number | null {
  const number = text !== null && DECIMAL.test(text) ? Number(text) : Infinity
  return Number.isFinite(number) ? number : null
}
