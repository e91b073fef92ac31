// Where a text stands between the edges of its column. Sides are start and end, so text from the right needs no rules of its own.

import type { ParagraphFormat } from '../../docx'
import { beginsItem } from '../labels'
import { rectCenterX, rectWidth, type IrLine, type IrTextBlock } from '../layout'
import { countedLines, maxFontSizePt } from './text-measures'
import { twips } from './units'

export interface ColumnEdges {
  leftPt: number
  rightPt: number
}

export interface Indents {
  startPt: number
  endPt: number
  /** The indent of the first line against the others; negative for a hanging one. */
  firstLinePt: number
  /** The text begins with a label, which a tab parts from the rest. */
  hasLabel?: true
  /** From the number of an item whose lines return to the edge to its text. */
  afterNumberPt?: number
}

/** Smaller distances come from the shapes of letters. */
const MIN_INDENT_PT = 2
/** The indent of a list whose items have a single line. */
const LIST_HANGING_PT = 18
/** The tab behind a number that reaches its text, such as "10." in a list that was made for "1.", would go to the next stop of the page. */
const AFTER_NUMBER_EMS = 0.2
const HANGING_MIN_EMS = 0.8
const HANGING_MAX_EMS = 8
const SAME_START_EMS = 0.3
/** Ragged text tells its end only by several lines that all stay away from the edge. */
const RAGGED_MIN_LINES = 3
const RAGGED_END_MIN_EMS = 3

/** The indents of a text that fills its column. */
const NONE: Indents = { startPt: 0, endPt: 0, firstLinePt: 0 }

/** Takes the texts of one column together: an item of a single line hangs like those beside it. */
export function indentsOf(blocks: readonly IrTextBlock[], column: ColumnEdges): Map<IrTextBlock, Indents> {
  const hanging = blocks.filter(block => isLabelled(block) && ownHangingPt(block) > 0)
  const touching = blocks.filter(({ list }) => list?.kind === 'ordered' && !/\s$/.test(list.marker))
  const returning = blocks.filter(block => block.list && block.lines.length > 1 && ownHangingPt(block) === 0)
  const hangingPt = (block: IrTextBlock): number => {
    if (returning.some(other => other === block || (block.list && block.lines.length === 1 && isBeside(block, other)))) return 0
    const like =
      block.lines.length === 1 && isLabelled(block) && ownHangingPt(block) === 0 ? hanging.find(other => isBeside(block, other)) : block
    const usualPt = (like && ownHangingPt(like)) || (block.list ? LIST_HANGING_PT : 0)
    if (!block.list) return usualPt
    return Math.max(
      usualPt,
      ...touching.flatMap(other => (isBeside(block, other) ? numberPt(other) + AFTER_NUMBER_EMS * maxFontSizePt(other) : [])),
    )
  }
  return new Map(blocks.map(block => [block, block.lines.length === 0 ? NONE : indentsOfText(block, column, hangingPt(block))]))
}

export function indentFormat({ startPt, endPt, firstLinePt }: Indents): ParagraphFormat {
  return {
    ...(startPt > 0 && { indentLeft: twips(startPt) }),
    ...(endPt > 0 && { indentRight: twips(endPt) }),
    ...(firstLinePt !== 0 && { indentFirstLine: twips(firstLinePt) }),
  }
}

