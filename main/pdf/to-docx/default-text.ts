// The look of most of the text becomes that of the document, so that new paragraphs, numbers of lists and page numbers have it too.

import type { StyleUpsert } from '../../docx'
import type { IrPage } from '../layout'
import { textBlocksOf } from '../rebuild'

export function defaultTextStyle(pages: readonly IrPage[]): StyleUpsert[] {
  const lengths = new Map<string, { font: string; sizeHalfPoints: number; length: number }>()
  for (const span of pages.flatMap(textBlocksOf).flatMap(block => block.lines.flatMap(line => line.spans))) {
    const [font, sizeHalfPoints] = [span.fontFamily, Math.round(span.fontSize * 2)]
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
