// The library looks for tables that an edit has left with missing cells, and for that compares all that has changed with all that was there:
// a new line in a paragraph of 100,000 pieces took 20 s. It needs to look only where there are such tables.

import type { Node } from 'prosemirror-model'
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
      handleKeyDown(view, event) {
        return extendOverRows(view, event) || plugin.props.handleKeyDown!.call(plugin, view, event) === true
      },
    },
    appendTransaction: (transactions, before, after) => append(transactions, hasBrokenTable(before.doc, after.doc) ? before : after, after),
  })
}

/**
 * A selection that began outside of the table takes whole rows, one by one, and then goes on behind it. The library would forget where it
 * began, and select cells.
 */
function extendOverRows({ state, dispatch }: EditorView, { key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  const direction = key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : 0
  const { doc, selection, tr } = state
  const { $anchor, $head } = selection
  if (!direction || !shiftKey || ctrlKey || altKey || metaKey || !(selection instanceof TextSelection)) return false
  const depth = Array.from({ length: $head.depth }, (_, index) => index + 1).find(at => $head.node(at).type.spec.tableRole === 'table')
  if (depth === undefined || ($anchor.pos > $head.start(depth) && $anchor.pos < $head.end(depth))) return false
  const endOfRow = (index: number): number | undefined => {
    const table = $head.node(depth)
    if (index < 0 || index >= table.childCount) return undefined
    const start = $head.posAtIndex(index, depth)
    const edge = direction > 0 ? start + table.child(index).nodeSize - 1 : start + 1
    return Selection.findFrom(doc.resolve(edge), -direction, true)?.head
  }
  const row = $head.index(depth)
  const here = endOfRow(row)
  const next = here === $head.pos ? endOfRow(row + direction) : here
  const beyond = Selection.findFrom(doc.resolve(direction > 0 ? $head.after(depth) : $head.before(depth)), direction, true)
  const head = next ?? beyond?.head
  if (head === undefined) return true
  dispatch(tr.setSelection(TextSelection.create(doc, $anchor.pos, head)).scrollIntoView())
  return true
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
