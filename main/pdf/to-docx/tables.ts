// A table with the column widths and row heights of the PDF. Rows may grow with their text.

import { isAmountOrDate } from '../../../common'
import {
  generateTableModelXml,
  type CellParagraph,
  type FinalBlock,
  type ParagraphFormat,
  type TableCellModel,
  type TableModel,
} from '../../docx'
import {
  detectCellHAlign,
  median,
  rectCenterX,
  rectHeight,
  rowBoundaries,
  sum,
  type IrBorder,
  type IrTable,
  type IrTableCell,
  type Rect,
} from '../layout'
import { cellAt, isHead, joinedSpans, preflightFitBlock, type Measurer } from '../rebuild'
import type { CanGrow } from './growing-lines'
import { indentFormat, indentsOf } from './indents'
import type { TableRest } from './join-tables'
import type { ListNumbering } from './list-numbering'
import { blockFormat, borderFormat, itemOf, tabStopsOf } from './paragraphs'
import { leadingPt, TIGHT_LINE_TWIPS } from './text-measures'
import { paragraphRuns, withLabelTab } from './runs'
import { TWIPS_PER_PT, twips } from './units'

interface Placement {
  heightScale: number
  /** From the left edge of the text. */
  indentPt?: number
  /** Free beside the table, up to the right edge of the text. */
  roomPt?: number
  /** Taken off the whole height. */
  shavePt?: number
  /** On the page, for a table that stands by itself. */
  floatPos?: TableModel['floatPos']
  /** What the pages after the first hold of it. */
  rest?: TableRest
}

const CELL_MIN_SIDE_PT = 0.75
const CELL_MAX_SIDE_PT = 8
const CELL_MAX_TOP_PT = 8
const MIN_INDENT_PT = 2
/** Letters of figures stand off their ends by a share of a point, the 1 by more. */
const SAME_EDGE_PT = 2
const RIGHT_ALIGNED_ROOM_PT = 4
/** Drawn rules take a part of the row. */
const BORDER_EAT_TWIPS = 10
const TABLE_SQUEEZE_TOL_TWIPS = 60
/** A share of the height, for sums that should be equal. */
const HEIGHT_TOL_RATIO = 0.02
const BOUNDARY_TOL_PT = 4
const MIN_HEIGHT_SCALE = 0.55
const MIN_LINE_TWIPS = 40

const EDGES = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'] as const
const NO_BORDER = { style: 'none' }
const RULE_EIGHTHS = 4

export function tableToSave(
  table: IrTable,
  { measure, canGrow, numbering }: Pick<CellLook, 'measure' | 'canGrow' | 'numbering'>,
  placement: Placement,
): FinalBlock {
  const { heightScale, indentPt = 0, roomPt = 0, shavePt = 0, floatPos, rest } = placement
  const padding = cellPaddingPt(table)
  const borders = bordersOf(table)
  const pieces = [table, ...(rest?.parts ?? [])]
  const whole = { ...table, rows: pieces.flatMap(({ rows }) => rows) }
  const amountEnds = endsOfAmounts(whole)
  const colWidthsPt = widenedColumns(whole, amountEnds, roomPt)
  const rowScaleOf = (part: IrTable): number => heightScale * tableSqueezeFactor(part, heightScale)
  const parts = pieces.map(part => {
    const rowScale = rowScaleOf(part)
    const lostTwips = (isRuled(part) ? BORDER_EAT_TWIPS : 0) + Math.round((shavePt * TWIPS_PER_PT) / Math.max(1, part.rows.length))
    const look = { rowScale, padding, measure, canGrow, numbering, colWidthsPt, amountEnds }
    return {
      rows: part.rows.map(row => cellsOf(part, row, look)),
      heights: (part === pieces.at(-1) ? tableRowHeightsPt(part) : evenedHeightsPt(part)).map(height =>
        height === undefined ? null : Math.max(1, Math.round(Math.max(1, height * TWIPS_PER_PT) * rowScale) - lostTwips),
      ),
    }
  })
  const model: TableModel = {
    rows: parts.flatMap(({ rows }) => rows),
    colWidthsTwips: colWidthsPt.map(width => Math.max(1, twips(width))),
    rowHeightsTwips: parts.flatMap(({ heights }) => heights),
    cellMarTwips: { top: twips(padding.top * rowScaleOf(table)), left: twips(padding.side), right: twips(padding.end) },
    ...(rest?.hasHead && { repeatHeaderRows: [true] }),
    ...(borders && { borders }),
    // The indent counts to the text of the first cell.
    ...(!floatPos && indentPt + padding.side >= MIN_INDENT_PT && { indentTwips: twips(indentPt + padding.side) }),
    ...(floatPos && { floatPos }),
  }
  return { kind: 'xml', xml: generateTableModelXml(model) }
}

