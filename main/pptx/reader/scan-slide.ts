// The text of a slide, cut where its top-level shapes begin and end.

import { TagCursor } from '../../office-graphics/markup'
import { DeckError } from '../model'

export interface SlideScan {
  elements: ShapeSpan[]
  bodyPrefix: string
  bodySuffix: string
}

export interface ShapeSpan {
  /** The name of its tag. */
  name: string
  start: number
  end: number
  /**
   * Absent when the next shape follows directly, and on the last shape, whose trailing text
   * belongs to bodySuffix.
   */
  gapAfter?: string
}

export const SHAPE_TAGS = ['p:sp', 'p:pic', 'p:graphicFrame', 'p:grpSp', 'p:cxnSp', 'mc:AlternateContent']

/** Prefix, spans with their gaps, and suffix give the text back to the byte. */
export function scanSlide(xml: string): SlideScan {
  const tags = new TagCursor(xml)
  while (tags.next()) {
    if (tags.kind === 'open' && tags.name === 'p:spTree') return cutTree(xml, tags)
  }
  throw new DeckError('malformed-slide', 'slide xml has no <p:spTree> element')
}

/**
 * The cursor stands just behind the opening p:spTree tag, so depth 0 means a direct child of the
 * tree.
 */
function cutTree(xml: string, tags: TagCursor): SlideScan {
  const elements: ShapeSpan[] = []
  let depth = 0
  let opened: { name: string; start: number } | undefined
  const close = (span: ShapeSpan): void => {
    const last = elements.at(-1)
    // Whatever lies between two spans goes here, also siblings whose tag is not in SHAPE_TAGS: a
    // shape ending at 500 and the next starting at 540 leave 40 characters.
    const gap = last && xml.slice(last.end, span.start)
    if (gap) last.gapAfter = gap
    elements.push(span)
  }

  while (tags.next()) {
    if (tags.kind === 'open') {
      if (depth === 0) opened = { name: tags.name, start: tags.from }
      depth++
    } else if (tags.kind === 'empty') {
      if (depth === 0 && SHAPE_TAGS.includes(tags.name)) close({ name: tags.name, start: tags.from, end: tags.to })
    } else if (depth > 0) {
      depth--
      // Shapes inside a group close at depth 1 or deeper and so get no span; the group's span
      // covers them.
      if (depth === 0 && SHAPE_TAGS.includes(opened!.name)) close({ ...opened!, end: tags.to })
    } else {
      if (tags.name !== 'p:spTree') {
        throw new DeckError('malformed-slide', `unexpected closing tag </${tags.name}> at spTree level`)
      }
      // With no shapes both cuts fall at the closing tag, so prefix and suffix still join without
      // loss.
      const first = elements[0]?.start ?? tags.from
      const end = elements.at(-1)?.end ?? tags.from
      return { elements, bodyPrefix: xml.slice(0, first), bodySuffix: xml.slice(end) }
    }
  }
  throw new DeckError('malformed-slide', 'slide xml: unterminated <p:spTree>')
}
