// A text block as one paragraph: its lines keep their distance, and the space before it is what was measured.

import type { CellParagraph, FinalBlock, ParagraphFormat, TabStop } from '../../docx'
import { rectHeight, type IrBorder, type IrListInfo, type IrTextBlock, type Rect } from '../layout'
import { stopsOf } from '../rebuild'
import { headingRuns, headingStyleId, type HeadingPlace } from './headings'
import { indentFormat, type ColumnEdges, type Indents } from './indents'
import type { ListNumbering } from './list-numbering'
import { paragraphRuns, withLabelTab } from './runs'
import { leadingPt, linePitchTwips, TIGHT_LINE_TWIPS } from './text-measures'
import { twips } from './units'

const BORDER_SIDES = { top: 't', left: 'l', bottom: 'b', around: 'tblr' } as const
const MIN_BORDER_EIGHTHS = 2
/** Longer listings may go on over a page. */
const WHOLE_CODE_LINES = 30
/** What a program puts between a rule and the text at least. */
const BORDER_ROOM_PT = 1

interface Placement {
  pageBreakBefore: boolean
  keepNext: boolean
  spacingBeforePt: number
  numbering: ListNumbering
  heightScale: number
  /** There is room for the lines when somebody makes the letters larger. */
  canGrow: boolean
  indents: Indents
  column: ColumnEdges
  heading?: HeadingPlace
}

export function textBlockToSave(block: IrTextBlock, placement: Placement): FinalBlock {
  const { pageBreakBefore, numbering, heightScale, indents, heading } = placement
  const { border, list } = block
  let spacingPt = placement.spacingBeforePt
  const format: ParagraphFormat = { ...blockFormat(block, heightScale), ...indentFormat(indents) }
  if (placement.canGrow) format.lineRule = 'atLeast'
  if (pageBreakBefore) format.pageBreakBefore = true
  if (placement.keepNext) format.keepNext = true
  if (block.isCode && block.lines.length <= WHOLE_CODE_LINES) format.keepLines = true
  if (border?.frame) {
    Object.assign(format, frameFormat(block, border, border.frame, placement.column))
    spacingPt = Math.max(0, spacingPt - (border.frame.y1 - block.box.y1))
  } else if (border?.side === 'left') Object.assign(format, borderFormat(border, border.spacePt))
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
  const tabStops = tabStopsOf(block, placement.column.leftPt)
  if (tabStops.length > 0) format.tabStops = tabStops
  const ownRuns = paragraphRuns(block, tabStops.length > 0)
  const runs = heading ? headingRuns(ownRuns, heading) : ownRuns
  const style = heading ? { styleId: headingStyleId(heading.level) } : {}
  if (!list) return generated('paragraph', { ...style, format, runs: indents.hasLabel ? withLabelTab(runs) : runs })
  // Lists of the blank document have no space between their items.
  if (spacingPt > 0) format.contextualSpacing = false
  const item = itemOf(block, list, indents, numbering)
  const stops = [...(item.format.tabStops ?? []), ...tabStops]
  const itemFormat = { ...format, ...item.format, ...(stops.length > 0 && { tabStops: stops }) }
  return generated('listItem', { ...style, format: itemFormat, runs, list: item.list })
}

/** For what stands apart in its lines, from the left edge of its column or cell. */
export function tabStopsOf(block: IrTextBlock, leftPt: number): TabStop[] {
  return stopsOf(block, leftPt).map(({ pt, isEnd }) => ({ val: isEnd ? 'right' : 'left', pos: twips(pt) }))
}

/** What makes a paragraph an item, wherever it stands. */
export function itemOf(
  block: IrTextBlock,
  list: IrListInfo,
  indents: Indents,
  numbering: ListNumbering,
): { format: ParagraphFormat; list: NonNullable<CellParagraph['list']> } {
  const format: ParagraphFormat = {}
  if (indents.afterNumberPt !== undefined) {
    // What is absent comes from the list, whose items hang.
    Object.assign(format, { indentLeft: twips(indents.startPt), indentFirstLine: twips(indents.firstLinePt) })
    format.tabStops = [{ val: 'left', pos: twips(indents.startPt + indents.firstLinePt + indents.afterNumberPt) }]
  }
  // The item's number has the look of the paragraph's mark.
  const [first] = paragraphRuns(block)
  if (first?.sizeHalfPoints) format.emptyRunSizeHalfPoints = first.sizeHalfPoints
  return { format, list: { kind: list.kind, numId: numbering.numIdFor(list, indents), ilvl: list.level } }
}

/** What the lines tell of a paragraph, wherever it stands. */
export function blockFormat(block: IrTextBlock, heightScale = 1): ParagraphFormat {
  const { dir, align } = block
  const pitch = linePitchTwips(block)
  const format: ParagraphFormat = {
    lineRule: 'exact',
    lineRawTwips: heightScale < 1 ? Math.max(TIGHT_LINE_TWIPS, Math.round(pitch * heightScale)) : pitch,
    spaceAfter: 0,
  }
  if (dir === 'rtl') return { ...format, bidi: true, ...(align !== 'right' && { align }) }
  return { ...format, ...(align !== 'left' && { align }) }
}

/** A border on all sides, which grows with its text. */
function frameFormat(block: IrTextBlock, border: IrBorder, frame: Rect, column: ColumnEdges): ParagraphFormat {
  const leading = leadingPt(block)
  const space = (pt: number): number => Math.max(0, Math.round(pt))
  const [left, right] = [space(block.box.x0 - frame.x0), space(Math.min(frame.x1 - block.box.x1, block.box.x0 - frame.x0))]
  return {
    ...borderFormat(border, left),
    borderLines: {
      t: { spacePt: space(frame.y1 - block.box.y1 - leading.above) },
      b: { spacePt: space(block.box.y0 - frame.y0 - leading.below) },
      l: { spacePt: left },
      r: { spacePt: right },
    },
    indentRight: twips(Math.max(0, column.rightPt - frame.x1 + right)),
  }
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

function clampPt(pt: number, mostPt: number): number {
  return Math.max(0, Math.min(pt, mostPt))
}
