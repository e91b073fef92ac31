// Tables of a page as tables of a slide.

import type { TableCellSpec, TableGridBorder, TableGridOptions } from '../../pptx/writer'
import { rectUnionAll, type IrTable, type IrTableCell } from '../layout'
import { columnStarts, preflightFitBlock, rowHeightsPt, rowSpanOf, wrapPadding } from '../rebuild'
import type { PageMapper, PageTools } from './page-mapper'
import { bulletsOf } from './lists'
import { paragraphOf, textFrame } from './paragraphs'

const RULE_PT = 0.75
const SEPARATOR_PT = 1

export function tableGrid(table: IrTable, tools: PageTools): TableGridOptions {
  const { mapper } = tools
  // Where there is no rule, the last column ends with its text.
  const roomPt = table.confidence === undefined ? 0 : wrapPadding(table.box)
  const widthsPt = table.colWidthsPt.map((width, index, all) => (index === all.length - 1 ? width + roomPt : width))
  return {
    offset: mapper.rect({ ...table.box, x1: table.box.x1 + roomPt }),
    colWidthsEmu: widthsPt.map(mapper.length),
    rowHeightsEmu: rowHeightsPt(table).map(mapper.length),
    cells: table.rows.map((row, index) => {
      const starts = columnStarts(row)
      return row.flatMap((cell, at) => {
        const isLast = starts[at]! + cell.gridSpan >= widthsPt.length
        const box = isLast ? { ...cell.box, x1: cell.box.x1 + roomPt } : cell.box
        return cellSpecs({ ...cell, box }, rowSpanOf(table, index, starts[at]!), tools)
      })
    }),
    border: borderOf(table, mapper),
  }
}

/** A table that was found without rules has none, but for the one beside which it was found. */
function borderOf({ confidence, sepRule, borderColor = '000000' }: IrTable, { length }: PageMapper): TableGridBorder | undefined {
  const color = `#${borderColor}`
  if (confidence === undefined) return { color, widthEmu: length(RULE_PT), scope: 'all' }
  return sepRule && { color, widthEmu: length(SEPARATOR_PT), scope: 'columns' }
}

/** One for each column that the cell covers. */
function cellSpecs(cell: IrTableCell, rowSpan: number, tools: PageTools): TableCellSpec[] {
  const { vMerge, vAlign, fill } = cell
  const gridSpan = Math.max(1, cell.gridSpan)
  const covered = Array.from({ length: gridSpan - 1 }, () => ({ hMerge: true }))
  if (vMerge === 'continue') return [{ vMerge: true }, ...covered.map(spec => ({ ...spec, vMerge: true }))]
  const spec: TableCellSpec = {
    ...(gridSpan > 1 && { gridSpan }),
    ...(vMerge === 'restart' && rowSpan > 1 && { rowSpan }),
    ...(fill && { fillColor: `#${fill}` }),
    ...(vAlign && { anchor: vAlign === 'center' ? 'ctr' : 'b' }),
    ...cellText(cell, tools),
  }
  return [spec, ...covered]
}

/** The text keeps its place in the cell, with some room on the side where its lines end: other programs set it a little wider. */
function cellText(
  { box, blocks, vAlign }: IrTableCell,
  { mapper, marks, measure }: PageTools,
): Pick<TableCellSpec, 'paragraphs' | 'marginsEmu'> {
  if (blocks.length === 0) return { marginsEmu: { l: 0, r: 0, t: 0, b: 0 } }
  const frames = blocks.map(block => textFrame(block, (box.y1 - box.y0) / blocks.length))
  const text = rectUnionAll(frames.map(frame => frame.box))
  const { align } = blocks[0]!
  const margin = (points: number, isOpen = false) => Math.max(0, isOpen ? points - wrapPadding(text) : points)
  const margins = {
    l: margin(text.x0 - box.x0, align === 'right' || align === 'center'),
    r: margin(box.x1 - text.x1, align !== 'right'),
    t: vAlign ? 0 : margin(box.y1 - text.y1),
    b: vAlign ? 0 : margin(text.y0 - box.y0),
  }
  for (const block of blocks) preflightFitBlock(block, box.x1 - box.x0 - margins.l - margins.r, measure)
  const bullets = bulletsOf(blocks)
  return {
    paragraphs: blocks.map((block, index) =>
      paragraphOf(block, {
        scale: mapper.scale,
        pitchPt: frames[index]!.pitchPt,
        marks,
        bullet: bullets.get(block),
        leftPt: text.x0,
        spaceBeforePt: index > 0 ? frames[index - 1]!.box.y0 - frames[index]!.box.y1 : 0,
      }),
    ),
    marginsEmu: { l: mapper.length(margins.l), r: mapper.length(margins.r), t: mapper.length(margins.t), b: mapper.length(margins.b) },
  }
}
