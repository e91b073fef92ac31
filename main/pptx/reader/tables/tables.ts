// Tables with the full look of every cell.

import { present, presentOrNone } from '../../../../common'
import { at, attr, findChild, findChildren, flagAttr, intAttr, stated, textOf, type XNode } from '../../../office-graphics/xml'
import type { Fill, Stroke } from '../../../office-graphics/paints'
import {
  TABLE_FLAGS,
  type CellBorders,
  type ElementAnchor,
  type TableCell,
  type TableElement,
  type TableFlags,
  type TableStylePart,
  type TextBody,
} from '../../model'
import { parseFill } from '../paint/fills'
import { parseLine } from '../paint/strokes'
import type { ParseContext } from '../parse-context'
import { nonVisualOf } from '../shapes/non-visual'
import { referencedFill } from '../shapes/styled'
import { anchorOf } from '../text/placeholders'
import { DEFAULT_BODY_INSETS, parseTextBody, verticalOf } from '../text/text-body'
import { ofAllLevels } from '../text/text-style'
import { parseXfrm } from '../transform'
import { uid } from '../uid'
import { cellPartStyle, cellStyleBorders, tableRowGridCols } from './cell-styles'
import { resolveTableStyle } from './table-styles'

/**
 * The order here is also the order of the sides in a cell's borders.
 */
const EDGES = [
  ['l', 'a:lnL'],
  ['r', 'a:lnR'],
  ['t', 'a:lnT'],
  ['b', 'a:lnB'],
] as const

/** Nothing for a table without rows or columns. */
export function parseTable(frame: XNode, table: XNode, anchor: ElementAnchor, ctx: ParseContext): TableElement | undefined {
  const columns = findChildren(at(table, 'a:tblGrid'), 'a:gridCol')
  const rows = findChildren(table, 'a:tr')
  if (columns.length === 0 || rows.length === 0) return undefined

  const tblPr = at(table, 'a:tblPr')
  const flags = flagsOf(tblPr)
  // Without a style id there is no style, and the cells then show just what they state themselves.
  const style = resolveTableStyle(textOf(at(tblPr, 'a:tableStyleId')).trim(), ctx.tableStyles, ctx.theme)
  // A plain colour goes before a reference into the theme, which needs the context to be turned
  // into a fill.
  const background = style?.tblBg ?? (style?.tblBgRef && referencedFill(style.tblBgRef, ctx))
  const cells = rows.map((row, rowIndex) => {
    const nodes = findChildren(row, 'a:tc')
    const spans = nodes.map(spansOf)
    // A cell's index is not its grid column: after a cell with gridSpan 3 whose covered cells are
    // left out, the next one has index 1 but stands in column 3. First and last column and the
    // bands depend on the latter.
    const gridColumns = tableRowGridCols(spans)
    return nodes.map((node, index) => {
      // The counts come from the grid and from the rows of the whole table, so a row with fewer
      // cells doesn't move the last column.
      const place = { row: rowIndex, column: gridColumns[index]!, rowCount: rows.length, columnCount: columns.length }
      const part = style ? cellPartStyle(style, flags, place) : {}
      const borders = style ? cellStyleBorders(style, flags, place) : {}
      return present<TableCell>({ ...spans[index], ...lookOf(node, ctx, part, borders) })
    })
  })
  return present<TableElement>({
    id: uid('tbl'),
    type: 'table',
    anchor,
    transform: parseXfrm(findChild(frame, 'p:xfrm')),
    name: attr(nonVisualOf(frame), 'name'),
    colWidths: columns.map(column => intAttr(column, 'w') ?? 0),
    rowHeights: rows.map(row => intAttr(row, 'h') ?? 0),
    rows: cells,
    styleFlags: flags,
    rtl: flagAttr(tblPr, 'rtl') || undefined,
    bgFill: background?.type === 'none' ? undefined : background,
  })
}

function flagsOf(tblPr: XNode): TableFlags {
  // A flag that is not stated becomes false, so the result has a value for each name in the list.
  return Object.fromEntries(TABLE_FLAGS.map(name => [name, flagAttr(tblPr, name) ?? false])) as TableFlags
}

function spansOf(cell: XNode): Pick<TableCell, 'gridSpan' | 'rowSpan' | 'merged'> {
  const span = (name: string): number | undefined => {
    const count = intAttr(cell, name) ?? 1
    // A span of 1 is the same as none and is left out, and so are 0 and negative numbers: "3"
    // gives 3, "1" gives undefined.
    return count > 1 ? count : undefined
  }
  // Covered from the left or from above comes to the same: the cell is marked as merged, without
  // saying which.
  const isMerged = flagAttr(cell, 'hMerge') || flagAttr(cell, 'vMerge')
  return present({ gridSpan: span('gridSpan'), rowSpan: span('rowSpan'), merged: isMerged || undefined })
}

/** What a cell states wins over its table's style, also where it says "none". */
function lookOf(cell: XNode, ctx: ParseContext, part: TableStylePart, styled: CellBorders): Pick<TableCell, 'text' | 'fill' | 'borders'> {
  const tcPr = at(cell, 'a:tcPr')
  // A stated "none" is a fill too and so keeps the style's fill out. It may be dropped only
  // afterwards, at the return; dropped here, the style would shine through.
  const fill: Fill | undefined = parseFill(tcPr, ctx) ?? part.fill
  const borders = EDGES.map(([side, tag]): [string, Stroke | undefined] => {
    const own = parseLine(stated(tcPr, tag), ctx)
    // Undefined means that the cell says nothing, so the style's line applies. Null means that it
    // wants no line, which becomes undefined only after the style has been passed over.
    return [side, own === undefined ? styled[side] : (own ?? undefined)]
  })
  return {
    text: cellText(cell, ctx, part),
    fill: fill?.type === 'none' ? undefined : fill,
    borders: presentOrNone<CellBorders>(Object.fromEntries(borders)),
  }
}

/** The margins, the anchor and the direction of a cell stand outside of its text body. */
function cellText(cell: XNode, ctx: ParseContext, { bold, textColor, font }: TableStylePart): TextBody | undefined {
  const body = findChild(cell, 'a:txBody')
  if (!body) return undefined
  // Stays undefined if the style says nothing about text, so that no empty level style is put into
  // the list below.
  const style = presentOrNone({ bold, color: textColor, latinFont: font })
  // What the table's style says about text holds for each level alike and is put before the
  // defaults of the presentation.
  const text = parseTextBody(body, ctx, [...(style ? [ofAllLevels(style)] : []), ...(ctx.defaultTextStyle ? [ctx.defaultTextStyle] : [])])
  const tcPr = at(cell, 'a:tcPr')
  // The text's own values are spread first so that the cell's can replace them. Anchor and
  // direction give way only where the cell states one. The insets are always replaced, side by
  // side: marL="1" alone gives 1 on the left and the defaults elsewhere.
  return present<TextBody>({
    ...text,
    anchor: attr(tcPr, 'anchor') === undefined ? text.anchor : anchorOf(tcPr),
    vert: verticalOf(tcPr) ?? text.vert,
    insets: {
      l: intAttr(tcPr, 'marL') ?? DEFAULT_BODY_INSETS.l,
      t: intAttr(tcPr, 'marT') ?? DEFAULT_BODY_INSETS.t,
      r: intAttr(tcPr, 'marR') ?? DEFAULT_BODY_INSETS.r,
      b: intAttr(tcPr, 'marB') ?? DEFAULT_BODY_INSETS.b,
    },
  })
}
