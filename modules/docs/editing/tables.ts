// Tables: new ones, and rows and columns that look like their neighbours.

import type { Node } from 'prosemirror-model'
import { TextSelection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import {
  CellSelection,
  addColumn,
  deleteColumn as deletePlainColumn,
  deleteRow as deletePlainRow,
  isInTable,
  selectedRect,
  splitCell,
  TableMap,
  type Rect,
  type TableRect,
} from 'prosemirror-tables'
import type { BorderLine, ParagraphFormat, RevisionRecord } from '../../../main/docx'
import { CELL_MARGIN, type TableFields } from '../look/table-css'
import { lineFormat } from './empty-lines'
import { withBlock } from './insert-block'
import { takingOut } from './tracking/tracked-tables'

/** A thin one, as new tables have. */
export const LINE = { style: 'single', szEighths: 4 }
export const TABLE_BORDERS = { top: LINE, left: LINE, bottom: LINE, right: LINE, insideH: LINE, insideV: LINE }
const NO_LINE = { style: 'none' }
/** A table that says nothing of its lines is saved with some. */
export const NO_BORDERS = { top: NO_LINE, left: NO_LINE, bottom: NO_LINE, right: NO_LINE, insideH: NO_LINE, insideV: NO_LINE }

/** The text of new cells stands in their middle, whatever the document wants between paragraphs. */
export const CELL_TEXT: ParagraphFormat = { spaceBefore: 40, spaceAfter: 40, align: 'left' }
const LEAST_COLUMN = 200
const LOOK_OF_TEXT = ['styleId', 'list', 'format']

/** From `indentTwips` to the end of the line. The cursor goes into the first cell. `tableIndent` is that of the document's look. */
export function insertTable(rows: number, columns: number, lineTwips: number, indentTwips = 0, tableIndent = CELL_MARGIN): Command {
  return (state, dispatch) => {
    const { schema } = state
    if (isInTable(state)) return false
    if (dispatch) {
      const cell = (): Node => schema.node('table_cell', null, [schema.node('paragraph', { format: CELL_TEXT })])
      const row = (): Node => schema.node('table_row', null, Array.from({ length: columns }, cell))
      const widths = Array.from({ length: columns }, () => Math.floor((lineTwips - indentTwips) / columns))
      const model = { borders: TABLE_BORDERS, indentTwips: indentTwips + tableIndent, isFixedLayout: true } satisfies TableFields
      const table = schema.node('table', { columns: widths, model }, Array.from({ length: rows }, row))
      const { tr, at } = withBlock(state, table)
      dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(at + 1))).scrollIntoView())
    }
    return true
  }
}

/** The cursor goes into its first cell. */
export function addRow(side: 'before' | 'after'): Command {
  return inTable((tr, rect) => {
    const like = side === 'before' ? rect.top : rect.bottom - 1
    const row = side === 'before' ? rect.top : rect.bottom
    insertRow(tr, rect, row, like)
    const $table = tr.doc.resolve(rect.tableStart)
    const [table, at] = [$table.parent, $table.posAtIndex(row)]
    copyAttributes(tr, at, rect.table.child(like), ['source', 'heightTwips', 'isExactHeight', 'cantSplit'])
    const places = TableMap.get(table)
    table.child(row).forEach((cell, offset) => {
      const place = at + 1 + offset
      const column = places.findCell(place - rect.tableStart).left
      copyLook(tr, place, cell, rect.table.nodeAt(rect.map.map[like * rect.map.width + column]!))
      tr.setNodeAttribute(place, 'change', changeOfColumn(rect, column))
    })
    const [first] = table.child(row).children
    tr.setSelection(TextSelection.near(tr.doc.resolve(at + 1 + (first?.attrs.isGap ? first.nodeSize : 0))))
  })
}

/** With the cells of its neighbour, also where these lie over several columns. Cells that lie over both rows around it become higher. */
function insertRow(tr: Transaction, { map, table, tableStart }: TableRect, row: number, like: number): void {
  const { schema } = table.type
  const cells: Node[] = []
  for (let column = 0; column < map.width;) {
    // Rows may be shorter than the table: there is no cell then.
    const [above, below, pattern] = [row - 1, row, like].map(index => map.map[index * map.width + column] || undefined)
    const { colspan = 1, rowspan = 1, isGap = false } = (pattern && table.nodeAt(pattern)?.attrs) || {}
    if (above && above === below) tr.setNodeMarkup(tableStart + above, null, { ...table.nodeAt(above)!.attrs, rowspan: rowspan + 1 })
    else cells.push(schema.nodes.table_cell!.createAndFill({ colspan, isGap })!)
    column += colspan
  }
  tr.insert(tr.doc.resolve(tableStart).posAtIndex(row), schema.node('table_row', null, cells))
}