/** As measured; nothing for a row that does not tell. */
export function tableRowHeightsPt(table: IrTable): (number | undefined)[] {
  const heights = rowPitchesPt(table) ?? table.rows.map(rowHeightPt)
  if (!heights.includes(undefined)) return heights
  const edges = rowBoundaries(table)
  if (edges?.length !== table.rows.length + 1) return heights
  const between = table.rows.map((_, index) => Math.max(1, edges[index]! - edges[index + 1]!))
  const tableHeight = rectHeight(table.box)
  const isWhole = Math.abs(sum(between) - tableHeight) <= Math.max(BOUNDARY_TOL_PT, HEIGHT_TOL_RATIO * tableHeight)
  return isWhole ? heights.map((height, index) => height ?? between[index]) : heights
}

/** The last row of a page is as high as its text. */
function evenedHeightsPt(table: IrTable): (number | undefined)[] {
  const heights = tableRowHeightsPt(table)
  const others = heights.slice(0, -1)
  const known = others.flatMap(height => height ?? [])
  return isRuled(table) || known.length === 0 ? heights : [...others, Math.max(median(known), heights.at(-1) ?? 0)]
}

/** Without lines nobody sees where a row ends, but how far its text is from the next: text begins at the top of its row. */
function rowPitchesPt(table: IrTable): (number | undefined)[] | undefined {
  if (showsRows(table) || table.rows.some(row => row.some(cell => cell.vMerge))) return undefined
  const baselines = table.rows.map(row =>
    Math.max(...row.flatMap(({ blocks: [first] }) => (first?.kind === 'text' ? first.lines[0]!.baseline : []))),
  )
  const pitches = baselines.slice(1).map((baseline, index) => baselines[index]! - baseline)
  return pitches.every(pitch => Number.isFinite(pitch) && pitch > 0) ? [...pitches, rowHeightPt(table.rows.at(-1)!)] : undefined
}

/** Cells of several rows say nothing about one. */
function rowHeightPt(row: readonly IrTableCell[]): number | undefined {
  const heights = row.filter(cell => !cell.vMerge).map(cell => rectHeight(cell.box))
  return heights.length > 0 ? Math.max(1 / TWIPS_PER_PT, Math.min(...heights)) : undefined
}

interface CellPadding {
  side: number
  /** Less, because programs set text a little wider, and in narrow columns the last letter of an amount would fall on a new line. */
  end: number
  top: number
}

/** The least room between the text and the lines of a table, which new text will keep as well. */
function cellPaddingPt(table: IrTable): CellPadding {
  const gaps = table.rows.flat().flatMap(({ box, blocks }) => {
    const [first] = blocks
    if (!first) return []
    const side = Math.min(...blocks.map(block => block.box.x0)) - box.x0
    return [{ side, top: box.y1 - first.box.y1 - leadingPt(first).above }]
  })
  const least = (values: number[], mostPt: number): number => Math.max(0, Math.min(mostPt, ...values))
  const sides = gaps.map(gap => gap.side)
  const side = Math.max(CELL_MIN_SIDE_PT, least(sides, CELL_MAX_SIDE_PT))
  return {
    side,
    end: side / 2,
    top: showsRows(table)
      ? least(
          gaps.map(gap => gap.top),
          CELL_MAX_TOP_PT,
        )
      : 0,
  }
}

/** How much rows shrink whose text would make the table taller than it was. */
function tableSqueezeFactor(table: IrTable, heightScale: number): number {
  if (table.sepRule || table.rows.some(row => row.some(cell => cell.vMerge))) return 1
  const box = rectHeight(table.box) * TWIPS_PER_PT * heightScale
  const emitted = sum(
    table.rows.map(row =>
      Math.max((rowHeightPt(row) ?? 0) * TWIPS_PER_PT * heightScale, ...row.map(cell => textHeightTwips(cell, heightScale))),
    ),
  )
  if (emitted <= box + Math.max(TABLE_SQUEEZE_TOL_TWIPS, HEIGHT_TOL_RATIO * box)) return 1
  return Math.max(MIN_HEIGHT_SCALE, box / emitted)
}

