// What of a text is taken back at once.

/**
 * Names the step that typing belongs to: letter after letter is one. What is deleted, pasted or written over in one go, and each new line,
 * is a step of its own, so whoever takes back a slip keeps what he wrote before it.
 */
export function typedStep(step: string, before: string, after: string): string {
  const least = Math.min(before.length, after.length)
  let start = 0
  while (start < least && before[start] === after[start]) start++
  let end = 0
  while (end < least - start && before.at(-1 - end) === after.at(-1 - end)) end++
  const removed = before.length - start - end
  const added = after.slice(start, after.length - end)
  // Accents come in two goes, the second of which replaces a letter.
  if (before !== '' && (removed > 1 || added.length > 1 || added === '\n')) return `${step} to ${after}`
  return `${step} ${removed > added.length ? 'off' : 'on'}`
}