function indentsOfText(block: IrTextBlock, column: ColumnEdges, hangingPt: number): Indents {
  const { align, dir, firstLineIndentPt, box } = block
  if (block.isCode) return { ...NONE, startPt: atLeast(box.x0 - column.leftPt) }
  const lines = block.lines.slice(0, countedLines(block))
  if (align === 'center') {
    // The paragraph is centred between its indents.
    const shiftPt = 2 * (rectCenterX(box) - (column.leftPt + column.rightPt) / 2)
    const towardsEnd = dir === 'rtl' ? -shiftPt : shiftPt
    return { startPt: atLeast(towardsEnd, 3 * MIN_INDENT_PT), endPt: atLeast(-towardsEnd, 3 * MIN_INDENT_PT), firstLinePt: 0 }
  }
  const starts = lines.map(line => startOf(line, dir, column))
  const ends = lines.map(line => endOf(line, dir, column))
  const isAtEnd = align === (dir === 'rtl' ? 'left' : 'right')
  if (isAtEnd) return { ...NONE, endPt: atLeast(Math.min(...ends)) }
  const endPt = hasEnd(align, lines) ? Math.min(...ends) : 0
  const isFarFromEnd = align === 'justify' || endPt >= RAGGED_END_MIN_EMS * maxFontSizePt(block)
  const end = { endPt: isFarFromEnd ? atLeast(endPt) : 0 }
  if (hangingPt > 0) {
    return { ...end, startPt: starts[0]! + hangingPt, firstLinePt: -hangingPt, ...(isLabelled(block) && { hasLabel: true }) }
  }
  const firstLinePt = block.list ? Math.max(0, starts[0]! - Math.min(...starts)) : Math.max(0, firstLineIndentPt)
  const startPt = atLeast(Math.min(starts[0]! - firstLinePt, ...starts.slice(1)))
  return { ...end, startPt, firstLinePt: atLeast(firstLinePt), ...(block.list && { afterNumberPt: afterNumberPt(block) }) }
}

function hasEnd(align: IrTextBlock['align'], lines: readonly IrLine[]): boolean {
  return lines.length >= (align === 'justify' ? 2 : RAGGED_MIN_LINES) && !lines.some(line => line.hardBreakBefore)
}

/** How far the later lines stand inside the first; 0 when they don't. */
function ownHangingPt(block: IrTextBlock): number {
  const { lines, dir, align } = block
  if (align === 'center') return 0
  const edges = { leftPt: 0, rightPt: 0 }
  const [first, ...others] = lines.map(line => startOf(line, dir, edges))
  const hangingPt = others.length > 0 ? Math.min(...others) - first! : textAfterLabelPt(block)
  const em = maxFontSizePt(block)
  return hangingPt >= HANGING_MIN_EMS * em && hangingPt <= HANGING_MAX_EMS * em ? hangingPt : 0
}

/** From the label to the text, where a gap parts them; 0 without. */
function textAfterLabelPt({ lines: [line], list, dir }: IrTextBlock): number {
  const [first, second] = line!.spans
  const text = list ? first : isLabelled({ list, lines: [line!] }) && /^\S+\s+$/.test(first?.text ?? '') ? second : undefined
  return text && dir === 'ltr' ? text.box.x0 - line!.box.x0 : 0
}

function afterNumberPt(block: IrTextBlock): number {
  return textAfterLabelPt(block) || numberPt(block)
}

/** Without a gap between them, number and text share a span. */
function numberPt({ lines: [line], list }: IrTextBlock): number {
  const text = line!.spans.map(span => span.text).join('').length
  const marker = list?.marker.length ?? 0
  return (rectWidth(line!.box) * marker) / (text + marker)
}

function isBeside(block: IrTextBlock, other: IrTextBlock): boolean {
  const edges = { leftPt: 0, rightPt: 0 }
  const apart = startOf(block.lines[0]!, block.dir, edges) - startOf(other.lines[0]!, other.dir, edges)
  return block.dir === other.dir && Math.abs(apart) <= SAME_START_EMS * maxFontSizePt(block)
}

/** The label of an item of a list was taken out of its text. */
function isLabelled({ list, lines }: Pick<IrTextBlock, 'list' | 'lines'>): boolean {
  return list !== undefined || beginsItem(lines[0]?.spans.map(span => span.text).join('') ?? '')
}

function startOf({ box }: IrLine, dir: IrTextBlock['dir'], { leftPt, rightPt }: ColumnEdges): number {
  return dir === 'rtl' ? rightPt - box.x1 : box.x0 - leftPt
}

function endOf({ box }: IrLine, dir: IrTextBlock['dir'], { leftPt, rightPt }: ColumnEdges): number {
  return dir === 'rtl' ? box.x0 - leftPt : rightPt - box.x1
}

function atLeast(pt: number, least = MIN_INDENT_PT): number {
  return pt >= least ? pt : 0
}
