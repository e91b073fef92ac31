// Ranges of which one end was deleted with the text that it stood in. Without its end, other programs drop a bookmark, and what refers to it
// shows an error; strict ones take the document for damaged.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { TagCursor, element, findElements, readAttr, type MarkupElement } from '../../../office-graphics/markup'

const OTHER_RANGES = /<w:(bookmark|moveFromRange|moveToRange|perm)(Start|End)(?=[\s/>])[^<>]*?(?:\/>|>\s*<\/w:\1\2>)/g

/** What is left of a moved text or of a part that some may edit is none, and neither is the end of a bookmark alone. */
export function withoutHalfRanges(xml: string, opened: string): string {
  const lost = halfRanges(xml)
  if (lost.size === 0) return xml
  const before = halfRanges(opened)
  const splices = Array.from(lost).flatMap(([key, halves]) => (before.has(key) || key.startsWith('bookmarkStart') ? [] : halves))
  return applySplices(xml, splices)
}

/** By what the marker is called, and its id. A moved paragraph may have left an end before the start. */
function halfRanges(xml: string): Map<string, Splice[]> {
  const found = new Map<string, Splice[]>()
  for (const { 0: text, 1: kind, 2: side, index: from } of xml.matchAll(OTHER_RANGES)) {
    const id = readAttr(text, 'w:id')
    if (side === 'End' && found.delete(`${kind}Start ${id}`)) continue
    const key = `${kind}${side} ${id}`
    const halves = found.get(key) ?? []
    halves.push({ from, to: from + text.length, insert: '' })
    found.set(key, halves)
  }
  return found
}

const MOVES = /<w:(moveFrom|moveTo)(?:(?=[\s/>])|Range(Start|End)(?=[\s/>])[^<>]*?(?:\/>|>\s*<\/w:\1Range\2>))/g

/** Around moved text that somebody has accepted or rejected, these would only go on telling who had moved it. */
export function withoutDecidedMoves(xml: string, opened: string): string {
  const decided = emptyMoves(xml)
  if (decided.size === 0) return xml
  const before = emptyMoves(opened)
  return applySplices(
    xml,
    Array.from(decided).flatMap(([key, ends]) => (before.has(key) ? [] : ends)),
  )
}

function emptyMoves(xml: string): Map<string, Splice[]> {
  const open = new Map<string, Splice>()
  const found = new Map<string, Splice[]>()
  for (const { 0: text, 1: kind, 2: side, index: from } of xml.matchAll(MOVES)) {
    const key = `${kind} ${readAttr(text, 'w:id')}`
    const mark = { from, to: from + text.length, insert: '' }
    const start = open.get(key)
    if (!side) open.clear()
    else if (side === 'Start') open.set(key, mark)
    else if (start) found.set(key, [start, mark])
  }
  return found
}

/** Bookmarks end with the paragraph that they begin in, or before. The same holds for one that was moved behind its end. */
export function withBookmarkEnds(xml: string): string {
  const placesOf = (name: string): Map<string | undefined, MarkupElement> =>
    new Map(findElements(xml, name).map(found => [readAttr(xml.slice(found.from, found.to), 'w:id'), found]))
  const ends = placesOf('w:bookmarkEnd')
  const lost = new Set<string | undefined>()
  const splices: Splice[] = []
  for (const [id, start] of placesOf('w:bookmarkStart')) {
    const end = ends.get(id)
    if (end && end.from > start.from) continue
    lost.add(id)
    if (end) splices.push({ from: end.from, to: end.to, insert: '' })
  }
  if (lost.size === 0) return xml
  const paragraphs: string[][] = []
  let waiting: string[] = []
  const tags = new TagCursor(xml)
  while (tags.next()) {
    const { name, kind, from } = tags
    if (name === 'w:p' && kind === 'open') {
      paragraphs.push(waiting)
      waiting = []
    } else if (name === 'w:p' && kind === 'close') {
      const insert = paragraphs.pop()?.join('')
      if (insert) splices.push({ from, to: from, insert })
    } else if (name === 'w:bookmarkStart') {
      const id = readAttr(tags.text, 'w:id')
      if (lost.delete(id)) (paragraphs.at(-1) ?? waiting).push(element('w:bookmarkEnd', { 'w:id': id }))
    }
  }
  return applySplices(xml, splices)
}
