// Pages whose text simply went on because the one before was full. No break stands between them: a sentence more on the first page would
// leave the second nearly empty.

import { groupedBy } from '../../../common'
import { isInFlow, median, rectHeight, type IrBlock, type IrPage, type IrTextBlock } from '../layout'
import { textBottomOf, type PageGeometry } from './page-geometry'
import { linePitchTwips, maxFontSizePt } from './text-measures'
import { TWIPS_PER_PT } from './units'

/** No program leaves a single line of a paragraph on a page. */
const LEAST_LINES = 2
/** Lines: pages end at slightly different places, and some keep more together than can be seen. */
const TOLERANCE = 2

/** Marks them, and gives their first paragraphs the space above that those like them have. */
export function runOnPages(pages: readonly IrPage[], geo: PageGeometry): void {
  const spaces = spacesAbove(pages)
  for (const [index, page] of pages.entries()) {
    const before = pages[index - 1]
    if (!before || !isPlain(before) || !isPlain(page)) continue
    const [first] = page.blocks
    if (!page.flowsFromPrev && first && !hadRoom(before, page, geo)) {
      page.flowsFromPrev = true
      if (first.kind === 'text') first.spacingBeforePt ??= spaces.get(lookOf(first))
    }
    if (page.flowsFromPrev) before.flowsToNext = true
  }
}

/** Other pages are pictures, or hold everything at its place. */
function isPlain({ scanned, degraded, canvas, sections = [], bgRender }: IrPage): boolean {
  return !scanned && !degraded && !canvas && !bgRender && sections.every(section => section.columns.length === 1)
}

/** Whether what comes next would have fitted: then somebody wanted a new page. */
function hadRoom(page: IrPage, { blocks: next }: IrPage, geo: PageGeometry): boolean {
  const ends = page.blocks.filter(isInFlow).map(block => block.box.y0)
  if (ends.length === 0) return true
  const roomPt = Math.min(...ends) - textBottomOf(page, geo)
  const [first] = next
  const linePt = first?.kind === 'text' ? linePitchPt(first) : first?.kind === 'table' ? leastHeightPt(next) : 0
  return roomPt > leastHeightPt(next) + TOLERANCE * linePt
}

/** What has to fit so that the first of the blocks can begin. A heading stays with the text below it. */
export function leastHeightPt([first, second]: readonly IrBlock[]): number {
  if (!first) return 0
  const { spacingBeforePt = 0 } = first
  if (first.kind === 'table') return spacingBeforePt + Math.max(...(first.rows[0] ?? []).map(cell => rectHeight(cell.box)))
  if (first.kind === 'image') return spacingBeforePt + rectHeight(first.box)
  // Two lines cannot be parted into two and two.
  const lines = first.lines.length <= LEAST_LINES + 1 ? first.lines.length : LEAST_LINES
  const own = spacingBeforePt + lines * linePitchPt(first)
  const isHeading = first.lines.length === 1 && second?.kind === 'text' && second.lines.length > 1
  return isHeading ? own + leastHeightPt([second]) : own
}

function linePitchPt(block: IrTextBlock): number {
  return linePitchTwips(block) / TWIPS_PER_PT
}

/** The usual space above paragraphs that look alike. */
function spacesAbove(pages: readonly IrPage[]): Map<string, number> {
  const texts = pages.flatMap(({ blocks }) => blocks.filter(block => block.kind === 'text'))
  const spaced = groupedBy(
    texts.filter(text => text.spacingBeforePt),
    lookOf,
  )
  return new Map(Array.from(spaced, ([look, alike]) => [look, median(alike.map(text => text.spacingBeforePt!))]))
}

function lookOf(block: IrTextBlock): string {
  return [Math.round(maxFontSizePt(block)), block.lines[0]?.spans[0]?.bold, Boolean(block.list)].join()
}
