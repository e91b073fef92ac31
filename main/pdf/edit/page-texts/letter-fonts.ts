// Every letter of a changed text keeps the font that it had, also when it moves to another line; new ones get that of the letters that they
// replace or follow.

import { commonEnds, foldMap } from './fold-text'
import type { PageTextObject } from './text-objects'

/** PDFium's handles, one for each code unit of the match's new text; nothing where no font is known. */
export type LetterFonts = readonly (number | undefined)[]

/** `lines` make up one text, from its first line to its last. */
export function letterFonts(lines: readonly { matches: readonly PageTextObject[]; newText: string }[]): LetterFonts[] {
  const old = lines.flatMap(({ matches }) => matches.flatMap(({ text, font }) => foldMap(text).units.map(unit => ({ unit, font }))))
  const folded = lines.map(({ newText }) => foldMap(newText))
  const { head, tail } = commonEnds(
    old.map(({ unit }) => unit),
    folded.flatMap(({ units }) => units),
  )
  const count = folded.reduce((sum, { units }) => sum + units.length, 0)
  const typed = old[head < old.length - tail ? head : Math.max(0, head - 1)]?.font
  let start = 0
  return lines.map(({ newText }, line) => {
    const { units, idx, end } = folded[line]!
    const fonts: (number | undefined)[] = Array.from({ length: newText.length })
    for (const at of units.keys()) {
      const place = start + at
      const font = place < head ? old[place]!.font : place >= count - tail ? old[place + old.length - count]!.font : typed
      fonts.fill(font, idx[at], end[at])
    }
    start += units.length
    // A blank belongs to the word before it.
    for (let at = 1; at < fonts.length; at++) fonts[at] ??= fonts[at - 1]
    return fonts
  })
}
