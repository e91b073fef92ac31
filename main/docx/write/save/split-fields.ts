// Fields over several paragraphs, such as a table of contents. Where one has lost its beginning or its end with the paragraph that it
// stood in, other programs take the text that follows for a part of the field, or the document for damaged.

import { findElements, readAttr } from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'

interface FieldMark {
  type: string | undefined
  /** The element that it stands in, and where. */
  position: number
  from: number
  to: number
  hasResult?: boolean
}

interface Fields {
  /** Beginnings without an end, and the reverse. */
  lost: FieldMark[]
  /** In which elements the others begin and end. */
  whole: [from: number, to: number][]
}

export interface BodyElement {
  xml: string
  /** Among the stored elements. */
  index: number | undefined
}

const END = '<w:r><w:fldChar w:fldCharType="end"/></w:r>'

/** A field without its end ends with what is left of it; one without its beginning is text. */
export function withWholeFields(elements: readonly BodyElement[], stored: () => readonly string[]): string[] {
  const texts = elements.map(({ xml }) => xml)
  const { lost } = fieldsIn(texts)
  if (lost.length === 0) return texts
  const before = fieldsIn(stored())
  // Nobody knows what a damaged document means.
  if (before.lost.length > 0) return texts
  const splices = new Map<number, Splice[]>()
  const add = (position: number, splice: Splice): void => {
    const here = splices.get(position) ?? []
    here.push(splice)
    splices.set(position, here)
  }
  for (const { type, position, from, to, hasResult } of lost) {
    if (type !== 'begin') {
      add(position, { from, to, insert: '' })
      continue
    }
    const first = elements[position]!.index ?? -1
    const last = Math.max(first, ...before.whole.flatMap(([start, end]) => (start === first ? [end] : [])))
    const isInField = ({ index = -1 }: BodyElement, at: number): boolean => at >= position && index >= first && index <= last
    // Nobody knows how far one went that begins in a new paragraph.
    const lastLeft = hasResult && first >= 0 ? elements.findLastIndex(isInField) : position
    const end = texts[lastLeft]!.lastIndexOf('</w:p>')
    if (end >= 0) add(lastLeft, { from: end, to: end, insert: END })
  }
  return texts.map((xml, position) => applySplices(xml, splices.get(position) ?? []))
}

function fieldsIn(texts: readonly string[]): Fields {
  const fields: Fields = { lost: [], whole: [] }
  const open: FieldMark[] = []
  for (const [position, xml] of texts.entries()) {
    if (!xml.includes('<w:fldChar')) continue
    for (const { from, to } of findElements(xml, 'w:fldChar')) {
      const mark: FieldMark = { type: readAttr(xml.slice(from, to), 'w:fldCharType'), position, from, to }
      const field = mark.type === 'end' ? open.pop() : open.at(-1)
      if (mark.type === 'begin') open.push(mark)
      else if (!field) fields.lost.push(mark)
      else if (mark.type === 'separate') field.hasResult = true
      else fields.whole.push([field.position, position])
    }
  }
  fields.lost.push(...open)
  return fields
}
