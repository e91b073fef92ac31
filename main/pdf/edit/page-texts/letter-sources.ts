// Every letter of a changed text keeps the font and size that it had, also when it moves to another line; new ones get those of the letters
// that they replace or follow.

import { commonEnds, foldMap } from './fold-text'
import type { PageTextObject } from './text-objects'

/** Whose letters they are, one for each code unit of the match's new text; nothing where nobody knows. */
export type LetterSources = readonly (PageTextObject | undefined)[]

/** `lines` make up one text, from its first line to its last. */
export function letterSources(lines: readonly { matches: readonly PageTextObject[]; newText: string }[]): LetterSources[] {
  const old = lines.flatMap(({ matches }) => matches.flatMap(source => foldMap(source.text).units.map(unit => ({ unit, source }))))
  const folded = lines.map(({ newText }) => foldMap(newText))
  const { head, tail } = commonEnds(
    old.map(({ unit }) => unit),
    folded.flatMap(({ units }) => units),
  )
  const count = folded.reduce((sum, { units }) => sum + units.length, 0)
  const typed = old[head < old.length - tail ? head : Math.max(0, head - 1)]?.source
  let start = 0
  return lines.map(({ newText }, line) => {
    const { units, idx, end } = folded[line]!
    const sources: (PageTextObject | undefined)[] = Array.from({ length: newText.length })
    for (const at of units.keys()) {
      const place = start + at
      const source = place < head ? old[place]!.source : place >= count - tail ? old[place + old.length - count]!.source : typed
      sources.fill(source, idx[at], end[at])
    }
    start += units.length
    // A blank belongs to the word before it.
    for (let at = 1; at < sources.length; at++) sources[at] ??= sources[at - 1]
    return sources
  })
}
