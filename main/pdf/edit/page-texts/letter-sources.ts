// Every letter of a changed text keeps the looks that it had, also when it moves to another line; new ones get those of the letters that they
// replace or follow.

import { fillColor, type Pdfium } from '../../pdfium'
import type { RgbColor } from './char-styles'
import { commonEnds, foldMap } from './fold-text'
import { textOf, type PageTextObject } from './text-objects'

/** Whose letters they are, one for each code unit of the match's new text; nothing where nobody knows. */
export type LetterSources = readonly (PageTextObject | undefined)[]

interface ChangedLine {
  matches: readonly PageTextObject[]
  /** As its reader sees it: pages that draw letter by letter may leave out the blanks. */
  oldText: string
  newText: string
}

interface Word {
  units: readonly string[]
  key: string
}

/** Signs are words of their own: a name may be in bold without the comma behind it. */
const WORD = /[\p{L}\p{M}\p{N}]+|[^\s\p{L}\p{M}\p{N}]/gu

/** `lines` make up one text, from its first line to its last. */
export function letterSources(lines: readonly ChangedLine[]): LetterSources[] {
  const old = lines.flatMap(({ matches }) => matches.flatMap(source => foldMap(source.text).units.map(() => source)))
  const models = modelsOf(
    lines.flatMap(oldWords),
    lines.flatMap(({ newText }) => wordsOf(newText)),
  )
  let start = 0
  return lines.map(({ newText }) => {
    const { units, idx, end } = foldMap(newText)
    const sources: (PageTextObject | undefined)[] = Array.from({ length: newText.length })
    for (const at of units.keys()) sources.fill(old[models[start + at]!], idx[at], end[at])
    start += units.length
    // A blank belongs to the word before it.
    for (let at = 1; at < sources.length; at++) sources[at] ??= sources[at - 1]
    return sources
  })
}

/** Of the letters that are not as `model` is; nothing when all are. */
export function ownColors(pdfium: Pdfium, sources: LetterSources, model: PageTextObject): (RgbColor | undefined)[] | undefined {
  const colorOf = ({ obj }: PageTextObject): RgbColor | undefined => {
    const color = fillColor(pdfium, obj)
    return color && [color.red, color.green, color.blue]
  }
  const usual = colorOf(model)?.join()
  const own = new Map([...new Set(sources)].map(source => [source, source && colorOf(source)]))
  const colors = sources.map(source => (own.get(source)?.join() === usual ? undefined : own.get(source)))
  return colors.some(Boolean) ? colors : undefined
}

function oldWords({ matches, oldText }: ChangedLine): Word[] {
  const drawn = textOf(matches)
  return wordsOf(foldMap(drawn).units.join('') === foldMap(oldText).units.join('') ? oldText : drawn)
}

function wordsOf(text: string): Word[] {
  return (text.match(WORD) ?? []).map(word => {
    const { units } = foldMap(word)
    return { units, key: units.join('') }
  })
}

/** For each letter of the new words the place of the old one that it is, or takes its looks from. */
function modelsOf(old: readonly Word[], next: readonly Word[]): number[] {
  const found: number[] = []
  let start = 0
  const pair = (gone: readonly Word[], typed: readonly Word[]): void => {
    const [before, after] = [gone, typed].map(words => words.flatMap(({ units }) => units)) as [string[], string[]]
    const { head, tail } = commonEnds(before, after)
    const model = start + (head < before.length - tail ? head : head - 1)
    for (const at of after.keys()) {
      const isTail = at >= after.length - tail
      found.push(at < head ? start + at : isTail ? start + at + before.length - after.length : Math.max(0, model))
    }
    start += before.length
  }
  let [oldAt, nextAt] = [0, 0]
  for (const [oldEnd, nextEnd] of [...sameWords(old, next), [old.length, next.length] as const]) {
    const [gone, typed] = [old.slice(oldAt, oldEnd), next.slice(nextAt, nextEnd)]
    // Each of two names that were replaced has its own looks.
    if (gone.length === typed.length) for (const [at, word] of gone.entries()) pair([word], [typed[at]!])
    else pair(gone, typed)
    if (oldEnd < old.length && nextEnd < next.length) pair([old[oldEnd]!], [next[nextEnd]!])
    ;[oldAt, nextAt] = [oldEnd + 1, nextEnd + 1]
  }
  return found
}

/** The places of as many words as possible that both have in one order. */
function sameWords(old: readonly Word[], next: readonly Word[]): [old: number, next: number][] {
  const { head, tail } = commonEnds(
    old.map(({ key }) => key),
    next.map(({ key }) => key),
  )
  const [oldEnd, nextEnd] = [old.length - tail, next.length - tail]
  /** How many words the texts have in common from two places on. */
  const common = Array.from({ length: oldEnd + 1 }, () => new Uint32Array(nextEnd + 1))
  for (let one = oldEnd - 1; one >= head; one--) {
    for (let other = nextEnd - 1; other >= head; other--) {
      common[one]![other] =
        old[one]!.key === next[other]!.key ? common[one + 1]![other + 1]! + 1 : Math.max(common[one + 1]![other]!, common[one]![other + 1]!)
    }
  }
  const same: [number, number][] = Array.from({ length: head }, (_, at) => [at, at])
  for (let [one, other] = [head, head]; one < oldEnd && other < nextEnd;) {
    if (old[one]!.key === next[other]!.key) same.push([one++, other++])
    else if (common[one + 1]![other]! >= common[one]![other + 1]!) one++
    else other++
  }
  return [...same, ...Array.from({ length: tail }, (_, at): [number, number] => [oldEnd + at, nextEnd + at])]
}
