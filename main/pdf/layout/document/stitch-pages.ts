// A paragraph that a page break cut in two becomes one again.

import { rectHeight, rectUnionAll, rectWidth } from '../measures'
import { isInFlow, type IrBlock, type IrLine, type IrPage, type IrTextBlock } from '../records'
import { areSentences, roomForFirstWord } from '../text'
import { textAboveFigures, textBelowFigures } from './figures'

/** Either way. */
const STITCH_SIZE_TOL = 1.1
const STITCH_START_TOL_EMS = 0.6
const HANGING_MAX_EMS = 6
/** A share of the widest line: a paragraph that runs on ends in a full one. */
const STITCH_TAIL_FULL_RATIO = 0.9
/** Punctuation may hang out a little. */
const JUSTIFIED_END_TOL_EMS = 0.4
/** A share of the page's height under its text. */
const STITCH_PREV_FILL_MIN = 0.72

/** Changes the pages. */
export function stitchCrossPageParagraphs(pages: readonly IrPage[]): void {
  // A page may lose its first paragraph to the one before, or all it has.
  const full = new Set(pages.filter(isFull))
  let above: readonly IrBlock[] = []
  for (const [index, page] of pages.entries()) {
    const previous = pages[index - 1]
    if (previous && isSingleColumn(previous) && isSingleColumn(page) && full.has(previous)) {
      if (joinParagraphs(above, page, page.blocks, { width: textWidth(previous) })) page.flowsFromPrev = true
    }
    if (page.blocks.length > 0 || !page.flowsFromPrev) above = page.blocks
  }
}

/** Where text goes on: the width of its lines, and how far the place lies to the right of the one before. */
interface NextPlace {
  width: number
  apart?: number
}

/**
 * Moves lines of a page to the end of the paragraph above, if that goes on in them. Figures may stand between the two: they come after it
 * then.
 */
export function joinParagraphs(above: readonly IrBlock[], page: IrPage, below: readonly IrBlock[], place: NextPlace): boolean {
  const [own, next] = [above.filter(isInFlow), below.filter(isInFlow)]
  const [before, after] = [textAboveFigures(own), textBelowFigures(next)]
  const tail = stitchableText(before)
  const head = stitchableText(after)
  if (!tail || !head || head.list || !runsOn(tail, head, place)) return false
  const areApart = before !== own.at(-1) || after !== next[0]
  if (areApart && isOneText(tail, head) === undefined && areSentences(tail.lines.at(-1)!, head.lines[0]!)) return false
  // A full line by itself reaches the right edge, as text that stands there does.
  if (tail.lines.length === 1 && tail.align !== 'justify') tail.align = head.align
  tail.stitchedFromLine ??= tail.lines.length
  tail.lines = [...tail.lines, ...head.lines]
  page.blocks = page.blocks.filter(block => block !== head)
  for (const column of page.sections!.flatMap(section => section.columns)) column.blocks = column.blocks.filter(block => block !== head)
  return true
}

function isSingleColumn({ scanned, degraded, canvas, sections = [] }: IrPage): boolean {
  return !scanned && !degraded && !canvas && sections.length <= 1 && sections.every(section => section.columns.length <= 1)
}

function isFull({ blocks, heightPt }: IrPage): boolean {
  return heightPt > 0 && rectHeight(rectUnionAll(blocks.map(block => block.box))) >= STITCH_PREV_FILL_MIN * heightPt
}

function stitchableText(block: IrBlock | undefined): IrTextBlock | undefined {
  const isPlain =
    block?.kind === 'text' &&
    !block.tocEntry &&
    block.cardId === undefined &&
    block.lines.length > 0 &&
    !block.lines.some(line => line.hardBreakBefore)
  return isPlain ? block : undefined
}

/** A single line does not tell whether it is full, so the place does. */
function runsOn(tail: IrTextBlock, head: IrTextBlock, { width, apart = 0 }: NextPlace): boolean {
  const last = tail.lines.at(-1)!
  const em = lineFontSizePt(last)
  const ratio = lineFontSizePt(head.lines[0]!) / em
  return (
    tail.dir === head.dir &&
    ratio <= STITCH_SIZE_TOL &&
    ratio >= 1 / STITCH_SIZE_TOL &&
    (isOneText(tail, head) ??
      (isFullLine(tail, width, head.lines[0]!) &&
        standsBelow(tail, startOf(head) - apart, em) &&
        // A single line has no other that tells what its indent is.
        (head.lines.length === 1 || head.firstLineIndentPt <= STITCH_START_TOL_EMS * em)))
  )
}

/** As far as the document tells. */
function isOneText(tail: IrTextBlock, head: IrTextBlock): boolean | undefined {
  const [before, after] = [tail.lines.at(-1)!.tag, head.lines[0]!.tag]
  return before && after && (before === after || after.isContinued === true)
}

/** An item of a single line does not tell where its text begins, only that it hangs beside the number. */
function standsBelow(tail: IrTextBlock, start: number, em: number): boolean {
  const inside = (tail.dir === 'rtl' ? -1 : 1) * (start - startOf(tail))
  if (tail.list && tail.lines.length === 1) return inside > 0 && inside <= HANGING_MAX_EMS * em
  return Math.abs(inside) <= STITCH_START_TOL_EMS * em
}

/** The start of the lines after the first, where that has a number or an indent of its own. */
function startOf({ dir, lines, list, box }: IrTextBlock): number {
  const { x0, x1 } = list && lines.length > 1 ? rectUnionAll(lines.slice(1).map(line => line.box)) : box
  return dir === 'rtl' ? x1 : x0
}

/** At least up to a margin as wide as the left one: all lines may be short. */
function textWidth({ blocks, widthPt }: IrPage): number {
  const { x0, x1 } = rectUnionAll(blocks.filter(block => block.kind === 'text').map(block => block.box))
  return Math.max(x1, widthPt - x0) - x0
}

/**
 * Without room for the next word. Within a sentence a line that is nearly as wide as the widest will do; in a justified text all lines but
 * the last reach its edge.
 */
function isFullLine({ lines, align, dir }: IrTextBlock, width: number, next: IrLine): boolean {
  const last = lines.at(-1)!
  const em = lineFontSizePt(next)
  const ends = lines.map(({ box }) => (dir === 'rtl' ? -box.x0 : box.x1))
  const room = lines.length > 1 ? Math.max(...ends) - ends.at(-1)! : width - rectWidth(last.box)
  if (align === 'justify' && lines.length > 1 && room > JUSTIFIED_END_TOL_EMS * em) return false
  return room < roomForFirstWord(next, em) || (room <= (1 - STITCH_TAIL_FULL_RATIO) * width && !areSentences(last, next))
}

function lineFontSizePt({ spans }: IrLine): number {
  return Math.max(1, ...spans.map(span => span.fontSize))
}