function textHeightTwips({ blocks }: IrTableCell, heightScale: number): number {
  return sum(blocks.map(block => (blockFormat(block, heightScale).lineRawTwips ?? MIN_LINE_TWIPS) * Math.max(1, block.lines.length)))
}

interface CellLook {
  rowScale: number
  padding: CellPadding
  measure: Measurer
  canGrow: CanGrow
  numbering: ListNumbering
  colWidthsPt: readonly number[]
  amountEnds: readonly (number | undefined)[]
}

/** Without lines a column is as wide as its text, so that the last one would wrap at the next letter. */
function widenedColumns(table: IrTable, amountEnds: CellLook['amountEnds'], roomPt: number): number[] {
  const last = table.colWidthsPt.length - 1
  if (isRuled(table)) return table.colWidthsPt
  const isColoured = table.rows.some(row => row.some(cell => cell.fill))
  const morePt = isColoured || amountEnds[last] !== undefined ? Math.min(roomPt, RIGHT_ALIGNED_ROOM_PT) : roomPt
  return table.colWidthsPt.map((width, index) => (index === last ? width + Math.max(0, morePt) : width))
}

/** Where the amounts of each column end: below each other, though they begin anywhere. Their head may stand at the other edge. */
function endsOfAmounts({ rows, colWidthsPt }: IrTable): (number | undefined)[] {
  const below = isHead(rows[0]) ? rows.slice(1) : rows
  const spread = (edges: number[]): number => Math.max(...edges) - Math.min(...edges)
  return colWidthsPt.map((_, column) => {
    const blocksIn = (some: IrTable['rows']): IrTableCell['blocks'] =>
      some.flatMap(row => {
        const cell = cellAt(row, column)
        return cell?.gridSpan === 1 ? cell.blocks : []
      })
    const boxesIn = (some: IrTable['rows']): Rect[] => blocksIn(some).map(block => block.box)
    const endTogether = (boxes: Rect[]): boolean =>
      boxes.length > 1 && spread(boxes.map(box => box.x1)) <= SAME_EDGE_PT && spread(boxes.map(box => box.x0)) > 2 * SAME_EDGE_PT
    const boxes = boxesIn(below)
    // Amounts with as many digits begin together, too: then their head tells, by its end or by its beginning.
    const [head] = boxesIn(rows.slice(0, rows.length - below.length))
    const [first] = boxes
    const isBehindHead =
      head !== undefined &&
      first !== undefined &&
      first.x0 - head.x0 > 2 * SAME_EDGE_PT &&
      rectCenterX(first) - rectCenterX(head) > 2 * SAME_EDGE_PT &&
      spread(boxes.map(box => box.x1)) <= SAME_EDGE_PT &&
      blocksIn(below).every(block =>
        isAmountOrDate(
          joinedSpans(block)
            .map(({ text }) => text)
            .join(''),
        ),
      )
    return endTogether(boxes) || (boxes.length > 1 && (endTogether(boxesIn(rows)) || isBehindHead)) ? first!.x1 : undefined
  })
}

function cellsOf(table: IrTable, row: readonly IrTableCell[], look: CellLook): TableCellModel[] {
  let column = 0
  return row.map(cell => {
    const end = look.amountEnds[column]
    const isRightAligned = end !== undefined && cell.blocks.every(block => Math.abs(block.box.x1 - end) <= SAME_EDGE_PT)
    const spannedPt = sum(look.colWidthsPt.slice(column, (column += Math.max(1, cell.gridSpan))))
    const availPt = spannedPt - look.padding.side - look.padding.end
    for (const block of cell.blocks) {
      // Without lines, the last column ends where its text does.
      const indentPt = isRuled(table) || isRightAligned || block.align !== 'left' ? 0 : block.box.x0 - cell.box.x0 - look.padding.side
      preflightFitBlock(block, availPt - Math.max(0, indentPt), look.measure, { strict: table.sepRule !== undefined })
    }
    return cellModel(cell, table, cellParagraphs(cell, table, look, isRightAligned))
  })
}

