// Inline pictures, as in ![alt](address "title"), and the labels of those that are shown by reference.

import { escapedAt, withoutEscapes, type TextRange } from './ranges'

export interface FoundSource extends TextRange {
  /** As the document means it, without its escapes. */
  source: string
}

const SPACE = /\s/
const CLOSING: Record<string, string> = { '"': '"', "'": "'", ')': '(' }

/** How far openings without an end may be followed in vain, in all: a text made of nothing else would take minutes. */
const MAX_VAIN_STEPS = 50_000_000

export interface ImageDestinations {
  ranges: FoundSource[]
  /** In ![alt][label]; where there is none the alternative text is the label. */
  labels: string[]
  /** False when the search was given up. */
  isComplete: boolean
}

export function imageDestinationRanges(text: string): ImageDestinations {
  const ranges: FoundSource[] = []
  const labels: string[] = []
  const altEnds = findAltEnds(text)
  let vainSteps = 0
  for (let start = text.indexOf('!['); start >= 0;) {
    const altEnd = escapedAt(text, start) ? undefined : altEnds.get(start + 1)
    let next = start + 1
    if (altEnd !== undefined) {
      next = altEnd + 1
      let opening = next
      while (text[opening] === ' ' || text[opening] === '\t') opening++
      if (text[opening] === '(') {
        const closing = closingParenthesis(text, opening)
        if (closing === undefined) {
          next = start + 1
          vainSteps += text.length - opening
          if (vainSteps > MAX_VAIN_STEPS) return { ranges, labels, isComplete: false }
        } else {
          next = closing + 1
          const found = destinationIn(text, opening + 1, closing)
          if (found) ranges.push(found)
        }
      } else labels.push(labelAt(text, next) || text.slice(start + 2, altEnd))
    }
    start = text.indexOf('![', next)
  }
  return { ranges, labels, isComplete: true }
}

/** Empty when no label begins here. */
function labelAt(text: string, at: number): string {
  return text[at] === '[' ? text.slice(at + 1, Math.max(at + 1, text.indexOf(']', at))) : ''
}

/** From the bracket that opens a picture's alternative text to the one that closes it. */
function findAltEnds(text: string): Map<number, number> {
  const ends = new Map<number, number>()
  const open: number[] = []
  const brackets = /\\[^]|[[\]]/g
  for (let found = brackets.exec(text); found; found = brackets.exec(text)) {
    if (found[0] === '[') open.push(found.index)
    else if (found[0] === ']') {
      const start = open.pop()
      if (start !== undefined && text[start - 1] === '!') ends.set(start, found.index)
    }
  }
  return ends
}

function closingParenthesis(text: string, opening: number): number | undefined {
  let depth = 0
  let until = ''
  for (let at = opening; at < text.length; at++) {
    const character = text[at]!
    if (character === '\\') at++
    else if (until) {
      if (character === until) until = ''
    } else if (character === '"' || character === "'") until = character
    else if (character === '<') until = '>'
    else if (character === '(') depth++
    else if (character === ')' && --depth === 0) return at
  }
  return undefined
}

/** What stands between the parentheses, without white space around it and without a title. */
function destinationIn(text: string, from: number, to: number): FoundSource | undefined {
  let start = from
  let end = to
  const trim = (): void => {
    while (start < end && SPACE.test(text[start]!)) start++
    while (start < end && SPACE.test(text[end - 1]!)) end--
  }
  trim()
  if (text[start] === '<' && start < end) {
    const close = text.indexOf('>', start)
    if (close >= 0 && close < end) [start, end] = [start + 1, close]
  } else {
    end = titleStart(text, start, end) ?? end
    trim()
  }
  return start < end ? { start, end, source: withoutEscapes(text.slice(start, end)) } : undefined
}

/** A title closes the text, white space stands before it, and its own closing character is not in it unless escaped. */
function titleStart(text: string, start: number, end: number): number | undefined {
  const opener = CLOSING[text[end - 1] ?? '']
  if (!opener || escapedAt(text, end - 1)) return undefined
  let found: number | undefined
  for (let at = end - 2; at > start; at--) {
    const character = text[at]
    if (character === opener && SPACE.test(text[at - 1]!)) found = at
    if (character === text[end - 1] && !escapedAt(text, at)) break
  }
  return found
}
