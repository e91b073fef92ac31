// A paragraph is written as one text and saved as lines. Lines in which nothing changed stay as they are, so the page keeps them.

import { GOES_ON } from '../reading/selected-text'

/** PDFium's marks for a hyphen that divides a word. */
const DIVIDED = /[\u0002\u00ad\ufffe]$/
/**
 * A share of the room: a line that got shorter than this takes words of the next one. Where lines are stretched, gaps would show earlier.
 */
const LEAST_FILLED = { ragged: 0.75, stretched: 0.92 }

/** Between these a line may end; their punctuation stays with them. */
const UNSPACED = String.raw`\p{Ideographic}\p{sc=Hiragana}\p{sc=Katakana}`
/** After a hyphen between letters, too. */
const PIECE = new RegExp(String.raw`[^\s\-${UNSPACED}]*\p{L}-(?=\p{L})|[${UNSPACED}][\p{Pe}\p{Pf}\p{Po}]*\s*|[^\s${UNSPACED}]+\s*`, 'gu')

export interface LineRoom {
  widthOf: (text: string) => number
  /** The first line may begin further in. */
  roomIn: (line: number) => number
  isStretched?: boolean
  /** Where a word has no room in a line of its own. */
  cutsWords?: boolean
}

/** As the reader sees it. */
export function shownLine(line: string): string {
  return line.replace(DIVIDED, '-')
}

export function joinLines(lines: readonly string[]): string {
  return joined(lines).text
}

/** The lines of `newText`, which began as the text of `lines`. */
export function wrapText(lines: readonly string[], newText: string, { widthOf, roomIn, isStretched }: LineRoom): string[] {
  const { text, starts } = joined(lines)
  const shown = lines.map(shownLine)
  if (newText === text) return shown
  let same = 0
  while (same < Math.min(text.length, newText.length) && text[same] === newText[same]) same++
  const first = Math.max(
    0,
    starts.findLastIndex(start => start <= same),
  )
  const wrapped = shown.slice(0, first)
  const leastFilled = isStretched ? LEAST_FILLED.stretched : LEAST_FILLED.ragged
  let rest = newText.slice(starts[first])
  while (rest.trim() !== '') {
    const most = roomIn(wrapped.length)
    const before = (start: number): string => rest.slice(0, rest.length - (text.length - start))
    // A line that ends where it did leaves all that follow alone.
    const next = starts.findIndex((start, at) => {
      if (at <= first || !rest.endsWith(text.slice(start))) return false
      const width = widthOf(before(start).trimEnd())
      return before(start) === '' || (!before(start).includes('\n') && width <= most && width >= most * leastFilled)
    })
    if (next >= 0) {
      const line = before(starts[next]!).trimEnd()
      const isDivided = DIVIDED.test(lines[next - 1]!)
      return [...wrapped, ...(line === '' ? [] : [isDivided ? `${line}-` : line]), ...shown.slice(next)]
    }
    const line = firstLine(rest, widthOf, most)
    wrapped.push(line.trimEnd())
    rest = rest.slice(line.length).replace(/^\n/, '')
  }
  return wrapped
}

/** In other looks, every line is set anew. */
export function wrapAnew(text: string, { widthOf, roomIn, cutsWords }: LineRoom): string[] {
  const lines: string[] = []
  for (let rest = text; rest.trim() !== '';) {
    const most = roomIn(lines.length)
    const whole = firstLine(rest, widthOf, most)
    const line = cutsWords ? fitting(whole, widthOf, most) : whole
    lines.push(line.trimEnd())
    rest = rest.slice(line.length).replace(/^\n/, '')
  }
  return lines
}

/** Which of the lines go on in the next one; the others end as their words do. */
export function goingOn(text: string, lines: readonly string[]): boolean[] {
  let end = 0
  return lines.map(line => {
    // A word that was divided has no hyphen in the text.
    const words = text.includes(line, end) ? line : line.slice(0, -1)
    end = text.indexOf(words, end) + words.length
    return /^[^\S\n]*\S/.test(text.slice(end))
  })
}

/** One text, and where each line begins in it. */
function joined(lines: readonly string[]): { text: string; starts: number[] } {
  let text = ''
  const starts = lines.map((line, at) => {
    const start = text.length
    const isLast = at === lines.length - 1
    if (isLast) text += shownLine(line)
    else if (DIVIDED.test(line)) text += line.replace(DIVIDED, '')
    else text += GOES_ON.test(line) ? line : `${line} `
    return start
  })
  return { text, starts }
}

/** What fits, or one word if none does; up to where the user ended the line. */
function firstLine(text: string, widthOf: (text: string) => number, most: number): string {
  const [line] = text.split('\n') as [string]
  let end = 0
  for (const { 0: word, index } of line.matchAll(PIECE)) {
    if (end > 0 && widthOf(line.slice(0, index) + word.trimEnd()) > most) return line.slice(0, end)
    end = index + word.length
  }
  return line
}

/** At least one letter. */
function fitting(line: string, widthOf: (text: string) => number, most: number): string {
  if (widthOf(line.trimEnd()) <= most) return line
  let fits = ''
  for (const letter of line) {
    if (fits !== '' && widthOf(fits + letter) > most) break
    fits += letter
  }
  return fits
}
