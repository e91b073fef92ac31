// New tables.

import { element } from '../../../office-graphics/markup'
import type { Sides } from '../../../office-graphics/paints'
import type { Offset, OpenedDeck, Slide, TextParagraph } from '../../model'
import { appendRawElements } from '../materialize'
import { graphicFrameXml } from '../new-elements/placed'
import { nextCNvPrId } from '../shape-ids'
import { solidFill } from '../shapes/colors'
import { generateParagraphXml } from '../text/paragraphs'
import { DEFAULT_TABLE_STYLE_ID, ensureStyleList } from './style-list'
import { tblPr } from './table-presets'

export interface AddTableOptions {
  rows: number
  cols: number
  offset: Offset
}

export interface TableGridOptions {
  offset: Offset
  colWidthsEmu: readonly number[]
  rowHeightsEmu: readonly number[]
  /** By row, with those that merged cells cover. */
  cells: readonly (readonly TableCellSpec[])[]
  /**
   * Left out, the cells state no lines at all, and an existing table style or none decides.
   */
  border?: TableGridBorder
}

export interface TableGridBorder {
  color: string
  widthEmu: number
  /** "all" where it is missing. */
  scope?: 'all' | 'columns'
}

export interface TableCellSpec {
  paragraphs?: readonly TextParagraph[]
  /**
   * A span does not shorten the row: each covered cell still needs its own entry with `hMerge` or
   * `vMerge`, or the columns after it shift. Spans of 1 or less are not written.
   */
  gridSpan?: number
  rowSpan?: number
  /** Covered by a cell to the left or above. */
  hMerge?: boolean
  vMerge?: boolean
  marginsEmu?: Sides
  anchor?: 't' | 'ctr' | 'b'
  fillColor?: string
}

const TABLE_URI = 'http://schemas.openxmlformats.org/drawingml/2006/table'
/**
 * In the order in which the schema wants them inside a:tcPr. `CELL_LOOK_ORDER` in the table styles
 * spreads this list too, so a new order here moves lines there as well.
 */
export const EDGES = ['a:lnL', 'a:lnR', 'a:lnT', 'a:lnB']

/** Empty cells of equal size. Nothing without a slide. */
export function addTable(opened: OpenedDeck, slideIndex: number, options: AddTableOptions): { slide: Slide; elementId: string } | null {
  const slide = opened.deck.slides[slideIndex]
  // An index beyond the slides gives undefined and skips the append, so neither the slide nor the
  // archive has changed when null is returned.
  const added = slide && appendRawElements(opened, slideIndex, [buildTableXml(slide, options)])
  if (!added) return null
  // The new table names a style that is not defined in the list, and some programs show that style
  // only if the list part exists.
  ensureStyleList(opened.archive)
  return { slide: added.slide, elementId: added.elementIds.at(-1)! }
}

function buildTableXml(slide: Slide, { offset, ...counts }: AddTableOptions): string {
  // Rounded down before the lower bound applies: 2.7 becomes 2, and 0.5 becomes 0 and then 1.
  const cols = Math.max(1, Math.floor(counts.cols))
  const rows = Math.max(1, Math.floor(counts.rows))
  // One array serves as every row, which works because `cellXml` only reads its cells.
  const row = Array.from({ length: cols }, () => ({}))
  // Sizes are rounded down, so a width of 400 over 3 columns gives 133 each, and the frame stays 1
  // wider than its columns.
  return tableFrameXml(slide, offset, tblPr(DEFAULT_TABLE_STYLE_ID, { firstRow: 1, bandRow: 1 }), {
    colWidthsEmu: row.map(() => Math.floor(offset.cx / cols)),
    rowHeightsEmu: Array.from({ length: rows }, () => Math.floor(offset.cy / rows)),
    cells: Array.from({ length: rows }, () => row),
  })
}

/** The table of another document: all of its look stands in its cells. */
export function buildTableGridXml(slide: Slide, { offset, ...grid }: TableGridOptions): string {
  return tableFrameXml(slide, offset, '<a:tblPr/>', grid)
}

export function edgeXml(edge: string, color: string, attributes: Record<string, string | number>): string {
  return element(edge, attributes, solidFill(color))
}

function tableFrameXml(
  slide: Slide,
  offset: Offset,
  properties: string,
  { colWidthsEmu, rowHeightsEmu, cells, border }: Omit<TableGridOptions, 'offset'>,
): string {
  const id = nextCNvPrId(slide)
  const columns = colWidthsEmu.map(width => element('a:gridCol', { w: atLeastOne(width) })).join('')
  // The number of rows comes from `cells`, not from the heights. A row without a height gets 1.
  const rows = cells.map((row, index) =>
    element('a:tr', { h: atLeastOne(rowHeightsEmu[index] ?? 1) }, row.map((cell, column) => cellXml(cell, column, border)).join('')),
  )
  const table = element('a:tbl', {}, properties + element('a:tblGrid', {}, columns) + rows.join(''))
  return graphicFrameXml({ id, name: `Table ${id}` }, offset, TABLE_URI, table, '<a:graphicFrameLocks noGrp="1"/>')
}

function cellXml(cell: TableCellSpec, column: number, border: TableGridBorder | undefined): string {
  const { gridSpan = 1, rowSpan = 1, hMerge, vMerge, marginsEmu: margins, anchor, fillColor } = cell
  // A text body needs at least one paragraph, so a missing list and an empty one both become a
  // paragraph without runs.
  const paragraphs = cell.paragraphs?.length ? cell.paragraphs : [{ runs: [] }]
  const text = element('a:txBody', {}, `<a:bodyPr/><a:lstStyle/>${paragraphs.map(generateParagraphXml).join('')}`)
  const sides = margins && { marL: margins.l, marR: margins.r, marT: margins.t, marB: margins.b }
  const attributes = Object.fromEntries(Object.entries(sides ?? {}).map(([name, margin]) => [name, Math.round(margin)]))
  // The schema wants lines before the fill. "t" is not written because it is the default anchor.
  const look = element(
    'a:tcPr',
    { ...attributes, anchor: anchor === 't' ? undefined : anchor },
    bordersXml(border, column > 0 && !hMerge) + (fillColor ? solidFill(fillColor) : ''),
  )
  const spans = {
    gridSpan: gridSpan > 1 ? Math.floor(gridSpan) : undefined,
    rowSpan: rowSpan > 1 ? Math.floor(rowSpan) : undefined,
    hMerge: hMerge ? 1 : undefined,
    vMerge: vMerge ? 1 : undefined,
  }
  return element('a:tc', spans, text + look)
}

/** Between columns only the left edge of a cell is drawn. */
function bordersXml(border: TableGridBorder | undefined, hasLeftNeighbour: boolean): string {
  if (!border) return ''
  // With "columns", the first cell of a row and cells covered from the left get no line, so no
  // line runs along the outer edge or through a merged cell.
  const edges = (border.scope ?? 'all') === 'all' ? EDGES : hasLeftNeighbour ? ['a:lnL'] : []
  return edges.map(edge => edgeXml(edge, border.color, { w: atLeastOne(border.widthEmu), cap: 'flat' })).join('')
}

function atLeastOne(length: number): number {
  // Keeps columns, rows and lines from vanishing: 100.4 becomes 100, and 0.3 becomes 1 instead of
  // 0.
  return Math.max(1, Math.round(length))
}
