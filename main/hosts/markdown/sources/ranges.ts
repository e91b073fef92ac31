// Places in a text: from the first character to just before the end.

export interface TextRange {
  start: number
  end: number
}

/** The range that holds the position; `ranges` are in order and do not overlap. */
export function positionInRanges(ranges: readonly TextRange[], position: number): TextRange | undefined {
  let low = 0
  let high = ranges.length
  while (low < high) {
    const middle = (low + high) >> 1
    const range = ranges[middle]!
    if (position < range.start) high = middle
    else if (position >= range.end) low = middle + 1
    else return range
  }
  return undefined
}

/** A destination as the document means it. */
export function withoutEscapes(destination: string): string {
  return destination.replace(/\\([\\()[\]<> ])/g, '$1')
}

/** After an odd number of backslashes a character stands for itself. */
export function escapedAt(text: string, position: number): boolean {
  let first = position
  while (first > 0 && text[first - 1] === '\\') first--
  return (position - first) % 2 === 1
}