function cellModel(cell: IrTableCell, table: IrTable, paragraphs: CellParagraph[]): TableCellModel {
  const { gridSpan, vMerge, fill, vAlign, softEdges, ruleBelow } = cell
  const soft = isRuled(table) ? Object.keys(softEdges ?? {}) : []
  return {
    paras: paragraphs.map(({ runs }) => runs.map(run => run.text).join('')),
    richParas: paragraphs,
    ...(gridSpan > 1 && { colSpan: gridSpan }),
    ...(vMerge && { vMerge }),
    ...(fill && { fill }),
    ...(vAlign && { vAlign }),
    ...(soft.length > 0 && { borders: Object.fromEntries(soft.map(side => [side, NO_BORDER])) }),
    ...(ruleBelow && { borders: { bottom: { style: 'single', szEighths: RULE_EIGHTHS, color: ruleBelow } } }),
  }
}

/** An empty cell still holds a paragraph, which must not make its row taller. */
function cellParagraphs(
  cell: IrTableCell,
  table: IrTable,
  { rowScale, padding, canGrow, numbering }: CellLook,
  isRightAligned: boolean,
): CellParagraph[] {
  const indents = indentsOf(cell.blocks, { leftPt: cell.box.x0 + padding.side, rightPt: cell.box.x1 - padding.end })
  const paragraphs = cell.blocks.map((block, index): CellParagraph => {
    const found = isRuled(table) ? detectCellHAlign(cell.box, block.lines) : undefined
    const align = block.align === 'left' ? (found ?? (isRightAligned ? 'right' : undefined)) : undefined
    const own = indents.get(block)!
    const takenPt = leadingPt(block).above + (index > 0 ? leadingPt(cell.blocks[index - 1]!).below : 0)
    const item = block.list && itemOf(block, block.list, own, numbering)
    const tabStops = align ? [] : tabStopsOf(block, cell.box.x0 + padding.side)
    const runs = paragraphRuns(block, tabStops.length > 0)
    const spaceBefore = twips(((block.spacingBeforePt ?? 0) - takenPt) * rowScale)
    return {
      ...blockFormat(block, rowScale),
      ...(rowScale === 1 && canGrow(block) && { lineRule: 'atLeast' }),
      ...(align && !item ? { align } : indentFormat(own)),
      ...(block.border && cellBorder(block.border)),
      ...(spaceBefore > 0 && { spaceBefore }),
      ...(item && { ...item.format, list: item.list, contextualSpacing: false }),
      ...(tabStops.length > 0 && { tabStops: [...(item?.format.tabStops ?? []), ...tabStops] }),
      runs: own.hasLabel && !item ? withLabelTab(runs) : runs,
    }
  })
  if (paragraphs.length === 0) return [{ spaceAfter: 0, lineRule: 'exact', lineRawTwips: TIGHT_LINE_TWIPS, runs: [] }]
  // Beside a box to tick, the next cell's text follows at once.
  const last = paragraphs.at(-1)!.runs.at(-1)
  if (table.form && last && /\S$/.test(last.text)) last.text += ' '
  return paragraphs
}

/** Above a name, for a signature. */
function cellBorder({ indentLeftPt = 0, indentRightPt = 0, ...border }: IrBorder): ParagraphFormat {
  return { ...borderFormat(border, border.spacePt), indentLeft: twips(indentLeftPt), indentRight: twips(indentRightPt) }
}

/** Nothing for the usual thin lines. */
function bordersOf({ confidence, sepRule, borderColor }: IrTable): TableModel['borders'] {
  if (confidence === undefined) {
    return borderColor === undefined ? undefined : allEdges({ style: 'single', szEighths: RULE_EIGHTHS, color: borderColor })
  }
  return { ...allEdges(NO_BORDER), ...(sepRule && { insideV: { style: sepRule, szEighths: RULE_EIGHTHS } }) }
}

function allEdges(line: { style: string; szEighths?: number; color?: string }): NonNullable<TableModel['borders']> {
  return Object.fromEntries(EDGES.map(edge => [edge, line]))
}

/** By lines or colours, in the middle of which its texts stand. */
function showsRows(table: IrTable): boolean {
  return isRuled(table) || table.rows.some(row => row.some(cell => cell.fill || cell.ruleBelow))
}

/** Every other table was found by the places of its texts. */
function isRuled({ confidence }: IrTable): boolean {
  return confidence === undefined
}
