// One table as a grid of cells, with everything that decides how it looks.

import { XmlError, attrsOf, childrenThroughSdt, deepXmlParser, findChild, type XNode } from '../../../office-graphics/xml'
import { present, type BuildContext, type RevisionRecord, type TableCellModel, type TableModel } from '../../model'
import { boolProp, positive, valOf } from '../formats/property-values'
import { rowRevisionOf } from '../formats/revision-marks'
import { shdDisplayFill } from '../formats/shading'
import { cellMarginsOf, mergedBorderLinesOf, tableLookOf } from '../formats/table-properties'
import { controlsAround } from '../runs/runs'
import { extractCell } from './cell'
import {
  cellWidthOf,
  dxaWidthOf,
  gridWidthsOf,
  reconcileGridColumns,
  rowGridEdges,
  sum,
  tcwColumnWidths,
  type ReadRow,
  type RowEdges,
} from './column-grid'
import { flattenedTableModel } from './flattened-table'
import { attachRawTablePr } from './raw-properties'
import { applyTableStyleDisplay, tableStyleOf } from './region-formats'
import { alignOf, fitOf, floatOf, indentOf, preferredWidthOf } from './table-place'

/** Tables below are shown by their text alone. */
const MAX_TABLE_NEST_DEPTH = 8
/**
 * Greater heights are cut to this, which is 22 inches at 1440 twips each.
 */
const MAX_ROW_HEIGHT_TWIPS = 31_680
/** What the widths of grid and cells may differ by before the cells are believed. */
const WIDTH_TOLERANCE_PCT = 2

/**
 * `cells` and `widths` belong together by index. Whatever adds, joins or removes a cell must do
 * the same to its width, or `reconcileGridColumns` measures the wrong cells.
 */
interface TableRow extends ReadRow {
  edges: RowEdges
  cellSpacing?: number
  height: number | null
  heightRule: 'exact' | 'atLeast' | null
  isHeader: boolean
  isWhole: boolean
  revision: RevisionRecord | null
  /** Lines of its own in place of the table's. */
  lines: TableModel['borders']
}

/** Nothing when the text holds no table that can be shown; the block is carried over all the same. */
export function extractTable(tableXml: string, context: BuildContext): TableModel | undefined {
  try {
    const table = deepXmlParser.parse(tableXml).find(node => 'w:tbl' in node)
    const model = table && extractTableModel(table, context, 1)
    if (!model) return undefined
    // This sets `rawTcPr` on the cells of the model in place and returns only the row properties.
    // It counts rows and cells against the text, so a row dropped for having no cells makes it
    // keep nothing for the table.
    const rawTrPrs = attachRawTablePr(tableXml, model.rows)
    return rawTrPrs.some(properties => properties !== null) ? { ...model, rawTrPrs } : model
  } catch (error) {
    // Broken markup costs only this table; other errors are passed on.
    if (error instanceof XmlError) return undefined
    throw error
  }
}

/**
 * The outermost table has depth 1. Those down to depth 8 are read in full, and a table inside one
 * of depth 8 is flattened, which also ends the recursion.
 */
