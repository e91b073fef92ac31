// Whole rows that are pasted into a table where something is written. Cells take the place of others, but whoever copies a row wants one
// more: it comes above the row with the cursor, which keeps its text. Empty rows are filled.

import type { Node, Slice } from 'prosemirror-model'
import { Plugin, TextSelection, type EditorState, type Transaction } from 'prosemirror-state'
import { isInTable, selectedRect, type TableRect } from 'prosemirror-tables'

export function pastedRows(): Plugin {
  return new Plugin({
    props: {
      handlePaste({ state, dispatch }, _, slice) {
        const tr = withRows(state, slice)
        if (tr) dispatch(tr.scrollIntoView().setMeta('paste', true))
        return tr !== undefined
      },
    },
  })
}

export function withRows(state: EditorState, { content }: Slice): Transaction | undefined {
  const { selection, tr } = state
  const table = content.childCount === 1 && content.firstChild!.type.name === 'table' ? content.firstChild!.content : content
  const rows = table.content
  if (!(selection instanceof TextSelection) || !isInTable(state) || rows.some(({ type }) => type.name !== 'table_row')) return undefined
  const rect = selectedRect(state)
  const isWhole = rows.every(row => widthOf(row) === rect.map.width)
  const below = rect.table.children.slice(rect.top, rect.top + rows.length)
  if (!isWhole || isCellAcross(rect) || !below.some(isWritten)) return undefined
  const at = tr.doc.resolve(rect.tableStart).posAtIndex(rect.top)
  tr.insert(at, table)
  const last = at + table.size - rows.at(-1)!.nodeSize
  return tr.setSelection(TextSelection.near(tr.doc.resolve(last)))
}

function widthOf(row: Node): number {
  return row.children.reduce((width, { attrs }) => width + (attrs.colspan as number), 0)
}

function isWritten(row: Node): boolean {
  return row.children.some(({ childCount, firstChild }) => childCount > 1 || !firstChild!.isTextblock || firstChild!.content.size > 0)
}

/** One that lies in the row above as well. */
function isCellAcross({ map, top }: TableRect): boolean {
  return top > 0 && map.map.slice(top * map.width, (top + 1) * map.width).some(cell => map.findCell(cell).top < top)
}
