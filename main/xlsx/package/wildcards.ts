// Texts in which "*" and "?" stand for any characters, as filters and formulas have them. "~" before one means the character itself.

/** A pattern's characters in small letters; those that mean themselves in spite of all keep their "~". */
export type Pattern = readonly string[]

export const ANY_WILDCARD = /[*?~]/

export function readPattern(text: string): Pattern {
  return text.toLowerCase().match(/~[*?~]|[^]/gu) ?? []
}

/** Letter by letter: regular expressions with a few stars would take minutes for a text. */
export function matchesPattern(text: string, pattern: Pattern): boolean {
  const letters = Array.from(text.toLowerCase())
  let [at, next] = [0, 0]
  /** Where the last star stands, and up to which letter it reaches so far. */
  let star: { next: number; at: number } | undefined
  while (at < letters.length) {
    const wanted = pattern[next]
    if (wanted === '*') star = { next: ++next, at }
    else if (wanted === '?' || wanted === letters[at] || wanted === `~${letters[at]}`) [at, next] = [at + 1, next + 1]
    else if (star) [at, next] = [++star.at, star.next]
    else return false
  }
  return pattern.slice(next).every(letter => letter === '*')
}
