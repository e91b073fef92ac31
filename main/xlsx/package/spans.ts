// Values on stretches of rows or columns.

/** Lists of these ascend, and their spans do not touch the same row or column twice. */
export interface ValueSpan<T> {
  start: number
  end: number
  value: T
}

/**
 * Changes the values from `start` to `end`, ends included. Spans that reach over an edge are cut in two. `change` gets undefined
 * where there was no value, and answers undefined for none.
 */
export function updateSpans<T>(spans: ValueSpan<T>[], start: number, end: number, change: (value?: T) => T | undefined): void {
  const first = countBelow(spans, start, endOf)
  const changed: ValueSpan<T>[] = []
  const add = (from: number, to: number, value: T | undefined): void => {
    if (from <= to && value !== undefined) changed.push({ start: from, end: to, value })
  }
  let next = start
  let after = first
  for (; after < spans.length && spans[after]!.start <= end; after++) {
    const span = spans[after]!
    add(span.start, start - 1, span.value)
    if (span.start > next) add(next, span.start - 1, change())
    add(Math.max(span.start, start), Math.min(span.end, end), change(span.value))
    add(end + 1, span.end, span.value)
    next = span.end + 1
  }
  if (next <= end) add(next, end, change())
  spans.splice(first, after - first, ...changed)
}

export function valueAt<T>(spans: readonly ValueSpan<T>[], position: number): T | undefined {
  const span = spans[countBelow(spans, position, endOf)]
  return span && span.start <= position ? span.value : undefined
}

/** How many of a sorted list have a smaller place. */
export function countBelow<T>(list: readonly T[], place: number, placeOf: (item: T) => number): number {
  let low = 0
  let high = list.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (placeOf(list[middle]!) < place) low = middle + 1
    else high = middle
  }
  return low
}

function endOf({ end }: ValueSpan<unknown>): number {
  return end
}
