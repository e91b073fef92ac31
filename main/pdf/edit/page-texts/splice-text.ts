// What the user did not change keeps the characters that the file has: its ligatures, its blanks, its odd forms of letters. Only what he
// typed comes from him.

import { BLANK, commonEnds, countLetters, foldMap, isSplit, type FoldedText } from './fold-text'
import { compatibleForm } from './radicals'

/** `fileText` with the changes that lead from `oldText` to `newText`. Both texts are the page's, which read the same letters. */
export function spliceIntoEngine(fileText: string, oldText: string, newText: string): string {
  const [old, next, file] = [foldMap(oldText, true), foldMap(newText, true), foldMap(fileText)]
  // Letters and accents that one side counts apart and the other together: places in one say nothing about the other.
  if (countLetters(old.units) !== file.units.length) return newText
  let { head, tail } = commonEnds(old.units, next.units)
  if (newText.includes('\n')) return spliceLines(fileText, file, next, { head, tail }, newText)

  const letters = (units: readonly string[], from: number, to: number): number => countLetters(units.slice(from, to))
  const { length: oldEnd } = old.units
  const { length: fileEnd } = file.units
  const { length: nextEnd } = next.units
  const isCut = (): boolean => {
    const headLetters = letters(old.units, 0, head)
    const tailLetters = letters(old.units, oldEnd - tail, oldEnd)
    return (
      (headLetters > 0 && isSplit(file, headLetters)) ||
      (tailLetters > 0 && isSplit(file, fileEnd - tailLetters)) ||
      (head > 0 && isSplit(next, head)) ||
      (tail > 0 && isSplit(next, nextEnd - tail))
    )
  }
  while (isCut()) {
    if (head > 0) head--
    else tail--
  }
  const headLetters = letters(old.units, 0, head)
  const tailStart = fileEnd - letters(old.units, oldEnd - tail, oldEnd)
  // Beside a blank, the file's own blanks count.
  const isAfterBlank = old.units[head - 1] === ' '
  const isBeforeBlank = old.units[oldEnd - tail] === ' ' || tailStart === fileEnd
  const headEnd = head === 0 ? 0 : isAfterBlank ? file.idx[headLetters]! : file.end[headLetters - 1]!
  const tailFrom = tail === 0 ? fileText.length : isBeforeBlank ? (file.end[tailStart - 1] ?? 0) : file.idx[tailStart]!
  const typed = newText.slice(next.idx[head], tail === 0 ? undefined : next.idx[nextEnd - tail])
  return fileText.slice(0, headEnd) + typed + fileText.slice(tailFrom)
}

/** For paragraphs: blanks and line ends are those of `newText`, letters that did not change those of the file. */
export function mergeEngineCodepoints(fileText: string, oldText: string, newText: string): string {
  const [old, next, file] = [foldMap(oldText), foldMap(newText), foldMap(fileText)]
  const shift = file.units.length - next.units.length
  if (file.units.length !== old.units.length) return newText
  let { head, tail } = commonEnds(old.units, next.units)
  while (head > 0 && (isSplit(file, head) || isSplit(next, head))) head--
  while (tail > 0 && (isSplit(file, file.units.length - tail) || isSplit(next, next.units.length - tail))) tail--
  let merged = ''
  let passed = 0
  let taken = 0
  for (const character of newText) {
    const count = BLANK.test(character) ? 0 : Array.from(compatibleForm(character)).filter(letter => !BLANK.test(letter)).length
    const isInHead = passed + count <= head
    if (count === 0 || !(isInHead || passed >= next.units.length - tail)) merged += character
    else {
      const from = isInHead ? passed : passed + shift
      const to = file.end[from + count - 1]!
      // A ligature stands for several letters, but is written once.
      merged += fileText.slice(Math.max(taken, file.idx[from]!), Math.max(taken, to))
      taken = Math.max(taken, to)
    }
    passed += count
  }
  return merged
}

interface Ends {
  head: number
  tail: number
}

/** Each line that did not change comes from the file. */
function spliceLines(fileText: string, file: FoldedText, next: FoldedText, { head, tail }: Ends, newText: string): string {
  const places = next.units.flatMap((unit, at) => (unit === ' ' ? [] : at))
  const shift = file.units.length - places.length
  let start = 0
  const lines = newText.split('\n').map(line => {
    const [from, to] = [start, start + line.length]
    start = to + 1
    const inLine = next.units.flatMap((_, at) => (next.idx[at]! >= from && next.idx[at]! < to ? at : []))
    const letters = places.flatMap((at, rank) => (next.idx[at]! >= from && next.idx[at]! < to ? rank : []))
    const isInHead = (inLine.at(-1) ?? Infinity) < head
    const isInTail = inLine.length > 0 && inLine[0]! >= next.units.length - tail
    if (letters.length === 0 || !(isInHead || isInTail)) return line
    const offset = isInHead ? 0 : shift
    return engineLineText(fileText, file, places, letters[0]! + offset, letters.at(-1)! + 1 + offset, letters[0]!) ?? line
  })
  return lines.join('\n')
}

/**
 * The file's text of its units from `from` up to `to`, with a blank where the page has one between two letters and the file none.
 * `places` are those of the new text's letters, and `rank` is the first one's among them. Nothing when a ligature would be cut.
 */
function engineLineText(
  fileText: string,
  file: FoldedText,
  places: readonly number[],
  from: number,
  to: number,
  rank: number,
): string | undefined {
  if (isSplit(file, from) || isSplit(file, to)) return undefined
  let line = fileText.slice(file.idx[from], file.end[from])
  for (let at = from + 1; at < to; at++) {
    if (isSplit(file, at)) continue
    const gap = fileText.slice(file.end[at - 1], file.idx[at])
    const place = rank + at - from
    const isMissingBlank = !/\s/.test(gap) && places[place]! - places[place - 1]! > 1
    line += gap + (isMissingBlank ? ' ' : '') + fileText.slice(file.idx[at], file.end[at])
  }
  return line
}
