// A paragraph that a page break cut in two becomes one again.

import { rectHeight, rectUnionAll, rectWidth } from '../measures'
import type { IrBlock, IrLine, IrPage, IrTextBlock } from '../records'
import { roomForFirstWord } from '../text'

/** Either way. */
const STITCH_SIZE_TOL = 1.1
const STITCH_START_TOL_EMS = 0.6
/** Of the widest line: a paragraph that runs on ends in a full one. */
const STITCH_TAIL_FULL_RATIO = 0.9
/** Of the page's height under its text. */
const STITCH_PREV_FILL_MIN = 0.72

/** Changes the pages. */
export function stitchCrossPageParagraphs(pages: readonly IrPage[]): void {
  for (const [index, page] of pages.entries()) {
    const previous = pages[index - 1]
    if (!previous || !isSingleColumn(previous) || !isSingleColumn(page) || !isFull(previous)) continue
    const tail = stitchableText(previous.blocks.at(-1))
    const head = stitchableText(page.blocks[0])
    if (!tail || !head || !runsOn(tail, head)) continue
    tail.stitchedFromLine = tail.lines.length
    tail.lines = [...tail.lines, ...head.lines]
    page.blocks = page.blocks.slice(1)
    for (const column of page.sections!.flatMap(section => section.columns)) column.blocks = column.blocks.filter(block => block !== head)
    page.flowsFromPrev = true
  }
}

function isSingleColumn({ scanned, degraded, canvas, sections = [] }: IrPage): boolean {
  return !scanned && !degraded && !canvas && sections.length <= 1 && sections.every(section => section.columns.length <= 1)
}

function isFull({ blocks, heightPt }: IrPage): boolean {
  return heightPt > 0 && rectHeight(rectUnionAll(blocks.map(block => block.box))) >= STITCH_PREV_FILL_MIN * heightPt
}

function stitchableText(block: IrBlock | undefined): IrTextBlock | undefined {
  const isPlain = block?.kind === 'text' && !block.list && !block.tocEntry && block.cardId === undefined && block.lines.length > 0
  return isPlain ? block : undefined
}

function runsOn(tail: IrTextBlock, head: IrTextBlock): boolean {
  const last = tail.lines.at(-1)!
  const em = lineFontSizePt(last)
  const ratio = lineFontSizePt(head.lines[0]!) / em
  return (
    tail.dir === head.dir &&
    ratio <= STITCH_SIZE_TOL &&
    ratio >= 1 / STITCH_SIZE_TOL &&
    isFullLine(last, tail.lines, head.lines[0]!) &&
    Math.abs(startOf(tail) - startOf(head)) <= STITCH_START_TOL_EMS * em &&
    head.firstLineIndentPt <= STITCH_START_TOL_EMS * em
  )
}

function startOf({ dir, box }: IrTextBlock): number {
  return dir === 'rtl' ? box.x1 : box.x0
}

/** Nearly as wide as the widest, or without room for the next word. */
function isFullLine(last: IrLine, lines: readonly IrLine[], next: IrLine): boolean {
  const width = Math.max(...lines.map(line => rectWidth(line.box)))
  return rectWidth(last.box) >= STITCH_TAIL_FULL_RATIO * width || width - rectWidth(last.box) < roomForFirstWord(next, lineFontSizePt(next))
}

function lineFontSizePt({ spans }: IrLine): number {
  return Math.max(1, ...spans.map(span => span.fontSize))
}
