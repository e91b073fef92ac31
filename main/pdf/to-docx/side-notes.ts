// Notes beside a text, such as the reference and the telephone number on a letter. In a column of their own they would take up what the
// text has no more room for, as soon as somebody adds a line.

import { buildAnchoredTextboxParagraphXml, type FinalBlock } from '../../docx'
import { rectHeight, rectUnionAll, rectWidth, sum, type IrColumn, type IrPage, type IrTextBlock } from '../layout'
import { wrapPadding } from '../rebuild'
import { markedRuns } from './cards'
import { indentFormat, indentsOf } from './indents'
import { blockFormat } from './paragraphs'
import { leadingPt, TIGHT_LINE_TWIPS } from './text-measures'
import { emu, twips } from './units'

/** A share of the page, and of the column beside it. */
const WIDTH_MAX_RATIO = 0.35
const NARROWER_MAX_RATIO = 0.75
const LINES_MAX_RATIO = 0.6
/** Programs set text a little higher. */
const HEIGHT_ROOM = 1.2

/** Takes them out of their page, column by column. */
export function takeSideNotes(page: IrPage): IrTextBlock[][] {
  if (page.scanned || page.degraded || page.canvas) return []
  return (page.sections ?? []).flatMap(section => {
    const [first, second] = section.columns
    if (!first || !second || section.columns.length > 2) return []
    const side = isBeside(second, first, page) ? second : isBeside(first, second, page) ? first : undefined
    if (!side) return []
    section.columns = [side === first ? second : first]
    section.gutterWidthsPt = []
    page.blocks = page.blocks.filter(block => !side.blocks.includes(block))
    return [side.blocks as IrTextBlock[]]
  })
}

function isBeside(column: IrColumn, text: IrColumn, { widthPt }: IrPage): boolean {
  const width = rectWidth(rectUnionAll(column.blocks.map(block => block.box)))
  return (
    column.blocks.every(block => block.kind === 'text' && block.lines.length > 0) &&
    width <= WIDTH_MAX_RATIO * widthPt &&
    width <= NARROWER_MAX_RATIO * rectWidth(text.box) &&
    linesOf(column) <= LINES_MAX_RATIO * linesOf(text)
  )
}

function linesOf({ blocks }: IrColumn): number {
  return sum(blocks.map(block => (block.kind === 'text' ? block.lines.length : 1)))
}

/** One text box at their place. */
export function sideNotesToSave(notes: readonly IrTextBlock[], { heightPt }: IrPage, id: number): FinalBlock {
  const box = rectUnionAll(notes.map(note => note.box))
  const edges = { leftPt: box.x0, rightPt: box.x1 }
  const indents = indentsOf(notes, edges)
  const paragraphs = notes.map((note, index) => {
    const above = notes[index - 1]
    const spacingPt = above ? above.box.y0 - note.box.y1 - leadingPt(above).below - leadingPt(note).above : 0
    const format = { ...blockFormat(note), ...indentFormat(indents.get(note)!), ...(spacingPt > 0 && { spaceBefore: twips(spacingPt) }) }
    return { runs: markedRuns(note), format }
  })
  const xml = buildAnchoredTextboxParagraphXml({
    anchor: 'page',
    xEmu: emu(box.x0),
    yEmu: emu(heightPt - box.y1 - leadingPt(notes[0]!).above),
    widthEmu: emu(rectWidth(box) + wrapPadding(box)),
    heightEmu: emu(HEIGHT_ROOM * rectHeight(box)),
    insetsEmu: { l: 0, t: 0, r: 0, b: 0 },
    id,
    paragraphs,
    holderLineTwips: TIGHT_LINE_TWIPS,
  })
  return { kind: 'xml', xml }
}
