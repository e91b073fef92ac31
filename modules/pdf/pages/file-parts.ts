// Which pages go into which file when a document is divided.

import type { PdfPart } from '../../../main/hosts/pdf/channels'
import type { OutlineEntry } from '../engine/messages'

/** What the user writes, such as "1-3, 7, 9-". Nothing for what cannot be meant. */
export function partsByRanges(written: string, pageCount: number): PdfPart[] | undefined {
  const ranges = written.split(/[,;\n]/).filter(range => range.trim() !== '')
  const parts = ranges.flatMap(range => {
    const [, from, dash, to] = /^\s*(\d+)\s*(?:([-–])\s*(\d*))?\s*$/.exec(range) ?? []
    const first = Number(from)
    const last = to ? Number(to) : dash ? pageCount : first
    return first >= 1 && last >= first && last <= pageCount ? partOf('', first - 1, last) : []
  })
  return parts.length === ranges.length && parts.length > 0 ? parts : undefined
}

/** A file for each entry of the highest level that has several. `pages` are those of the document in the order in which they are shown. */
export function partsByOutline(outline: readonly OutlineEntry[], pages: readonly number[]): PdfPart[] {
  let entries = outline
  while (entries.length === 1 && entries[0]!.children.length > 0) entries = entries[0]!.children
  const starts = new Map<number, string>()
  for (const { title, target } of entries) {
    const place = target ? pages.indexOf(target.page) : -1
    if (place >= 0 && !starts.has(place)) starts.set(place, title)
  }
  if (!starts.has(0)) starts.set(0, '')
  const sorted = [...starts].toSorted(([one], [other]) => one - other)
  return sorted.map(([start, title], at) => partOf(title, start, sorted[at + 1]?.[0] ?? pages.length))
}

function partOf(title: string, from: number, to: number): PdfPart {
  return { title, pages: Array.from({ length: to - from }, (_, at) => from + at) }
}
