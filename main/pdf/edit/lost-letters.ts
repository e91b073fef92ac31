const BLANKS = /[\s\p{C}]/gu

/** What `found` lacks of `wanted`. Their order does not count: one page is read in several orders. */
export function lostLetters(wanted: string, found: string): string {
  if (found.startsWith(wanted)) return ''
  const left = new Map<string, number>()
  for (const letter of found) left.set(letter, (left.get(letter) ?? 0) + 1)
  return Array.from(wanted.replace(BLANKS, '')).reduce((lost, letter) => {
    const count = left.get(letter) ?? 0
    left.set(letter, count - 1)
    return count > 0 ? lost : lost + letter
  }, '')
}
