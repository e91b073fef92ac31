// Whether a text that was changed in one place is as well-formed as before. Only the piece between the common ends is read: a save of a long
// document changes a paragraph, and to read all of it again would take half as long as the save.

import { hasForbidden, readStartTag } from './well-formed'

/** Compared at once, which is much faster than letter by letter. */
const STEP = 16_384

/** False where only the whole text can tell. */
export function isSoundChange(old: string, xml: string): boolean {
  // "<" would not always begin a tag.
  if (old.includes('<!') || xml.includes('<!')) return false
  const head = commonHead(old, xml)
  const tail = commonTail(old, xml, Math.min(old.length, xml.length) - head)
  const from = xml.lastIndexOf('<', head - 1)
  const to = xml.indexOf('<', xml.length - tail)
  const root = rootTag(xml)
  // The ends of the root have to lie outside.
  if (head === 0 || !root || from < root.end || to < 0 || xml.lastIndexOf('</') < to) return false
  const now = outlineOf(xml.slice(from, to))
  const before = outlineOf(old.slice(from, old.length - (xml.length - to)))
  return (
    now !== undefined &&
    now.ends === before?.ends &&
    [...now.prefixes].every(prefix => prefix === 'xml' || root.declared.includes(prefix) || before.prefixes.has(prefix))
  )
}

function commonHead(a: string, b: string): number {
  const most = Math.min(a.length, b.length)
  let at = 0
  while (at + STEP <= most && a.slice(at, at + STEP) === b.slice(at, at + STEP)) at += STEP
  while (at < most && a.charCodeAt(at) === b.charCodeAt(at)) at++
  return at
}

function commonTail(a: string, b: string, most: number): number {
  const part = (text: string, length: number): string => text.slice(text.length - length - STEP, text.length - length)
  let length = 0
  while (length + STEP <= most && part(a, length) === part(b, length)) length += STEP
  while (length < most && a.charCodeAt(a.length - 1 - length) === b.charCodeAt(b.length - 1 - length)) length++
  return length
}

function rootTag(xml: string): { declared: readonly string[]; end: number } | undefined {
  const at = xml.search(/<[^?]/)
  const tag = at < 0 ? undefined : readStartTag(xml, at + 1)
  return typeof tag === 'object' ? tag : undefined
}

interface Outline {
  /** The elements that it closes and does not begin, and those that it leaves open. */
  ends: string
  /** Those that it uses and does not declare. */
  prefixes: ReadonlySet<string>
}

/** Nothing for a piece with a fault. */
function outlineOf(piece: string): Outline | undefined {
  if (hasForbidden(piece)) return undefined
  const closed: string[] = []
  const open: { name: string; declared: readonly string[] }[] = []
  const prefixes = new Set<string>()
  for (let at = piece.indexOf('<'); at >= 0; at = piece.indexOf('<', at)) {
    if (piece[at + 1] === '/') {
      const end = piece.indexOf('>', at)
      const name = piece.slice(at + 2, end).trimEnd()
      const element = open.pop()
      if (end < 0 || (element && element.name !== name)) return undefined
      if (!element) closed.push(name)
      at = end
      continue
    }
    const tag = readStartTag(piece, at + 1)
    if (typeof tag === 'string') return undefined
    const isDeclared = (prefix: string): boolean => [tag, ...open].some(({ declared }) => declared.includes(prefix))
    for (const prefix of tag.used) if (!prefixes.has(prefix) && !isDeclared(prefix)) prefixes.add(prefix)
    if (!tag.isEmpty) open.push(tag)
    at = tag.end
  }
  return { ends: `${closed.join()} ${open.map(({ name }) => name).join()}`, prefixes }
}