function extractTableModel(table: XNode, context: BuildContext, depth: number): TableModel | undefined {
  const readNested = (nested: XNode): TableModel | undefined =>
    depth >= MAX_TABLE_NEST_DEPTH ? flattenedTableModel(nested) : extractTableModel(nested, context, depth + 1)
  // Rows without cells are dropped here, so row indexes from now on count the kept rows only.
  const rows = childrenThroughSdt(table, 'w:tr').flatMap(row => readRow(row, context, readNested) ?? [])
  if (rows.length === 0) return undefined

  // This must come before the table style is applied: lines put on the cells here then count as
  // their own and win over those of the style.
  for (const [index, row] of rows.entries()) addRowLines(row, index === 0, index === rows.length - 1)
  const properties = findChild(table, 'w:tblPr') ?? {}
  const isFixed = attrsOf(findChild(properties, 'w:tblLayout') ?? {})['w:type'] === 'fixed'
  const gridWidths = gridWidthsOf(table)
  applyTableStyleDisplay(
    rows.map(({ cells }) => cells),
    properties,
    context.styles,
  )
  // Gaps are added after the style, so that they take no look from it and do not count as first or
  // last column. They must be there before the grid is reconciled: a row that skips one column and
  // has two cells fits a grid of three only with its gap.
  addGridGaps(rows)
  // May change the `colSpan` of cells in place, so the spans and the widths it returns belong
  // together. With nothing returned, the spans stay as read and `plainColumns` picks the widths.
  const fittedWidths = reconcileGridColumns(rows, gridWidths)
  const style = tableStyleOf(properties, context.styles)
  const look = tableLookOf(properties)
  const isHeaderOfStyle = look.firstRow && style?.firstRow?.isHeader === true
  const preferredWidth = preferredWidthOf(findChild(properties, 'w:tblW'))
  return present<TableModel>({
    rows: rows.map(({ cells }) => cells),
    ...(fittedWidths
      ? columnsOf(fittedWidths)
      : plainColumns(gridWidths, tcwColumnWidths(table), isFixed, dxaWidthOf(findChild(properties, 'w:tblW')))),
    widthPct: preferredWidth.percent,
    ...fitOf(isFixed, preferredWidth),
    isFixedLayout: isFixed || undefined,
    cellMarTwips: cellMarginsOf(findChild(properties, 'w:tblCellMar')) ?? style?.cellMarTwips,
    cellSpacingTwips: dxaWidthOf(findChild(properties, 'w:tblCellSpacing')) ?? rows.find(row => row.cellSpacing)?.cellSpacing,
    fill: shdDisplayFill(findChild(properties, 'w:shd')),
    borders: mergedBorderLinesOf(properties, 'w:tblBorders', true) ?? style?.borders,
    align: alignOf(properties),
    ...floatOf(findChild(properties, 'w:tblpPr')),
    indentTwips: indentOf(findChild(properties, 'w:tblInd')),
    tblStyleId: valOf(properties, 'w:tblStyle') || undefined,
    tableLook: look,
    bidiVisual: boolProp(properties, 'w:bidiVisual') || undefined,
    ...(rows.some(row => row.height !== null) && {
      rowHeightsTwips: rows.map(row => row.height),
      rowHeightRules: rows.map(row => row.heightRule),
    }),
    repeatHeaderRows: rows.map((row, index) => row.isHeader || (index === 0 && isHeaderOfStyle)),
    wholeRows: rows.some(row => row.isWhole) ? rows.map(row => row.isWhole) : undefined,
    rowRevisions: rows.some(row => row.revision) ? rows.map(row => row.revision) : undefined,
  })
}

function readRow(row: XNode, context: BuildContext, readTable: (table: XNode) => TableModel | undefined): TableRow | undefined {
  const cells: TableCellModel[] = []
  const widths: (number | undefined)[] = []
  const controls = controlsAround(row, 'w:tc')
  for (const node of childrenThroughSdt(row, 'w:tc')) {
    const cell = extractCell(node, context, readTable, controls.get(node))
    const width = cellWidthOf(node)
    const previous = cells.at(-1)
    // A cell that continues a horizontal merge is folded into the one on its left. Widths of 1000
    // and 1500 become one cell of span 2 and width 2500. If either width is unknown the sum is
    // too, and the grid's columns are used later. A continuing cell with nothing before it stays a
    // cell of its own.
    if (cell.hMerge === 'continue' && previous) {
      previous.colSpan = (previous.colSpan ?? 1) + (cell.colSpan ?? 1)
      const before = widths.pop()
      widths.push(before && width ? before + width : undefined)
    } else {
      cells.push(cell)
      widths.push(width)
    }
  }
  if (cells.length === 0) return undefined
  const properties = findChild(row, 'w:trPr') ?? {}
  // Any rule but `exact` is read as `atLeast`. Without a usable height, both height and rule are
  // null.
  const heightAttributes = attrsOf(findChild(properties, 'w:trHeight') ?? {})
  const height = positive(Number(heightAttributes['w:val']))
  return {
    cells,
    widths,
    edges: rowGridEdges(row),
    cellSpacing: dxaWidthOf(findChild(properties, 'w:tblCellSpacing')),
    height: height ? Math.min(height, MAX_ROW_HEIGHT_TWIPS) : null,
    heightRule: height ? (heightAttributes['w:hRule'] === 'exact' ? 'exact' : 'atLeast') : null,
    isHeader: boolProp(properties, 'w:tblHeader'),
    isWhole: boolProp(properties, 'w:cantSplit'),
    revision: rowRevisionOf(properties),
    lines: mergedBorderLinesOf(findChild(row, 'w:tblPrEx') ?? {}, 'w:tblBorders', true),
  }
}

