// Bookmarks of one paragraph. Those that cross-references and tables of contents show enclose a piece of text: the reader notes
// from where to where, counted over the runs, and the writer cuts the runs there and puts markers between the pieces.

import { ownEntry } from '../../../common'
import { attrsOf, type XNode } from '../../office-graphics/xml'
import { element } from '../../office-graphics/markup'
import type { BookmarkTag, DocRun, ParagraphBlock } from '../model'

export interface PlacedBookmark {
  name: string
  from: number
  to: number
}

export interface BookmarkSpanRecorder {
  /** A `w:bookmarkStart` or `w:bookmarkEnd`, with the runs read before it. */
  visit(node: XNode, runs: readonly DocRun[]): void
  /** The spans by name; nothing when no bookmark encloses a part of the paragraph. */
  spans(runs: readonly DocRun[]): ParagraphBlock['hiddenBookmarkSpans']
  /** The spans of the bookmarks that people have named, also those around the whole paragraph. */
  namedSpans(runs: readonly DocRun[]): ParagraphBlock['bookmarkSpans']
  /** The tags of bookmarks that enclose no text of this paragraph, or text of others too. */
  otherTags(): ParagraphBlock['bookmarkTags']
}

const EARLIER = '_was_'
/** Other programs know no longer names. */
const MOST_LETTERS = 40

/**
 * The name in text that a comparison shows as deleted, while the new text has the bookmark. Nobody else knows it; here the text has its
 * bookmark back as soon as somebody rejects the deletion. Nothing where it would be too long.
 */
export function earlierBookmarkName(name: string): string | undefined {
  return name.length + EARLIER.length <= MOST_LETTERS ? EARLIER + name : undefined
}

export function bookmarkNameOf(storedName: string): string {
  return storedName.startsWith(EARLIER) ? storedName.slice(EARLIER.length) : storedName
}

export function bookmarkSpanRecorder(): BookmarkSpanRecorder {
  const marks = new Map<string, { name: string; start: number; end?: number; tags: BookmarkTag[] }>()
  const lateEnds: BookmarkTag[] = []
  // The runs only grow, and a damaged paragraph may have a mark between any two of them.
  let counted = 0
  let units = 0
  const spansOf = (runs: readonly DocRun[], isWanted: (name: string, span: [number, number], total: number) => boolean) => {
    const total = runsUnits(runs)
    const spans: Record<string, [number, number]> = {}
    for (const { name, start, end } of marks.values()) {
      if (end === undefined || Object.hasOwn(spans, name)) continue
      const span: [number, number] = [Math.min(start, end, total), Math.min(Math.max(start, end), total)]
      if (isWanted(name, span, total)) spans[name] = span
    }
    return Object.keys(spans).length > 0 ? spans : undefined
  }
  const unitsBefore = (runs: readonly DocRun[]): number => {
    while (counted < runs.length) units += runsUnits([runs[counted++]!])
    return units
  }
  return {
    visit(node, runs) {
      const { 'w:id': id, 'w:name': storedName = '' } = attrsOf(node)
      if (id === undefined) return
      const name = bookmarkNameOf(storedName)
      const mark = marks.get(id)
      if ('w:bookmarkEnd' in node) {
        const tag: BookmarkTag = { at: unitsBefore(runs), xml: element('w:bookmarkEnd', { 'w:id': id }) }
        if (!mark) lateEnds.push(tag)
        else if (mark.end === undefined) {
          mark.end = tag.at
          mark.tags.push({ ...tag, name: mark.name })
        }
      } else if (name && !mark) {
        const start = unitsBefore(runs)
        marks.set(id, { name, start, tags: [{ name, at: start, xml: element('w:bookmarkStart', { ...attrsOf(node), 'w:name': name }) }] })
      }
    },
    spans: runs => spansOf(runs, (name, [from, to], total) => spansParagraph(name) && (from > 0 || to < total)),
    namedSpans: runs => spansOf(runs, (name, [from, to]) => !name.startsWith('_') && from < to),
    otherTags() {
      const others = [...marks.values()].filter(({ name, start, end }) => {
        const enclosesText = end !== undefined && (spansParagraph(name) || (!name.startsWith('_') && start !== end))
        return !enclosesText
      })
      const tags = [...lateEnds, ...others.flatMap(mark => mark.tags)]
      return tags.length > 0 ? tags : undefined
    },
  }
}

/** Hidden bookmarks around the whole paragraph, around a piece of it, and those that are mere points. */
export function splitSpanningBookmarks(
  names: readonly string[] = [],
  spans: Record<string, readonly number[]> = {},
): { spanning: string[]; placed: PlacedBookmark[]; points: string[] } {
  const spanning: string[] = []
  const placed: PlacedBookmark[] = []
  const points: string[] = []
  for (const name of names) {
    const span = ownEntry(spans, name)
    if (!spansParagraph(name)) points.push(name)
    else if (isSpan(span)) placed.push({ name, from: span[0], to: span[1] })
    else spanning.push(name)
  }
  return { spanning, placed, points }
}

/** The same name always gets the same id. */
export function bookmarkIdOf(name: string): number {
  let hash = 0
  for (let at = 0; at < name.length; at++) hash = (Math.imul(hash, 31) + name.charCodeAt(at)) | 0
  return Math.abs(hash) % 2147483647
}