/** The cursor goes into its first cell. */
export function addTableColumn(side: 'before' | 'after'): Command {
  return inTable((tr, rect) => {
    const like = side === 'before' ? rect.left : rect.right - 1
    const column = side === 'before' ? rect.left : rect.right
    const widths = rect.table.attrs.columns as number[]
    addColumn(tr, rect, column)
    const total = widths.reduce((sum, width) => sum + width, 0)
    const added = widths.toSpliced(column, 0, widths[like] ?? 0)
    const factor = total / (total + (widths[like] ?? 0) || 1)
    likeNeighbours(tr, rect, column, like)
    // Not rounded: who rejects the column gets the old widths back.
    setColumns(
      tr,
      rect,
      added.map(width => width * factor),
    )
    const first = TableMap.get(tr.doc.nodeAt(rect.tableStart - 1)!).map[column]!
    tr.setSelection(TextSelection.near(tr.doc.resolve(rect.tableStart + first + 1)))
    // The heading that is written there looks like the one beside it.
    const heading = rect.table.nodeAt(rect.map.map[like]!)?.firstChild?.lastChild
    const format = lineFormat(heading?.marks ?? [])
    if (Object.keys(format).length > 0) tr.setStoredMarks([tr.doc.type.schema.mark('format', { format })])
  })
}

/** The new cell of a column comes and goes with the others. */
function changeOfColumn({ map, table }: TableRect, column: number): RevisionRecord | null {
  const cells = map.cellsInRect({ left: column, right: column + 1, top: 0, bottom: map.height }).map(at => table.nodeAt(at)!)
  return cells.find(({ attrs }) => attrs.colspan === 1 && attrs.change)?.attrs.change ?? null
}

export const deleteTableRow: Command = (state, dispatch) => {
  if (!isInTable(state)) return false
  const { table, tableStart, top, bottom } = selectedRect(state)
  const rows: number[] = []
  table.forEach((_, offset, index) => {
    if (index >= top && index < bottom) rows.push(tableStart + offset)
  })
  return deletePlainRow(state, tr => dispatch?.(takingOut(tr, rows)))
}

export const deleteTableColumn: Command = (state, dispatch) => {
  if (!isInTable(state)) return false
  const rect = selectedRect(state)
  const { map, table, tableStart, left, right } = rect
  const isInside = (cell: Rect): boolean => cell.left >= left && cell.right <= right
  const cells = map.cellsInRect({ left, right, top: 0, bottom: map.height }).filter(at => isInside(map.findCell(at)))
  return deletePlainColumn(state, tr => {
    const widths = table.attrs.columns as number[]
    if (right - left < widths.length) setColumns(tr, rect, widths.toSpliced(left, right - left))
    const places = cells.map(at => tableStart + at)
    dispatch?.(takingOut(tr, places))
  })
}

/** What was merged becomes single cells again. What is written in the new ones looks like the text of the first. */
export const splitTableCell: Command = (state, dispatch) => {
  if (!dispatch) return splitCell(state)
  return splitCell(state, tr => {
    const rect = selectedRect(state)
    const table = tr.doc.nodeAt(rect.tableStart - 1)!
    const [first, ...made] = TableMap.get(table).cellsInRect(rect)
    const like = table.nodeAt(first!)!.firstChild!
    if (like.isTextblock) for (const at of made) copyAttributes(tr, rect.tableStart + at + 1, like, LOOK_OF_TEXT)
    dispatch(tr)
  })
}

/** Empties the selected cells. What is written there next looks like their first paragraph. */
export const eraseCells: Command = ({ selection, tr }, dispatch) => {
  if (!(selection instanceof CellSelection)) return false
  selection.forEachCell(({ firstChild, lastChild, nodeSize }, at) => {
    const from = at + (firstChild?.isTextblock ? 2 : 1)
    const to = at + nodeSize - (lastChild?.isTextblock ? 2 : 1)
    tr.delete(tr.mapping.map(from), tr.mapping.map(to))
  })
  dispatch?.(tr)
  return true
}

/** In the first of the selected cells, in the place of what stands in them. */
export function writeInCells(text: string): Command {
  return (state, dispatch) => {
    const { selection } = state
    if (!(selection instanceof CellSelection)) return false
    const start = Math.min(...selection.ranges.map(({ $from }) => $from.pos))
    const write = (tr: Transaction): Transaction => {
      const { from } = TextSelection.near(tr.doc.resolve(start))
      return tr.insertText(text, from).setSelection(TextSelection.create(tr.doc, from + text.length))
    }
    return eraseCells(state, dispatch && (tr => dispatch(write(tr).scrollIntoView())))
  }
}

export function setCellFill(fill: string | null): Command {
  return inTable((tr, rect) => {
    for (const at of rect.map.cellsInRect(rect)) tr.setNodeAttribute(rect.tableStart + at, 'fill', fill)
  })
}

export const toggleHeaderRow: Command = inTable((tr, rect) => {
  const row = rect.table.child(0)
  tr.setNodeAttribute(rect.tableStart, 'isHeader', !row.attrs.isHeader)
})

/** Which sides of the selected cells have a line. */
export type CellLines = 'all' | 'outside' | 'horizontal' | 'none'

