// What holds for the whole document. The look of most of the text becomes its own, so that new paragraphs, numbers of lists and page
// numbers have it too.

import type { StyleUpsert } from '../../docx'
import type { IrPage } from '../layout'
import { textBlocksOf } from '../rebuild'
import { halfPoints } from './units'

/** A share of all lines. Now and then a compound ends one anyway. */
const HYPHENATED_MIN_SHARE = 0.02
const HYPHENATED_MIN_LINES = 3

/** Whether words were parted: then they have to be again, or the text gets longer. */
export function isHyphenated(pages: readonly IrPage[]): boolean {
  const lines = pages.flatMap(textBlocksOf).flatMap(block => block.lines)
  const count = lines.filter(line => line.endsWithHyphen).length
  return count >= HYPHENATED_MIN_LINES && count >= HYPHENATED_MIN_SHARE * lines.length
}

export function defaultTextStyle(pages: readonly IrPage[]): StyleUpsert[] {
  const lengths = new Map<string, { font: string; sizeHalfPoints: number; length: number }>()
  for (const span of pages.flatMap(textBlocksOf).flatMap(block => block.lines.flatMap(line => line.spans))) {
    const [font, sizeHalfPoints] = [span.fontFamily, halfPoints(span.fontSize)]
    const look = lengths.get(`${sizeHalfPoints} ${font}`) ?? { font, sizeHalfPoints, length: 0 }
    look.length += span.text.length
    lengths.set(`${sizeHalfPoints} ${font}`, look)
  }
  const [most] = Array.from(lengths.values()).toSorted((a, b) => b.length - a.length)
  if (!most) return []
  const { font, sizeHalfPoints } = most
  const rPr = { ...(font && { font }), ...(sizeHalfPoints > 0 && { sizeHalfPoints }) }
  return [{ styleId: 'Normal', name: 'Normal', type: 'paragraph', kestroMerge: { docDefaults: true, rPr } }]
}
