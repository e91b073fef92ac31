// What a page draws and no pass could explain: curves, slanted lines, patches of colour. A plot keeps its words at their places over a picture
// of it; in a text such drawings lie behind the words.

import { isNearWhite } from '../backgrounds'
import { coverageRatio, overlapRatio, rectHeight, rectWidth, type Rect } from '../measures'
import { pageCharCount } from '../page-kinds'
import { floatBehind, imageBlock } from '../pipeline'
import type { ExtractedImage, ExtractedPage, IrPage, IrTextBlock } from '../records'

/** A share of the page. */
const LEAST_DRAWN = 0.01
const SAME_RATIO = 0.8
/** A paragraph of a text, not the names beside a plot. */
const PROSE_LINES = 3
const PROSE_LETTERS = 120
/** A share of the page's letters: tables are worth more than their place. */
const MOST_IN_TABLES = 0.5
/** Smaller ones are bullets and ticks, which became letters. */
const LEAST_SIZE_PT = 18

/** Whether hardly anything would be left of it but names and numbers. */
export function isMostlyDrawn(extracted: ExtractedPage, page: IrPage): boolean {
  const letters = extracted.chars.filter(char => !char.isGenerated && !char.invisible && char.text.trim() !== '')
  if (extracted.isSlide || extracted.cellData) return letters.length === 0 && isEmpty(page)
  const { widthPt, heightPt } = page
  const lost = coverageRatio(lostAreas(page), widthPt, heightPt)
  if (letters.length === 0) return lost >= LEAST_DRAWN || isEmpty(page)
  if (lost < LEAST_DRAWN) return false
  const written = coverageRatio(
    letters.map(char => char.box),
    widthPt,
    heightPt,
  )
  return lost >= written && !holdsText(page)
}

/** `draw` gives pictures of those that are wanted. */
export function addLostDrawings(
  { images }: ExtractedPage,
  page: IrPage,
  draw: (isWanted: (box: Rect) => boolean) => ExtractedImage[],
): void {
  const { shapes } = page
  if (!shapes || shapes.ignoredPaths.length === 0) return
  const behind = [...(page.bgPanels ?? []), ...(page.decorImages ?? []), ...images]
  const drawn = draw(box => Math.max(rectWidth(box), rectHeight(box)) >= LEAST_SIZE_PT && !behind.some(other => isSame(box, other.box)))
  if (drawn.length === 0) return
  page.decorImages = [...(page.decorImages ?? []), ...drawn.map(image => floatBehind(imageBlock(image)))]
  shapes.ignoredPaths = shapes.ignoredPaths.filter(path => !drawn.some(({ box }) => overlapRatio(path, box) >= SAME_RATIO))
}

function isEmpty({ blocks, bgPanels = [], decorImages = [], outlines = [], rules = [], bgRender, bgColor }: IrPage): boolean {
  return blocks.length + bgPanels.length + decorImages.length + outlines.length + rules.length === 0 && !bgRender && !bgColor
}

function lostAreas({ shapes, blocks, bgPanels = [], decorImages = [] }: IrPage): Rect[] {
  if (!shapes) return []
  const pictures = blocks.filter(block => block.kind === 'image')
  const tables = blocks.filter(block => block.kind === 'table')
  const isShown = (area: Rect): boolean =>
    [...bgPanels, ...decorImages].some(({ box }) => isSame(area, box)) || pictures.some(({ box }) => overlapRatio(area, box) >= SAME_RATIO)
  const fills = [...shapes.fills, ...(shapes.curvedFills ?? [])]
    .filter(({ box, color }) => !isNearWhite(color) && !tables.some(table => overlapRatio(box, table.box) >= SAME_RATIO))
    .map(({ box }) => box)
  return [...shapes.ignoredPaths, ...fills].filter(area => !isShown(area))
}

function isSame(a: Rect, b: Rect): boolean {
  return overlapRatio(a, b) >= SAME_RATIO && overlapRatio(b, a) >= SAME_RATIO
}

function holdsText(page: IrPage): boolean {
  const tables = page.blocks.filter(block => block.kind === 'table' && block.rows.flat().length > 1)
  const inTables = pageCharCount({ ...page, blocks: tables })
  return inTables > MOST_IN_TABLES * pageCharCount(page) || page.blocks.some(block => block.kind === 'text' && isProse(block))
}

function isProse({ lines }: IrTextBlock): boolean {
  const letters =
    lines
      .flatMap(({ spans }) => spans.map(span => span.text))
      .join('')
      .match(/\p{L}/gu)?.length ?? 0
  return lines.length >= PROSE_LINES && letters >= PROSE_LETTERS
}
