/** How many letters, words or blocks two texts have in common from their starts, and from their ends after that. */
export function commonEnds<Part>(before: ArrayLike<Part>, after: ArrayLike<Part>): { head: number; tail: number } {
  const most = Math.min(before.length, after.length)
  let head = 0
  while (head < most && before[head] === after[head]) head++
  let tail = 0
  while (tail < most - head && before[before.length - 1 - tail] === after[after.length - 1 - tail]) tail++
  return { head, tail }
}