export function setCellLines(which: CellLines, line: BorderLine): Command {
  return inTable((tr, rect) => {
    const none = { style: 'nil' }
    const put = (isThere: boolean): BorderLine => (isThere ? line : none)
    for (const at of rect.map.cellsInRect(rect)) {
      const cell = rect.table.nodeAt(at)!
      const { left, top, right, bottom } = rect.map.findCell(at)
      const isAll = which === 'all'
      const isRow = isAll || which === 'horizontal'
      const borders = {
        top: put(isRow || (which === 'outside' && top === rect.top)),
        bottom: put(isRow || (which === 'outside' && bottom === rect.bottom)),
        left: put(isAll || (which === 'outside' && left === rect.left)),
        right: put(isAll || (which === 'outside' && right === rect.right)),
      }
      tr.setNodeAttribute(rect.tableStart + at, 'model', { ...cell.attrs.model, borders })
    }
  })
}

export function setCellPlace(vAlign: 'top' | 'center' | 'bottom'): Command {
  return inTable((tr, rect) => {
    for (const at of rect.map.cellsInRect(rect)) {
      tr.setNodeAttribute(rect.tableStart + at, 'model', { ...rect.table.nodeAt(at)!.attrs.model, vAlign })
    }
  })
}

export function setTablePlace(align: 'left' | 'center' | 'right'): Command {
  return inTable((tr, { table, tableStart }) => tr.setNodeAttribute(tableStart - 1, 'model', { ...table.attrs.model, align }))
}

/** Sets the width of the selected columns, in twips. */
export function setColumnWidth(width: number): Command {
  return inTable((tr, rect) => {
    const columns = rect.table.attrs.columns as number[]
    setColumns(
      tr,
      rect,
      columns.map((old, index) => (index >= rect.left && index < rect.right ? width : old)),
    )
  })
}

/** Between a column and the next, which both keep some width; the last line makes the table wider or narrower. */
export function moveColumnLine(at: number, widths: readonly number[], column: number, byTwips: number): Command {
  return ({ doc, tr }, dispatch) => {
    if (doc.nodeAt(at)?.type.name !== 'table') return false
    const [left, right = Infinity] = [widths[column]!, widths[column + 1]]
    const by = Math.max(LEAST_COLUMN - left, Math.min(byTwips, right - LEAST_COLUMN))
    const columns = widths.map((width, index) => Math.round(index === column ? width + by : index === column + 1 ? width - by : width))
    dispatch?.(tr.setNodeAttribute(at, 'columns', columns))
    return true
  }
}

/** Null is as high as the text. */
export function setRows(change: { heightTwips?: number | null; cantSplit?: boolean }): Command {
  return inTable((tr, rect) => {
    rect.table.forEach((row, offset, index) => {
      if (index < rect.top || index >= rect.bottom) return
      const attrs = { ...row.attrs, ...change, ...('heightTwips' in change && { isExactHeight: false }) }
      tr.setNodeMarkup(rect.tableStart + offset, undefined, attrs)
    })
  })
}

/** The table at the cursor, when it can be changed. */
export function tableAt(state: EditorState): Node | undefined {
  if (!isInTable(state)) return undefined
  const { table } = selectedRect(state)
  return table.attrs.isLocked ? undefined : table
}

function inTable(change: (tr: Transaction, rect: TableRect) => void): Command {
  return (state, dispatch) => {
    if (!tableAt(state)) return false
    if (dispatch) {
      const { tr } = state
      change(tr, selectedRect(state))
      dispatch(tr.scrollIntoView())
    }
    return true
  }
}

/** The cells of a new column. Those that reach over others have grown instead. */
function likeNeighbours(tr: Transaction, { map, table, tableStart }: TableRect, column: number, like: number): void {
  const now = tr.doc.nodeAt(tableStart - 1)!
  const places = TableMap.get(now)
  for (let row = 0; row < map.height; row++) {
    const at = places.map[row * places.width + column]!
    const { left, right, top } = places.findCell(at)
    if (left === column && right === column + 1 && top === row)
      copyLook(tr, tableStart + at, now.nodeAt(at)!, table.nodeAt(map.map[row * map.width + like]!))
  }
}

/** Also of its text. The file's own properties of the neighbour come along by its source. */
function copyLook(tr: Transaction, at: number, cell: Node, pattern: Node | null): void {
  if (!pattern || pattern.attrs.colspan !== cell.attrs.colspan) return
  copyAttributes(tr, at, pattern, ['source', 'fill', 'model'])
  const [text, like] = [cell.firstChild, pattern.firstChild]
  if (!text?.isTextblock || !like?.isTextblock) return
  copyAttributes(tr, at + 1, like, LOOK_OF_TEXT)
}

/** One by one: a tracked change is an attribute, too. */
function copyAttributes(tr: Transaction, at: number, { attrs }: Node, names: readonly string[]): void {
  for (const name of names) tr.setNodeAttribute(at, name, attrs[name])
}

function setColumns(tr: Transaction, rect: TableRect, columns: number[]): void {
  tr.setNodeAttribute(rect.tableStart - 1, 'columns', columns)
}
