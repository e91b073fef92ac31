// Looks for words as a reader does: across the ends of lines, whatever accents, ligatures, hyphens and quotation marks the page writes them with.

import { loosely } from '../../../common'
import type { SearchQuery } from './messages'

/** PDFium's marks for a hyphen at which a word was divided. */
const DIVIDES_WORD = /[\u0002\u00ad\ufffe]/
const ENDS_WITH_HYPHEN = /[\u0002\u00ad\ufffe]|[-\u2010-\u2013]\s*[\r\n]/u
const MARK = /\p{M}/gu
/** Some programs draw an accent by itself, over a letter without its dot. */
const OWN_ACCENT = /[\u00a8\u00b4\u00b8\u02c6\u02c7\u02d8-\u02dc]/
const DOTLESS: Readonly<Record<string, string>> = { ı: 'i', ȷ: 'j' }
const LETTER = /[\p{L}\p{N}]/u

interface Folded {
  text: string
  /** The place in the page's text of each code unit. */
  places: number[]
}

export function findInText(text: string, query: SearchQuery): [start: number, end: number][] {
  const needle = fold(query.text, query.matchCase).text.trim()
  if (needle === '') return []
  const found = findFolded(fold(text, query.matchCase), needle, query)
  if (!needle.includes('-') || !ENDS_WITH_HYPHEN.test(text)) return found
  // The hyphen at the end of a line may belong to the word, as in "4050-036".
  const divided = findFolded(fold(text, query.matchCase, true), needle, query)
  const isNew = ([start]: [number, number]): boolean => found.every(([known]) => known !== start)
  return [...found, ...divided.filter(isNew)].toSorted(([one], [other]) => one - other)
}

function findFolded({ text: hay, places }: Folded, needle: string, { wholeWords }: SearchQuery): [start: number, end: number][] {
  const found: [number, number][] = []
  for (let at = hay.indexOf(needle); at >= 0; at = hay.indexOf(needle, at + needle.length)) {
    const end = at + needle.length
    const isWord = !LETTER.test(hay[at - 1] ?? '') && !LETTER.test(hay[end] ?? '')
    if (!wholeWords || isWord) found.push([places[at]!, places[end - 1]! + 1])
  }
  return found
}

function fold(text: string, matchCase: boolean, keepsHyphens = false): Folded {
  let folded = ''
  const places: number[] = []
  let isDivided = false
  for (let at = 0; at < text.length; at++) {
    const unit = text[at]!
    if (DIVIDES_WORD.test(unit)) {
      isDivided = true
      if (keepsHyphens) {
        folded += '-'
        places.push(at)
      }
      continue
    }
    if (OWN_ACCENT.test(unit)) continue
    const isSpace = /\s/.test(unit)
    if (isSpace && (isDivided || folded.endsWith(' ') || (keepsHyphens && /[\r\n]/.test(unit) && folded.endsWith('-')))) continue
    isDivided = false
    const plain = isSpace ? ' ' : unit < '\u0080' ? unit : loosely(DOTLESS[unit] ?? unit.normalize('NFKD').replace(MARK, ''))
    const next = matchCase ? plain : plain.toLowerCase()
    folded += next
    for (let count = 0; count < next.length; count++) places.push(at)
  }
  return { text: folded, places }
}
