// Short paragraphs of justified text. Two or three lines alone don't tell whether they were stretched; among others that were, they do.

import { groupedBy } from '../../../../common'
import type { IrPage, IrTextBlock } from '../records'
import { medianFontSize } from '../text'

const EDGE_TOL_EMS = 0.3
const FULL_SHARE = 0.75
const SAME_SIZE_TOL = 1.05
/** That fewer end at one place happens in ragged text too. */
const TELLING_LINES = 5
/** The same of a whole document, where lines of three and more tell by themselves. */
const TELLING_PARAGRAPH_LINES = 3
const TELLING_PARAGRAPHS = 3
const STRETCHED_SHARE = 0.8

/** Where justified text of a size begins and ends. */
interface Measure {
  x0: number
  x1: number
  em: number
}

/** Sets `align` of texts that are set like the justified ones around them, in a long document or on a page. */
export function settleJustified(pages: readonly IrPage[]): void {
  const texts = pages.flatMap(({ blocks }) => blocks.filter(block => block.kind === 'text')).filter(block => block.lines.length > 0)
  const bySize = groupedBy(texts.filter(isPlain), text => Math.round(2 * medianFontSize(text.lines)))
  for (const alike of bySize.values()) settleSize(alike)
  for (const page of pages) settlePage(page)
}

function isPlain({ align, tocEntry, lines }: IrTextBlock): boolean {
  return (align === 'left' || align === 'justify') && !tocEntry && !lines.some(line => line.hardBreakBefore)
}

/** Texts of one size. Where nearly all long paragraphs are stretched, the short ones between them are too, whatever their indents. */
function settleSize(texts: readonly IrTextBlock[]): void {
  // Where the last line is as long as the others, these may be alike by chance.
  const long = texts.filter(block => block.lines.length >= TELLING_PARAGRAPH_LINES && endsEarly(block))
  const stretched = long.filter(block => isFull(block, measureOf(block)))
  if (stretched.length < TELLING_PARAGRAPHS || stretched.length < STRETCHED_SHARE * long.length) return
  const measures = stretched.map(measureOf)
  for (const block of texts) {
    const { length } = block.lines
    const isAlike = length === 1 ? measures.some(measure => isBody(block, measure)) : length === 2 || isFull(block, measureOf(block))
    if (isAlike) block.align = 'justify'
  }
}

function endsEarly(block: IrTextBlock): boolean {
  const { x1, em } = measureOf(block)
  return block.lines.at(-1)!.box.x1 < x1 - em
}

function settlePage(page: IrPage): void {
  const texts = page.blocks.filter(block => block.kind === 'text').filter(block => block.lines.length > 0)
  const plain = texts.filter(block => block.align === 'left' && !block.tocEntry && !block.lines.some(line => line.hardBreakBefore))
  const justified = texts.filter(block => block.align === 'justify')
  const measures = justified.length > 0 ? justified.map(measureOf) : sharedMeasure(plain)
  if (measures.length === 0) return
  const ragged = plain.filter(block => block.lines.length > 1 && !measures.some(measure => isFull(block, measure)))
  for (const block of plain) {
    // A single line is stretched as soon as somebody types on, unless text of its kind is ragged too.
    const isAlike =
      block.lines.length > 1 ? !ragged.includes(block) : ragged.length === 0 && measures.some(measure => isBody(block, measure))
    if (isAlike) block.align = 'justify'
  }
}

/** The measure of a page on which no paragraph is long enough to tell: all its lines that go on below end at one place. */
function sharedMeasure(plain: readonly IrTextBlock[]): Measure[] {
  const long = plain.filter(block => block.lines.length > 1)
  if (long.length === 0) return []
  const measures = long.map(measureOf)
  const whole = { x0: Math.min(...measures.map(({ x0 }) => x0)), x1: Math.max(...measures.map(({ x1 }) => x1)), em: measures[0]!.em }
  const goOn = long.reduce((sum, { lines }) => sum + lines.length - 1, 0)
  return goOn >= TELLING_LINES && long.every(block => isFull(block, whole)) ? [whole] : []
}

function measureOf({ lines }: IrTextBlock): Measure {
  const full = lines.slice(0, -1)
  return {
    x0: Math.min(...lines.map(line => line.box.x0)),
    x1: Math.max(...full.map(line => line.box.x1)),
    em: medianFontSize(lines),
  }
}

/** A few of many lines may end in a hyphen or a raised number, which reach elsewhere. */
function isFull({ lines }: IrTextBlock, { x1, em }: Measure): boolean {
  const full = lines.slice(0, -1).filter(line => Math.abs(line.box.x1 - x1) <= EDGE_TOL_EMS * em)
  return full.length >= FULL_SHARE * (lines.length - 1)
}

function isBody({ lines, box }: IrTextBlock, { x0, em }: Measure): boolean {
  const ratio = medianFontSize(lines) / em
  return Math.abs(box.x0 - x0) <= EDGE_TOL_EMS * em && ratio <= SAME_SIZE_TOL && ratio >= 1 / SAME_SIZE_TOL
}
