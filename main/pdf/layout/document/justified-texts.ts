// Short paragraphs of justified text. Two or three lines alone don't tell whether they were stretched; among others that were, they do.

import type { IrPage, IrTextBlock } from '../records'
import { medianFontSize } from '../text'

const EDGE_TOL_EMS = 0.3
const FULL_SHARE = 0.75
const SAME_SIZE_TOL = 1.05
/** That fewer end at one place happens in ragged text too. */
const TELLING_LINES = 5

/** Where justified text of a size begins and ends. */
interface Measure {
  x0: number
  x1: number
  em: number
}

/** Sets `align` of texts that are set like the justified ones around them. */
export function settleJustified(pages: readonly IrPage[]): void {
  for (const page of pages) {
    const texts = page.blocks.filter(block => block.kind === 'text').filter(block => block.lines.length > 0)
    const plain = texts.filter(block => block.align === 'left' && !block.tocEntry && !block.lines.some(line => line.hardBreakBefore))
    const justified = texts.filter(block => block.align === 'justify')
    const measures = justified.length > 0 ? justified.map(measureOf) : sharedMeasure(plain)
    if (measures.length === 0) continue
    const ragged = plain.filter(block => block.lines.length > 1 && !measures.some(measure => isFull(block, measure)))
    for (const block of plain) {
      // A single line is stretched as soon as somebody types on, unless text of its kind is ragged too.
      const isAlike =
        block.lines.length > 1 ? !ragged.includes(block) : ragged.length === 0 && measures.some(measure => isBody(block, measure))
      if (isAlike) block.align = 'justify'
    }
  }
}

/** Of a page on which no paragraph is long enough to tell: all its lines that go on below end at one place. */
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

/** Of many lines a few may end in a hyphen or a raised number, which reach elsewhere. */
function isFull({ lines }: IrTextBlock, { x1, em }: Measure): boolean {
  const full = lines.slice(0, -1).filter(line => Math.abs(line.box.x1 - x1) <= EDGE_TOL_EMS * em)
  return full.length >= FULL_SHARE * (lines.length - 1)
}

function isBody({ lines, box }: IrTextBlock, { x0, em }: Measure): boolean {
  const ratio = medianFontSize(lines) / em
  return Math.abs(box.x0 - x0) <= EDGE_TOL_EMS * em && ratio <= SAME_SIZE_TOL && ratio >= 1 / SAME_SIZE_TOL
}
