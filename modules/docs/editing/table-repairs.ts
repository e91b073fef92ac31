// The library looks for tables that an edit has left with missing cells, and for that compares all that has changed with all that was there:
// a new line in a paragraph of 100,000 pieces took 20 s. It needs to look only where there are such tables.

import type { Node, ResolvedPos } from 'prosemirror-model'
import { Plugin, Selection, TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { TableMap, tableEditing } from 'prosemirror-tables'
import { changedRange } from '../layout/touched-range'

export function editTables(): Plugin {
  const plugin = tableEditing()
  const append = plugin.spec.appendTransaction!.bind(plugin)
  return new Plugin({
    ...plugin.spec,
    // Where nothing has changed it puts only the selection right.
    props: {
      ...plugin.props,
      // It would select the whole cell, and what is written next would take the place of all its paragraphs (`wholeParagraphs`).
      handleTripleClick: undefined,
      handleKeyDown(view, event) {
        return extendOverRows(view, event) || plugin.props.handleKeyDown!.call(plugin, view, event) === true
      },
    },
    appendTransaction(transactions, before, after) {
      const tr = append(transactions, hasBrokenTable(before.doc, after.doc) ? before : after, after)
      // The library takes what ends at the start of a cell for a few clicks on the one before, also where it began beside the table.
      if (!tr || !(after.selection instanceof TextSelection) || isAcrossCells(after.selection)) return tr
      return tr.docChanged ? tr.setSelection(after.selection.map(tr.doc, tr.mapping)) : null
    },
  })
}

function isAcrossCells({ $from, $to }: Selection): boolean {
  const { tableRole } = $from.node($from.sharedDepth($to.pos)).type.spec
  return tableRole === 'table' || tableRole === 'row'
}

/**
 * A selection that began outside of the table takes whole rows, one by one, and then goes on behind it. The library would forget where it
 * began, and select cells.
 */
export function extendOverRows(view: EditorView, { key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  const direction = key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : 0
  const { selection, doc, tr } = view.state
  if (!direction || !shiftKey || altKey || metaKey || !(selection instanceof TextSelection)) return false
  const { $anchor, $head } = selection
  const depth = Array.from({ length: $head.depth }, (_, index) => index + 1).find(at => isTable($head.node(at)))
  const isInside = depth !== undefined && $anchor.pos > $head.start(depth) && $anchor.pos < $head.end(depth)
  const head = isInside ? undefined : depth === undefined ? firstRow(view, $head, direction, ctrlKey) : nextRow($head, depth, direction)
  if (head === undefined) return depth !== undefined && !isInside
  view.dispatch(tr.setSelection(TextSelection.create(doc, $anchor.pos, head)).scrollIntoView())
  return true
}

/** Of the table that the next line is in, or the next paragraph. */
function firstRow(view: EditorView, $head: ResolvedPos, direction: 1 | -1, isByParagraph: boolean): number | undefined {
  const edge = direction > 0 ? $head.after() : $head.before()
  const $edge = $head.doc.resolve(edge)
  const table = direction > 0 ? $edge.nodeAfter : $edge.nodeBefore
  if (!table || !isTable(table)) return undefined
  const isLast = isByParagraph
    ? $head.parentOffset === (direction > 0 ? $head.parent.content.size : 0)
    : view.endOfTextblock(direction > 0 ? 'down' : 'up')
  if (!isLast) return undefined
  const $inside = $head.doc.resolve(direction > 0 ? edge + 1 : edge - 1)
  return endOfRow($inside, $inside.depth, direction > 0 ? 0 : table.childCount - 1, direction)
}

function nextRow($head: ResolvedPos, depth: number, direction: 1 | -1): number | undefined {
  const row = $head.index(depth)
  const here = endOfRow($head, depth, row, direction)
  const next = here === $head.pos ? endOfRow($head, depth, row + direction, direction) : here
  const edge = direction > 0 ? $head.after(depth) : $head.before(depth)
  return next ?? Selection.findFrom($head.doc.resolve(edge), direction, true)?.head
}

function endOfRow($at: ResolvedPos, depth: number, index: number, direction: 1 | -1): number | undefined {
  const table = $at.node(depth)
  if (index < 0 || index >= table.childCount) return undefined
  const start = $at.posAtIndex(index, depth)
  const edge = direction > 0 ? start + table.child(index).nodeSize - 1 : start + 1
  return Selection.findFrom($at.doc.resolve(edge), -direction, true)?.head
}

function isTable({ type }: Node): boolean {
  return type.spec.tableRole === 'table'
}

function hasBrokenTable(before: Node, after: Node): boolean {
  const range = before === after ? undefined : changedRange(before, after)
  let isBroken = false
  if (range) {
    after.nodesBetween(range.from, range.to, node => {
      if (node.type.spec.tableRole === 'table') isBroken ||= TableMap.get(node).problems !== null
      return !node.isTextblock && !isBroken
    })
  }
  return isBroken
}
