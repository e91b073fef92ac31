// A text that stands in several elements, each with a look of its own, after somebody has written in it.

import { applySplices, type Splice } from '../xml'
import type { MarkupElement } from './elements'

export interface TextPiece {
  element: MarkupElement
  text: string
  /** What no letters can take the place of, such as a line break. */
  isFixed?: boolean
}

/**
 * Letters that stay keep their elements, and new ones look like those before them. Undefined where a fixed piece would have to come or go,
 * and where there is no piece that could hold the new letters.
 */
export function withEditedText(
  xml: string,
  pieces: readonly TextPiece[],
  text: string,
  write: (text: string) => string,
): string | undefined {
  const old = pieces.map(piece => piece.text).join('')
  const { head, tail } = commonEnds(old, text)
  const changedTo = old.length - tail
  const added = text.slice(head, text.length - tail)
  const splices: Splice[] = []
  let end = 0
  let isAdded = false
  for (const { element, text: own, isFixed } of pieces) {
    const start = end
    end += own.length
    if (isFixed) {
      if ((start < changedTo && end > head) || added.includes(own)) return undefined
      continue
    }
    const isPlace: boolean = !isAdded && start <= head && head <= end
    isAdded ||= isPlace
    const left =
      old.slice(start, Math.max(start, Math.min(end, head))) + (isPlace ? added : '') + old.slice(Math.max(start, changedTo), end)
    if (left !== own) splices.push({ from: element.from, to: element.to, insert: write(left) })
  }
  return isAdded ? applySplices(xml, splices) : undefined
}

/** How many letters are the same at both ends, without halves of those that take two units. */
function commonEnds(old: string, text: string): { head: number; tail: number } {
  const shorter = Math.min(old.length, text.length)
  let head = 0
  while (head < shorter && old[head] === text[head]) head++
  if (/[\uD800-\uDBFF]$/.test(old.slice(0, head))) head--
  let tail = 0
  while (tail < shorter - head && old.at(-1 - tail) === text.at(-1 - tail)) tail++
  if (/^[\uDC00-\uDFFF]/.test(old.slice(old.length - tail))) tail--
  return { head, tail }
}