export function bookmarkStartXml(name: string): string {
  return element('w:bookmarkStart', { 'w:id': bookmarkIdOf(name), 'w:name': name })
}

export function bookmarkEndXml(name: string): string {
  return element('w:bookmarkEnd', { 'w:id': bookmarkIdOf(name) })
}

interface Marker {
  at: number
  /** At one place, the end of a bookmark comes before the start of the next, and an empty bookmark ends after it starts. */
  order: 0 | 1 | 2
  xml: string
}

/** The runs, cut where a bookmark begins or ends inside one, with marker runs between them. */
export function placeBookmarkSpans(
  runs: readonly DocRun[],
  placed: readonly PlacedBookmark[],
  tags: readonly BookmarkTag[] = [],
): DocRun[] {
  if (placed.length + tags.length === 0) return [...runs]
  const total = runsUnits(runs)
  const spanMarkers = placed.flatMap(({ name, from, to }): Marker[] => {
    const start = Math.min(from, total)
    const end = Math.min(Math.max(to, start), total)
    return [
      { at: start, order: 1, xml: bookmarkStartXml(name) },
      { at: end, order: start === end ? 2 : 0, xml: bookmarkEndXml(name) },
    ]
  })
  const starts = new Map<string | undefined, number>()
  const tagMarkers = tags.map(({ name, at, xml }): Marker => {
    const isStart = xml.startsWith('<w:bookmarkStart')
    const order = isStart ? 1 : starts.get(name) === at ? 2 : 0
    if (isStart) starts.set(name, at)
    return { at: Math.min(at, total), order, xml }
  })
  const markers = [...spanMarkers, ...tagMarkers]
  const pieces = cutRuns(
    runs,
    [...new Set(markers.map(marker => marker.at))].toSorted((a, b) => a - b),
  )
  const places: Marker[][] = Array.from({ length: pieces.length + 1 }, () => [])
  for (const marker of markers) places[placeOf(marker, pieces)]!.push(marker)
  return places.flatMap((here, index) => {
    const next = pieces[index]?.run
    const sorted = here.toSorted((a, b) => a.at - b.at || a.order - b.order)
    return [...sorted.map(marker => markerRun(marker.xml, pieces[index - 1]?.run, next)), ...(next ? [next] : [])]
  })
}

interface Piece {
  run: DocRun
  start: number
  end: number
}

function cutRuns(runs: readonly DocRun[], cuts: readonly number[]): Piece[] {
  let start = 0
  return runs.flatMap(run => {
    const pieces: Piece[] = []
    const runStart = start
    const end = start + runUnits(run)
    let textAt = 0
    for (const cut of isAtomic(run) ? [] : cuts) {
      const length = wholeCharacters(run.text, cut - runStart)
      if (length <= textAt || length > run.text.length || cut >= end) continue
      const { image: _, xeTerm: __, ...piece } = run
      pieces.push({ run: { ...piece, text: run.text.slice(textAt, length) }, start, end: cut })
      textAt = length
      start = cut
    }
    pieces.push({ run: textAt > 0 ? { ...run, text: run.text.slice(textAt) } : run, start, end })
    start = end
    return pieces
  })
}

/** Before which piece: a run that can't be cut lies wholly inside a bookmark that begins or ends in it. */
function placeOf({ at, order }: Marker, pieces: readonly Piece[]): number {
  const index = pieces.findIndex(({ start, end }) => start === at || (start < at && at < end))
  if (index < 0) return pieces.length
  return order === 1 || pieces[index]!.start === at ? index : index + 1
}

/** A marker between two runs of one link, of one content control or of one tracked change stays inside it. */
function markerRun(rangeMarkXml: string, previous: DocRun | undefined, next: DocRun | undefined): DocRun {
  const marker: DocRun = { text: '', rangeMarkXml }
  if (!previous || !next) return marker
  if (previous.link && previous.link.href === next.link?.href) marker.link = previous.link
  if (previous.controls && JSON.stringify(previous.controls) === JSON.stringify(next.controls)) marker.controls = previous.controls
  const { ins, del } = previous
  if ((ins || del) && JSON.stringify([ins, del]) === JSON.stringify([next.ins, next.del]))
    Object.assign(marker, ins && { ins }, del && { del })
  return marker
}

/** A cut never parts the two halves of a character. */
function wholeCharacters(text: string, length: number): number {
  return /[\uD800-\uDBFF]/.test(text[length - 1] ?? '') && /[\uDC00-\uDFFF]/.test(text[length] ?? '') ? length - 1 : length
}

function runUnits(run: DocRun): number {
  if (run.math || run.ruby || run.noteRef) return 1
  return run.text.length + (run.image ? 1 : 0) + (run.xeTerm === undefined ? 0 : 1)
}

function runsUnits(runs: readonly DocRun[]): number {
  return runs.reduce((sum, run) => sum + runUnits(run), 0)
}

function isAtomic(run: DocRun): boolean {
  return Boolean(run.math || run.ruby || run.noteRef || run.refField || run.instrField || run.fldBeginXml || run.fieldXml)
}

function spansParagraph(name: string): boolean {
  return name.startsWith('_Ref') || name.startsWith('_Toc')
}

function isSpan(span: readonly number[] | undefined): span is readonly [number, number] {
  if (!Array.isArray(span) || span.length !== 2 || !span.every(Number.isInteger)) return false
  return span[0] >= 0 && span[0] <= span[1]
}
