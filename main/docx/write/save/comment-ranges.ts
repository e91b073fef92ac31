// Comments that an edit has left with two ends, or with one: other programs show them on other words then, or not at all.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { element, readAttr } from '../../../office-graphics/markup'

interface Marker {
  kind: 'RangeStart' | 'RangeEnd' | 'Reference'
  from: number
  to: number
}

const MARKER = /<w:comment(RangeStart|RangeEnd|Reference)(?=[\s/>])[^<>]*?(?:\/>|>\s*<\/w:comment\1>)/g

/** What was so before the edit stays so. */
export function withWholeCommentRanges(xml: string, before: string): string {
  if (!xml.includes('<w:commentRange')) return xml
  const old = markersIn(before)
  const splices: Splice[] = []
  for (const [id, markers] of markersIn(xml)) {
    if (kindsOf(markers) !== kindsOf(old.get(id))) splices.push(...repairs(xml, id, markers))
  }
  return splices.length > 0 ? applySplices(xml, splices) : xml
}

function repairs(xml: string, id: string, markers: readonly Marker[]): Splice[] {
  const of = (kind: Marker['kind']): Marker[] => markers.filter(marker => marker.kind === kind)
  const [start, ...otherStarts] = of('RangeStart')
  const [reference] = of('Reference')
  const ends = of('RangeEnd')
  const end = start && ends.find(({ from }) => from > start.from)
  const dropped = [...otherStarts, ...ends.filter(other => other !== end)]
  const splices: Splice[] = dropped.map(({ from, to }) => ({ from, to, insert: '' }))
  if (!start || end) return splices
  // The run around the reference.
  const at = reference ? Math.max(xml.lastIndexOf('<w:r>', reference.from), xml.lastIndexOf('<w:r ', reference.from)) : -1
  if (at > start.from) return [...splices, { from: at, to: at, insert: element('w:commentRangeEnd', { 'w:id': id }) }]
  return [...splices, { from: start.from, to: start.to, insert: '' }]
}

function markersIn(xml: string): Map<string, Marker[]> {
  const found = new Map<string, Marker[]>()
  for (const { 0: text, 1: kind, index: from } of xml.matchAll(MARKER)) {
    const id = readAttr(text, 'w:id')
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