/** As lines of its cells, where these say nothing themselves. */
function addRowLines({ cells, lines }: TableRow, isFirst: boolean, isLast: boolean): void {
  if (!lines) return
  // The table's outer lines reach only cells on its edge; elsewhere the inside lines are used. The
  // cell's own lines are spread last and so win.
  for (const [index, cell] of cells.entries()) {
    cell.borders = present({
      top: isFirst ? lines.top : lines.insideH,
      bottom: isLast ? lines.bottom : lines.insideH,
      left: index === 0 ? lines.left : lines.insideV,
      right: index === cells.length - 1 ? lines.right : lines.insideV,
      ...cell.borders,
    })
  }
}

/** Cells that stand for the columns that a row skips. */
function addGridGaps(rows: readonly TableRow[]): void {
  // The mark `gridGap` lets `attachRawTablePr` leave these cells out when it matches cells to
  // elements.
  const gapOf = (columns: number): TableCellModel => ({ paras: [], gridGap: true, ...(columns > 1 && { colSpan: columns }) })
  for (const { cells, widths, edges } of rows) {
    // Must run once per table, since a second run would add the gaps again. A gap without a width
    // is measured by the grid's columns it covers.
    if (edges.before > 0) {
      cells.unshift(gapOf(edges.before))
      widths.unshift(edges.wBefore)
    }
    if (edges.after > 0) {
      cells.push(gapOf(edges.after))
      widths.push(edges.wAfter)
    }
  }
}

/**
 * Widths of 2000, 3000 and 5000 give 20, 30 and 50 percent. The total must be above 0, which both
 * `gridWidthsOf` and `tcwColumnWidths` see to. One column of width 0 is enough to leave out the
 * twips and keep only the shares.
 */
function columnsOf(widths: number[]): Pick<TableModel, 'colWidthsTwips' | 'colWidthsPct'> {
  const total = sum(widths)
  return { colWidthsPct: widths.map(width => (width / total) * 100), colWidthsTwips: widths.every(width => width > 0) ? widths : undefined }
}

/** The grid's widths, or those of the cells where the two tell different stories. Cells may wish for more than the table has. */
function plainColumns(
  gridWidths: number[] | undefined,
  cellWidths: number[] | undefined,
  isFixed: boolean,
  tableWidth: number | undefined,
): Pick<TableModel, 'colWidthsTwips' | 'colWidthsPct'> {
  const grid = gridWidths && columnsOf(gridWidths)
  const cells = cellWidths && columnsOf(cellWidths)
  if (!grid || !cells) return cells ?? grid ?? {}
  // Writers that lay tables out put the widths that came of it into the grid; others leave columns of one width there.
  const room = tableWidth ?? (gridWidths.every(width => width === gridWidths[0]) ? Infinity : sum(gridWidths))
  // Allows one twip of rounding for each column. Nothing is as wide as an infinite room, so a grid
  // of equal columns in a table without a width goes on to the comparison of shares.
  const isAsWide = (widths: readonly number[]): boolean => Math.abs(sum(widths) - room) <= widths.length
  // With a grid of 3000 and 6000 and no table width, the room is 9000. Cells of 5000 and 7000 ask
  // for 12000, so the grid is kept. In a fixed layout the cells' wishes are not set aside like
  // this.
  if (!isFixed && isAsWide(gridWidths) && sum(cellWidths) > room && !isAsWide(cellWidths)) return grid
  const [gridShares, cellShares] = [grid.colWidthsPct!, cells.colWidthsPct!]
  const agree =
    gridShares.length === cellShares.length &&
    gridShares.every((share, column) => Math.abs(share - cellShares[column]!) <= WIDTH_TOLERANCE_PCT) &&
    (!isFixed || Math.abs(sum(grid.colWidthsTwips ?? []) - sum(cellWidths)) <= cellWidths.length)
  // Shares of 25 and 75 against 26 and 74 agree, so the grid is used; against 30 and 70 the cells
  // are. In a fixed layout the totals must match as well, as equal shares may hide a table of
  // another width.
  return agree ? grid : cells
}
