// How much stands on a page, and how large.

import { coveredShare } from '../backgrounds'
import { intersectArea, rectArea, rectWidth } from '../measures'
import type { IrBlock, IrImageBlock, IrPage, IrSpan, IrTextBlock } from '../records'

const SPARSE_MAX_CHARS = 600
/**
 * Either size is enough for the sign: large text on the whole, or a single span at the second
 * size.
 */
const DISPLAY_MEDIAN_FONT_PT = 13.5
const DISPLAY_MAX_FONT_PT = 26
const BG_COVER_MIN_SHARE = 0.3
const ISLANDS_MIN_BLOCKS = 3
/** A share of the page under text. */
const ISLANDS_MAX_INK_SHARE = 0.35
/** A share of a text under a picture. */
const OVERLAP_MIN_SHARE = 0.3

/**
 * Keeps the order of the blocks: whether a sentence runs on is judged by the last text of one page
 * and the first of the next.
 */
export function textBlocksOf({ blocks }: IrPage): IrTextBlock[] {
  return blocks.filter(block => block.kind === 'text')
}

/**
 * The spans are the page's own objects, so a caller that changes one changes the page.
 */
export function spansOf(blocks: readonly IrTextBlock[]): IrSpan[] {
  return blocks.flatMap(block => block.lines.flatMap(line => line.spans))
}

/** The texts of the page and of its tables' cells. */
export function allTextBlocksOf({ blocks }: IrPage): IrTextBlock[] {
  return blocks.flatMap(block => {
    if (block.kind === 'text') return block
    return block.kind === 'table' ? block.rows.flatMap(row => row.flatMap(cell => cell.blocks)) : []
  })
}

/** Without white space. */
export function pageCharCount(page: IrPage): number {
  return spansOf(allTextBlocksOf(page)).reduce((sum, span) => sum + inkLength(span), 0)
}

/**
 * Lines in table cells do not count here, though their characters do in `pageCharCount`.
 */
export function textLineCount(page: IrPage): number {
  return textBlocksOf(page).reduce((sum, block) => sum + block.lines.length, 0)
}

function inkLength({ text }: IrSpan): number {
  return text.replaceAll(/\s/g, '').length
}

function isFloat(block: IrBlock): block is IrImageBlock {
  return block.kind === 'image' && block.float !== undefined
}

/** From 0 to 5: a point for each sign of a designed page. */
export function canvasPoints(page: IrPage): number {
  const { widthPt, heightPt, blocks, bgColor, warnings = [] } = page
  const text = textBlocksOf(page)
  const spans = spansOf(text)
  const pictures = blocks.filter(isFloat)
  // Areas are added box by box, so where texts overlap the shared part counts twice.
  const inked = text.reduce((sum, block) => sum + rectArea(block.box), 0)
  // A box without width has no area, and any picture would pass as covering it, since 0 >= 0.
  const isCovered = (block: IrTextBlock) =>
    rectWidth(block.box) > 0 && pictures.some(picture => intersectArea(picture.box, block.box) >= OVERLAP_MIN_SHARE * rectArea(block.box))
  // 200 characters, one span of 28 pt and a background colour make 3 points, even with a small
  // median size and no islands.
  return [
    pageCharCount(page) <= SPARSE_MAX_CHARS,
    weightedMedianFontPt(spans) >= DISPLAY_MEDIAN_FONT_PT || spans.some(span => span.fontSize >= DISPLAY_MAX_FONT_PT),
    bgColor !== undefined || backgroundCoverShare(page) >= BG_COVER_MIN_SHARE,
    text.length >= ISLANDS_MIN_BLOCKS && inked <= ISLANDS_MAX_INK_SHARE * widthPt * heightPt,
    text.some(isCovered) || warnings.some(warning => warning.startsWith('overlapping blocks')),
  ].filter(Boolean).length
}

/** Half of the characters are set at this size or smaller. */
function weightedMedianFontPt(spans: readonly IrSpan[]): number {
  // With 90 characters at 12 pt and 10 at 30 pt, the 12 pt span already passes 50 of 100, so a
  // short large title does not decide. The search adds up as it goes and needs the ascending
  // order.
  const total = spans.reduce((sum, span) => sum + inkLength(span), 0)
  let passed = 0
  const middle = spans
    .filter(span => inkLength(span) > 0)
    .toSorted((a, b) => a.fontSize - b.fontSize)
    .find(span => (passed += inkLength(span)) >= total / 2)
  // Without any ink the size is 0, which is never a display size.
  return middle?.fontSize ?? 0
}

function backgroundCoverShare({ bgRender, bgPanels = [], blocks, widthPt, heightPt }: IrPage): number {
  // Floating pictures count as background along with the panels, while a rendered background
  // stands for the whole page whatever the boxes cover.
  const boxes = [...bgPanels, ...blocks.filter(isFloat)].map(picture => picture.box)
  if (bgRender) return 1
  return boxes.length > 0 ? coveredShare(boxes, widthPt, heightPt) : 0
}
