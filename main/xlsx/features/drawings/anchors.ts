// Anchors: each object of a drawing with the cells that it covers.

import { element, type ElementEntry } from '../../../office-graphics/markup'
import { localName } from '../../../office-graphics/xml'
import type { DrawingAnchor } from '../../contract'

const ANCHORS = ['twoCellAnchor', 'oneCellAnchor', 'absoluteAnchor']

type Corner = 'from' | 'to'

/** In document order, wherever they lie: so the records of objects count them. */
export function anchorsOf(elements: readonly ElementEntry[]): ElementEntry[] {
  return elements.filter(({ name, complete }) => complete && ANCHORS.includes(localName(name)))
}

/** `prefix` is that of the drawing's own elements, with its colon. */
export function markerXml(prefix: string, corner: Corner, anchor: DrawingAnchor): string {
  const values =
    corner === 'from'
      ? { col: anchor.fromColumn, colOff: anchor.fromColumnOffset, row: anchor.fromRow, rowOff: anchor.fromRowOffset }
      : { col: anchor.toColumn, colOff: anchor.toColumnOffset, row: anchor.toRow, rowOff: anchor.toRowOffset }
  const content = Object.entries(values).map(([name, value]) => element(prefix + name, {}, String(value)))
  return element(prefix + corner, {}, content.join(''))
}

/** Ids are unique within a drawing; the first is 2. */
export function nextShapeId(drawingXml: string): number {
  const ids = Array.from(drawingXml.matchAll(/<(?:[\w.-]+:)?cNvPr\s[^<>]*\bid="(\d{1,9})"/g), ([, id]) => Number(id))
  return ids.reduce((max, id) => Math.max(max, id), 1) + 1
}
