// A text block as one paragraph: its lines keep their distance, and the space before it is what was measured.

import type { FinalBlock, ParagraphFormat } from '../../docx'
import { rectHeight, type IrBorder, type IrTextBlock } from '../layout'
import type { ListNumbering } from './list-numbering'
import { paragraphRuns } from './runs'
import { twips } from './units'

const MIN_LINE_TWIPS = 40
/** The least that an exact line height may be. */
export const TIGHT_LINE_TWIPS = 20
/** Height of a line that nothing else tells, by its font size. */
export const LINE_LEADING = 1.16
const BORDER_SIDES = { top: 't', left: 'l', bottom: 'b' } as const
const MIN_BORDER_EIGHTHS = 2
/** What a program puts between a rule and the text at least. */
const BORDER_ROOM_PT = 1

interface Placement {
  pageBreakBefore: boolean
  spacingBeforePt: number
  pageIndex: number
  numbering: ListNumbering
  heightScale: number
}

export function textBlockToSave(block: IrTextBlock, placement: Placement): FinalBlock {
  const { pageBreakBefore, pageIndex, numbering, heightScale } = placement
  const { border, list } = block
  let spacingPt = placement.spacingBeforePt
  const format = blockFormat(block, heightScale)
  if (pageBreakBefore) format.pageBreakBefore = true
  if (border?.side === 'left') Object.assign(format, borderFormat(border, border.spacePt))
  else if (border) {
    const gapPt = pageBreakBefore && border.side === 'top' ? 0 : clampPt(spacingPt - border.widthPt - BORDER_ROOM_PT, border.spacePt)
    Object.assign(format, borderFormat(border, gapPt))
    spacingPt = Math.max(0, spacingPt - gapPt - border.widthPt - BORDER_ROOM_PT)
    if (block.lines.length === 0) {
      spacingPt = Math.max(0, spacingPt - Math.max(0, BORDER_ROOM_PT + border.widthPt - rectHeight(block.box)))
    }
    if (border.indentLeftPt) format.indentLeft = twips(border.indentLeftPt)
    if (border.indentRightPt) format.indentRight = twips(border.indentRightPt)
  }
  if (spacingPt > 0) format.spaceBefore = twips(spacingPt)
  const runs = paragraphRuns(block)
  if (!list) return generated('paragraph', { format, runs })
  // The list says where its items begin.
  delete format.indentFirstLine
  return generated('listItem', { format, runs, list: { kind: list.kind, numId: numbering.numIdFor(pageIndex, list), ilvl: list.level } })
}

/** What the lines tell of a paragraph, wherever it stands. */
export function blockFormat(block: IrTextBlock, heightScale = 1): ParagraphFormat {
  const { dir, align, firstLineIndentPt } = block
  const pitch = linePitchTwips(block)
  const format: ParagraphFormat = {
    lineRule: 'exact',
    lineRawTwips: heightScale < 1 ? Math.max(TIGHT_LINE_TWIPS, Math.round(pitch * heightScale)) : pitch,
    spaceAfter: 0,
  }
  if (dir === 'rtl') return { ...format, bidi: true, ...(align !== 'right' && { align }) }
  return {
    ...format,
    ...(align !== 'left' && { align }),
    ...(firstLineIndentPt > 0 && { indentFirstLine: twips(firstLineIndentPt) }),
  }
}

/** Lines that came from the next page stand in the box of no page. */
export function countedLines({ lines, stitchedFromLine = Infinity }: IrTextBlock): number {
  return Math.min(lines.length, stitchedFromLine)
}

export function maxFontSizePt({ lines }: IrTextBlock): number {
  return lines.reduce((most, line) => line.spans.reduce((size, span) => Math.max(size, span.fontSize), most), 0)
}

export function borderFormat(border: IrBorder, spacePt: number): ParagraphFormat {
  return {
    borders: BORDER_SIDES[border.side],
    borderStyle: { color: border.color, szEighths: Math.max(MIN_BORDER_EIGHTHS, Math.round(border.widthPt * 8)), spacePt },
  }
}

export function generated(
  type: 'paragraph' | 'listItem',
  content: Pick<Extract<FinalBlock, { kind: 'generated' }>['block'], 'styleId' | 'format' | 'runs' | 'list'>,
): FinalBlock {
  return { kind: 'generated', block: { id: '', docxIndex: -1, originalXml: '', type, ...content } }
}

function linePitchTwips(block: IrTextBlock): number {
  if (block.border && block.lines.length === 0) return TIGHT_LINE_TWIPS
  const count = countedLines(block)
  const measured = twips(rectHeight(block.box) / Math.max(1, count))
  const least = count <= 1 ? twips(Math.max(1, maxFontSizePt(block)) * LINE_LEADING) : 0
  return Math.max(MIN_LINE_TWIPS, measured, least)
}

function clampPt(pt: number, mostPt: number): number {
  return Math.max(0, Math.min(pt, mostPt))
}
