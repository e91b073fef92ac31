// The rows, or the columns, of a sheet in their present order. Each has an id that it keeps: its place in the file, or a number beyond
// the last place when it is new. What is kept by id need not move when rows are inserted above it.

/** So many consecutive places have consecutive ids. */
interface Span {
  /** The place of the first. */
  start: number
  id: number
  count: number
}

export class Axis {
  readonly length: number
  readonly #spans: readonly Span[]
  readonly #nextId: number
  #byId: readonly Span[] | undefined

  private constructor(length: number, spans: readonly Span[], nextId: number) {
    this.length = length
    this.#spans = spans
    this.#nextId = nextId
  }

  static asInFile(length: number): Axis {
    return new Axis(length, [{ start: 0, id: 0, count: length }], length)
  }

  /** Whether nothing was inserted, removed or moved. */
  get isAsInFile(): boolean {
    return this.#spans.length === 1 && this.#spans[0]!.id === 0
  }

  idAt(place: number): number {
    const span = this.#spans[lastAtMost(this.#spans, place, ({ start }) => start)]!
    return span.id + place - span.start
  }

  /** Undefined for what was removed. */
  placeOf(id: number): number | undefined {
    this.#byId ??= this.#spans.toSorted((a, b) => a.id - b.id)
    const span = this.#byId[lastAtMost(this.#byId, id, one => one.id)]
    return span && id < span.id + span.count ? span.start + id - span.id : undefined
  }

  /** Stretches of consecutive ids from one place to another, ends included. */
  spans(from: number, to: number): Span[] {
    const found: Span[] = []
    for (let at = lastAtMost(this.#spans, from, ({ start }) => start); at < this.#spans.length; at++) {
      const { start, id, count } = this.#spans[at]!
      const [first, last] = [Math.max(start, from), Math.min(start + count - 1, to)]
      if (start > to || first > last) break
      found.push({ start: first, id: id + first - start, count: last - first + 1 })
    }
    return found
  }

  /** What is pushed over the end of the sheet is gone. */
  insert(place: number, count: number): Axis {
    const added = { start: place, id: this.#nextId, count }
    return this.#of([...this.spans(0, place - 1), added, ...this.spans(place, this.length - count - 1)], this.#nextId + count)
  }

  remove(place: number, count: number): Axis {
    const added = { start: 0, id: this.#nextId, count }
    return this.#of([...this.spans(0, place - 1), ...this.spans(place + count, this.length - 1), added], this.#nextId + count)
  }

  /** `before` is the place in front of which they land, counted before the move. */
  move(place: number, count: number, before: number): Axis {
    const end = place + count
    const [first, middle, last] = before < place ? [before, place, end] : [place, end, before]
    const swapped = [...this.spans(middle, last - 1), ...this.spans(first, middle - 1)]
    return this.#of([...this.spans(0, first - 1), ...swapped, ...this.spans(last, this.length - 1)], this.#nextId)
  }

  #of(pieces: readonly Span[], nextId: number): Axis {
    const spans: Span[] = []
    let start = 0
    for (const { id, count } of pieces) {
      const before = spans.at(-1)
      if (before && before.id + before.count === id) before.count += count
      else spans.push({ start, id, count })
      start += count
    }
    return new Axis(this.length, spans, nextId)
  }
}

/** The last item of an ascending list that is not beyond the value; -1 for none. */
function lastAtMost<T>(list: readonly T[], value: number, read: (item: T) => number): number {
  let low = 0
  let high = list.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (read(list[middle]!) <= value) low = middle + 1
    else high = middle
  }
  return low - 1
}
