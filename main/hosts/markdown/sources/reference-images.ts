// Pictures shown by reference, as in ![alt][name]: their address stands on a line of its own, [name]: address "title".

import type { FoundSource } from './markdown-images'
import { withoutEscapes } from './ranges'

const DEFINITION = /^[ >]*\[(?!\^)((?:\\[^]|[^\\[\]]){1,999})\]:[ \t]*(?:\r?\n[ \t]*)?(?:<([^<>\n]*)>|([^\s<]\S*))/gm

/** The addresses that the labels stand for. Links have such lines too, so only labels of pictures are looked up. */
export function definitionRanges(text: string, imageLabels: readonly string[]): FoundSource[] {
  if (imageLabels.length === 0) return []
  const wanted = new Set(imageLabels.map(plainLabel))
  const ranges: FoundSource[] = []
  for (const { 0: found, 1: label, 2: bracketed, 3: bare, index } of text.matchAll(DEFINITION)) {
    // The first definition of a label is the one that counts.
    if (!wanted.delete(plainLabel(label!))) continue
    const end = index + found.length - (bracketed === undefined ? 0 : 1)
    const written = bracketed ?? bare!
    if (written) ranges.push({ start: end - written.length, end, source: withoutEscapes(written) })
  }
  return ranges
}

function plainLabel(label: string): string {
  return label.trim().replace(/\s+/g, ' ').toLowerCase()
}
