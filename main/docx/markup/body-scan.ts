// The body of the main part, cut into its top-level elements by their places in the text.

import { CodedError } from '../../../common'
import type { BodyElement } from '../model'
import { TagCursor } from '../../office-graphics/markup'

export class BodyScanError extends CodedError<'no-body' | 'stray-end-tag'> {}

const OUTSIDE = -1

export interface BodyScan {
  elements: BodyElement[]
  /** From the first element to the end of the last: what a save replaces with the new blocks. */
  innerStart: number
  innerEnd: number
}

/** Some writers leave a second `w:body` behind the first; the elements of all bodies form one list, which ends after `most`. */
export function scanBody(documentXml: string, most = Infinity): BodyScan {
  const tags = new TagCursor(documentXml)
  const elements: BodyElement[] = []
  let bodyStart: number | undefined
  let depth = OUTSIDE
  let name = ''
  let start = 0
  while (elements.length < most && tags.next()) {
    const { kind } = tags
    if (depth === OUTSIDE) {
      if (kind === 'close' || tags.name !== 'w:body') continue
      bodyStart ??= tags.to
      if (kind === 'open') depth = 0
      continue
    }
    if (depth === 0) {
      name = tags.name
      start = tags.from
    }
    if (kind === 'open') depth++
    else if (kind === 'empty') {
      if (depth === 0) elements.push({ name, start, end: tags.to })
    } else if (depth > 0) {
      if (--depth === 0) elements.push({ name, start, end: tags.to })
    } else if (name === 'w:body') depth = OUTSIDE
    else throw new BodyScanError('stray-end-tag', `unexpected closing tag </${name}> at body level`)
  }
  if (bodyStart === undefined) throw new BodyScanError('no-body', 'document.xml has no <w:body> element')
  return { elements, innerStart: elements[0]?.start ?? bodyStart, innerEnd: elements.at(-1)?.end ?? bodyStart }
}
