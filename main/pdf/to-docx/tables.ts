// A table with the column widths and row heights of the PDF. Rows may grow with their text.

import { generateTableModelXml, type CellParagraph, type FinalBlock, type TableCellModel, type TableModel } from '../../docx'
import { detectCellHAlign, rectHeight, rowBoundaries, type IrTable, type IrTableCell } from '../layout'
import { preflightFitBlock, type Measurer } from '../rebuild'
import { blockFormat, TIGHT_LINE_TWIPS } from './paragraphs'
import { paragraphRuns } from './runs'
import { TWIPS_PER_PT, twips } from './units'

interface Placement {
  heightScale: number
  /** From the left edge of the text. */
  indentPt?: number
  /** Taken off the whole height. */
  shavePt?: number
  /** On the page, for a table that stands by itself. */
  floatPos?: TableModel['floatPos']
}

const CELL_MAR_TWIPS = 15
const MIN_INDENT_PT = 2
/** Drawn rules take a part of the row. */
const BORDER_EAT_TWIPS = 10
const TABLE_SQUEEZE_TOL_TWIPS = 60
/** Of the height, for sums that should be equal. */
const HEIGHT_TOL_RATIO = 0.02
const BOUNDARY_TOL_PT = 4
const MIN_HEIGHT_SCALE = 0.55
const MIN_LINE_TWIPS = 40

const EDGES = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'] as const
const NO_BORDER = { style: 'none' }
const RULE_EIGHTHS = 4

export function tableToSave(table: IrTable, measure: Measurer, placement: Placement): FinalBlock {
  const { heightScale, indentPt = 0, shavePt = 0, floatPos } = placement
  const rowScale = heightScale * tableSqueezeFactor(table, heightScale)
  const lostTwips = (isRuled(table) ? BORDER_EAT_TWIPS : 0) + Math.round((shavePt * TWIPS_PER_PT) / Math.max(1, table.rows.length))
  const borders = bordersOf(table)
  const model: TableModel = {
    rows: table.rows.map(row => cellsOf(table, row, rowScale, measure)),
    colWidthsTwips: table.colWidthsPt.map(width => Math.max(1, twips(width))),
    rowHeightsTwips: tableRowHeightsPt(table).map(height =>
      height === undefined ? null : Math.max(1, Math.round(Math.max(1, height * TWIPS_PER_PT) * rowScale) - lostTwips),
    ),
    cellMarTwips: { left: CELL_MAR_TWIPS, right: CELL_MAR_TWIPS },
    ...(borders && { borders }),
    ...(indentPt >= MIN_INDENT_PT && { indentTwips: twips(indentPt) }),
    ...(floatPos && { floatPos }),
  }
  return { kind: 'xml', xml: generateTableModelXml(model) }
}

/** As measured; nothing for a row that does not tell. */
export function tableRowHeightsPt(table: IrTable): (number | undefined)[] {
  const heights = table.rows.map(rowHeightPt)
  if (!heights.includes(undefined)) return heights
  const edges = rowBoundaries(table)
  if (edges?.length !== table.rows.length + 1) return heights
  const between = table.rows.map((_, index) => Math.max(1, edges[index]! - edges[index + 1]!))
  const tableHeight = rectHeight(table.box)
  const isWhole = Math.abs(sum(between) - tableHeight) <= Math.max(BOUNDARY_TOL_PT, HEIGHT_TOL_RATIO * tableHeight)
  return isWhole ? heights.map((height, index) => height ?? between[index]) : heights
}

/** Cells of several rows say nothing about one. */
function rowHeightPt(row: readonly IrTableCell[]): number | undefined {
  const heights = row.filter(cell => !cell.vMerge).map(cell => rectHeight(cell.box))
  return heights.length > 0 ? Math.max(1 / TWIPS_PER_PT, Math.min(...heights)) : undefined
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

function cellsOf(table: IrTable, row: readonly IrTableCell[], rowScale: number, measure: Measurer): TableCellModel[] {
  let column = 0
  return row.map(cell => {
    const spannedPt = sum(table.colWidthsPt.slice(column, (column += Math.max(1, cell.gridSpan))))
    const availPt = spannedPt - (2 * CELL_MAR_TWIPS) / TWIPS_PER_PT
    for (const block of cell.blocks) preflightFitBlock(block, availPt, measure, { strict: table.sepRule !== undefined })
    return cellModel(cell, table, cellParagraphs(cell, table, rowScale))
  })
}

function cellModel(cell: IrTableCell, table: IrTable, paragraphs: CellParagraph[]): TableCellModel {
  const { gridSpan, vMerge, fill, vAlign, softEdges } = cell
  const soft = isRuled(table) ? Object.keys(softEdges ?? {}) : []
  return {
    paras: paragraphs.map(({ runs }) => runs.map(run => run.text).join('')),
    richParas: paragraphs,
    ...(gridSpan > 1 && { colSpan: gridSpan }),
    ...(vMerge && { vMerge }),
    ...(fill && { fill }),
    ...(vAlign && { vAlign }),
    ...(soft.length > 0 && { borders: Object.fromEntries(soft.map(side => [side, NO_BORDER])) }),
  }
}

/** An empty cell still holds a paragraph, which must not make its row taller. */
function cellParagraphs(cell: IrTableCell, table: IrTable, heightScale: number): CellParagraph[] {
  const paragraphs = cell.blocks.map((block): CellParagraph => {
    const format = blockFormat(block, heightScale)
    const align = format.align ?? (isRuled(table) ? detectCellHAlign(cell.box, block.lines) : undefined)
    const surplusPt = Math.max(0, format.lineRawTwips! / TWIPS_PER_PT - rectHeight(block.box))
    const spaceBefore = twips((block.spacingBeforePt ?? 0) - surplusPt)
    return { ...format, ...(align && { align }), ...(spaceBefore > 0 && { spaceBefore }), runs: paragraphRuns(block) }
  })
  if (paragraphs.length === 0) return [{ spaceAfter: 0, lineRule: 'exact', lineRawTwips: TIGHT_LINE_TWIPS, runs: [] }]
  // Beside a box to tick, the next cell's text follows at once.
  const last = paragraphs.at(-1)!.runs.at(-1)
  if (table.form && last && /\S$/.test(last.text)) last.text += ' '
  return paragraphs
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

/** Every other table was found by the places of its texts. */
function isRuled({ confidence }: IrTable): boolean {
  return confidence === undefined
}

function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
