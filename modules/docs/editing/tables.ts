// Tables: new ones, and rows and columns that look like their neighbours.

import type { Node } from 'prosemirror-model'
import { TextSelection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import {
  addColumn,
  addRow as addPlainRow,
  deleteColumn as deletePlainColumn,
  isInTable,
  selectedRect,
  type TableRect,
} from 'prosemirror-tables'
import { withBlock } from './insert-block'

const LINE = { style: 'single', szEighths: 4 }
export const TABLE_BORDERS = { top: LINE, left: LINE, bottom: LINE, right: LINE, insideH: LINE, insideV: LINE }

/** As wide as the text. The cursor goes into the first cell. */
export function insertTable(rows: number, columns: number, widthTwips: number): Command {
  return (state, dispatch) => {
    const { schema } = state
    if (isInTable(state)) return false
    if (dispatch) {
      const cell = (): Node => schema.node('table_cell', null, [schema.node('paragraph')])
      const row = (): Node => schema.node('table_row', null, Array.from({ length: columns }, cell))
      const attrs = { columns: Array.from({ length: columns }, () => Math.floor(widthTwips / columns)), model: { borders: TABLE_BORDERS } }
      const table = schema.node('table', attrs, Array.from({ length: rows }, row))
      const { tr, at } = withBlock(state, table)
      dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(at + 1))).scrollIntoView())
    }
    return true
  }
}

export function addRow(side: 'before' | 'after'): Command {
  return inTable((tr, rect) => {
    const like = side === 'before' ? rect.top : rect.bottom - 1
    const row = side === 'before' ? rect.top : rect.bottom
    addPlainRow(tr, rect, row)
    const table = tr.doc.nodeAt(rect.tableStart - 1)!
    let at = rect.tableStart
    for (let index = 0; index < row; index++) at += table.child(index).nodeSize
    const pattern = rect.table.child(like)
    tr.setNodeMarkup(at, undefined, { ...pattern.attrs, isHeader: false })
    table.child(row).forEach((cell, offset, index) => copyLook(tr, at + 1 + offset, cell, pattern.maybeChild(index)))
  })
}

export function addTableColumn(side: 'before' | 'after'): Command {
  return inTable((tr, rect) => {
    const like = side === 'before' ? rect.left : rect.right - 1
    const column = side === 'before' ? rect.left : rect.right
    const widths = rect.table.attrs.columns as number[]
    addColumn(tr, rect, column)
    const total = widths.reduce((sum, width) => sum + width, 0)
    const added = widths.toSpliced(column, 0, widths[like] ?? 0)
    const factor = total / (total + (widths[like] ?? 0) || 1)
    setColumns(
      tr,
      rect,
      added.map(width => Math.round(width * factor)),
    )
  })
}

export const deleteTableColumn: Command = (state, dispatch) => {
  if (!isInTable(state)) return false
  const rect = selectedRect(state)
  return deletePlainColumn(state, tr => {
    const widths = rect.table.attrs.columns as number[]
    if (rect.right - rect.left < widths.length) setColumns(tr, rect, widths.toSpliced(rect.left, rect.right - rect.left))
    dispatch?.(tr)
  })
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

/** The file's own properties of the neighbour come along by its source. */
function copyLook(tr: Transaction, at: number, cell: Node, pattern: Node | null): void {
  if (!pattern || pattern.attrs.colspan !== cell.attrs.colspan) return
  const { source, fill, model } = pattern.attrs
  tr.setNodeMarkup(at, undefined, { ...cell.attrs, source, fill, model })
}

function setColumns(tr: Transaction, rect: TableRect, columns: number[]): void {
  tr.setNodeAttribute(rect.tableStart - 1, 'columns', columns)
}
