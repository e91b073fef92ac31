// Comments that an edit has left with two ends, with one, or without what names them: other programs show them on other words then, or not
// at all.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { element, readAttr } from '../../../office-graphics/markup'

/**
 * `from` and `to` are offsets in the text that was searched, with `to` just behind the marker.
 */
interface Marker {
  kind: 'RangeStart' | 'RangeEnd' | 'Reference'
  from: number
  to: number
}

/**
 * Takes a marker as an empty tag or as a start tag with its end tag right behind it.
 */
const MARKER = /<w:comment(RangeStart|RangeEnd|Reference)(?=[\s/>])[^<>]*?(?:\/>|>\s*<\/w:comment\1>)/g

/** What was so before the edit stays so. */
export function withWholeCommentRanges(xml: string, opened: string): string {
  if (!xml.includes('<w:commentRange')) return xml
  const old = markersIn(opened)
  const splices: Splice[] = []
  for (const [id, markers] of markersIn(xml)) {
    const before = old.get(id)
    // A comment that the opened text lacks counts as named, so it gets a reference if it has none.
    const wasNamed = before?.some(({ kind }) => kind === 'Reference') ?? true
    // The kinds are compared in their order. A lone start that was alone before is left so, while
    // a new comment differs from nothing and always goes through repairs, which changes nothing if
    // it is whole.
    if (kindsOf(markers) !== kindsOf(before)) splices.push(...repairs(xml, id, markers, wasNamed))
  }
  return splices.length > 0 ? applySplices(xml, splices) : xml
}

function repairs(xml: string, id: string, markers: readonly Marker[], wasNamed: boolean): Splice[] {
  const of = (kind: Marker['kind']): Marker[] => markers.filter(marker => marker.kind === kind)
  const [start, ...otherStarts] = of('RangeStart')
  const [reference] = of('Reference')
  const ends = of('RangeEnd')
  // The first end behind the first start is kept. With starts at 10 and 50 and ends at 5 and 80,
  // the range becomes 10 to 80, and the markers at 50 and 5 go.
  const end = start && ends.find(({ from }) => from > start.from)
  const dropped = [...otherStarts, ...ends.filter(other => other !== end)]
  const splices: Splice[] = dropped.map(({ from, to }) => ({ from, to, insert: '' }))
  if (!start || (end && (reference || !wasNamed))) return splices
  if (end) return [...splices, ...namedAgain(xml, id, end)]
  // The run around the reference.
  const at = reference ? Math.max(xml.lastIndexOf('<w:r>', reference.from), xml.lastIndexOf('<w:r ', reference.from)) : -1
  // The missing end goes right before the run of the reference, provided that this run begins
  // after the start. Otherwise the start goes too.
  if (at > start.from) return [...splices, { from: at, to: at, insert: element('w:commentRangeEnd', { 'w:id': id }) }]
  return [...splices, { from: start.from, to: start.to, insert: '' }]
}

/** The run that names it needs a paragraph. */
function namedAgain(xml: string, id: string, { from, to }: Marker): Splice[] {
  const run = `<w:r>${element('w:commentReference', { 'w:id': id })}</w:r>`
  const paragraphEnd = xml.lastIndexOf('</w:p>', from)
  // If the last paragraph end before the marker comes after the last paragraph start, the marker
  // stands between paragraphs. It then moves to the end of the paragraph before, with the run
  // behind it.
  const isBetween = paragraphEnd > Math.max(xml.lastIndexOf('<w:p>', from), xml.lastIndexOf('<w:p ', from))
  if (!isBetween) return [{ from: to, to, insert: run }]
  return [
    { from: paragraphEnd, to: paragraphEnd, insert: xml.slice(from, to) + run },
    { from, to, insert: '' },
  ]
}

function markersIn(xml: string): Map<string, Marker[]> {
  const found = new Map<string, Marker[]>()
  for (const { 0: text, 1: kind, index: from } of xml.matchAll(MARKER)) {
    const id = readAttr(text, 'w:id')
    // Markers without an id are not listed, so they stay as they are.
    if (id === undefined) continue
    const markers = found.get(id) ?? []
    markers.push({ kind: kind as Marker['kind'], from, to: from + text.length })
    found.set(id, markers)
  }
  return found
}

function kindsOf(markers: readonly Marker[] = []): string {
  return markers.map(({ kind }) => kind).join()
}
