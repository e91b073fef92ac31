// Entries of a table of contents. Tab stops of presentations have no dots, so those are text.

import { EMU_PER_PT } from '../../office-graphics/geometry'
import { element } from '../../office-graphics/markup'
import { rootOf, type XNode } from '../../office-graphics/xml'
import { sum, type IrTextBlock, type IrTocEntry } from '../layout'
import type { Measurer, Stop } from '../rebuild'

/** In font sizes, for a font that nobody can measure. */
const DOT_EMS = 0.28
const LETTER_EMS = 0.55

export interface ContentsEnd {
  /** With the dots before it and a tab between. */
  pageNumber: string
  /** From the left edge of the text. */
  tabPt: number
}

export function contentsEnd(
  { lines, box }: IrTextBlock,
  { pageNumber, hasLeader }: IrTocEntry,
  measure: Measurer,
  leftPt: number,
): ContentsEnd {
  const last = lines.at(-1)?.spans.at(-1)
  const tabPt = box.x1 - leftPt
  if (!last || !hasLeader) return { pageNumber: `\t${pageNumber}`, tabPt }
  const { fontFamily, fontSize, bold, italic } = last
  const dotPt = measure('.', fontFamily, fontSize, bold, italic) ?? DOT_EMS * fontSize
  // The box of the title holds the dots that were taken out of it.
  const titlePt = sum(
    lines
      .at(-1)!
      .spans.map(
        span => measure(span.text, span.fontFamily, span.fontSize, span.bold, span.italic) ?? LETTER_EMS * span.fontSize * span.text.length,
      ),
  )
  const roomPt = box.x1 - box.x0 - titlePt - (pageNumber.length + 1) * LETTER_EMS * fontSize
  return { pageNumber: `${'.'.repeat(Math.max(0, Math.floor(roomPt / dotPt)))}\t${pageNumber}`, tabPt }
}

/** The properties of a paragraph with tab stops, which no field of a paragraph tells. */
export function tabStopProperties(stops: readonly Stop[]): XNode {
  const tabs = stops.map(({ pt, isEnd }) => element('a:tab', { pos: Math.round(pt * EMU_PER_PT), algn: isEnd ? 'r' : 'l' }))
  return rootOf(element('a:pPr', {}, element('a:tabLst', {}, tabs.join(''))))
}
