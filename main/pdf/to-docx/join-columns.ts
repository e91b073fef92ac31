// Text that fills a column flows into the next by itself. A break between them would keep it from doing so once somebody types.

import { joinParagraphs, rectWidth, type IrPage, type IrSection } from '../layout'
import { textBottomOf, type PageGeometry } from './page-geometry'

/** Less than a few lines: the next paragraph did not fit. */
const REST_MAX_PT = 36

/** Paragraphs that the end of a column cut in two become one again. Changes the pages. */
export function joinColumns(pages: readonly IrPage[], geo: PageGeometry): void {
  for (const [index, page] of pages.entries()) {
    for (const section of page.sections ?? []) {
      // From the end, so that a paragraph may go on over several columns.
      for (let at = section.columns.length - 1; at > 0; at--) {
        if (isFullColumn(page, section, at - 1, geo) || isBalanced(section, at - 1)) joinInto(section, at - 1, page, section, at)
      }
    }
    const next = pages[index + 1]
    const [last, first] = [page.sections?.at(-1), next?.sections?.[0]]
    if (!next || !last || !first || !isFlowing(page) || !isFlowing(next)) continue
    const end = last.columns.length - 1
    const isAlike = end > 0 && first.columns.length === last.columns.length
    if (!isAlike || !isFullColumn(page, last, end, geo)) continue
    joinInto(last, end, next, first, 0)
    next.flowsFromPrev = true
  }
}

/** Whether a column goes on in the next because there is no more room in it. */
export function isFullColumn(page: IrPage, section: IrSection, at: number, geo: PageGeometry): boolean {
  const { blocks } = section.columns[at]!
  const bottom = Math.min(...blocks.map(block => block.box.y0))
  // Columns above other text end alike by themselves, those at the end of a page do not.
  const lowest = section === page.sections?.at(-1) ? textBottomOf(page, geo) : section.box.y0
  return blocks.length > 0 && bottom - lowest <= REST_MAX_PT
}

/** At the end of a text programs make its columns equally long. */
function isBalanced({ columns }: IrSection, at: number): boolean {
  const bottoms = columns.map(({ blocks }) => Math.min(...blocks.map(block => block.box.y0)))
  return bottoms[at]! - Math.min(...bottoms) <= REST_MAX_PT
}

function joinInto(section: IrSection, at: number, page: IrPage, next: IrSection, nextAt: number): boolean {
  const [column, other] = [section.columns[at]!, next.columns[nextAt]!]
  const apart = other.box.x0 - column.box.x0
  return joinParagraphs(column.blocks.at(-1), page, other.blocks[0], { width: rectWidth(column.box), apart })
}

function isFlowing({ scanned, degraded, canvas }: IrPage): boolean {
  return !scanned && !degraded && !canvas
}
