// What stands apart in a line keeps its place by a tab: the value behind a label, the date beside a name.

import type { TabStop } from '../../docx'
import type { IrTextBlock } from '../layout'
import { twips } from './units'

const AMOUNT = /^[^\p{L}]*\d[^\p{L}]*$/u
const SAME_STOP_PT = 2

/** From `leftPt`, where the text of its column or cell begins. None where the text's own place depends on its width. */
export function tabStopsOf({ lines, align, dir }: IrTextBlock, leftPt: number): TabStop[] {
  if (dir === 'rtl' || align === 'center' || align === 'right') return []
  const stops = lines.flatMap(({ spans }) =>
    spans.flatMap((span, index): { val: 'left' | 'right'; pt: number }[] => {
      if (!span.isApart) return []
      const next = spans.findIndex((other, at) => at > index && other.isApart)
      const piece = spans.slice(index, next < 0 ? undefined : next)
      const isAmount = AMOUNT.test(piece.map(({ text }) => text).join(''))
      return [isAmount ? { val: 'right', pt: piece.at(-1)!.box.x1 } : { val: 'left', pt: span.box.x0 }]
    }),
  )
  return stops
    .toSorted((a, b) => a.pt - b.pt)
    .filter(({ pt }, index, all) => pt > leftPt && (index === 0 || pt - all[index - 1]!.pt > SAME_STOP_PT))
    .map(({ val, pt }) => ({ val, pos: twips(pt - leftPt) }))
}
