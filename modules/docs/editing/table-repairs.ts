// The library looks for tables that an edit has left with missing cells, and for that compares all that has changed with all that was there:
// a new line in a paragraph of 100,000 pieces took 20 s. It needs to look only where there are such tables.

import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import { TableMap, tableEditing } from 'prosemirror-tables'
import { changedRange } from '../layout/touched-range'

export function editTables(): Plugin {
  const plugin = tableEditing()
  const append = plugin.spec.appendTransaction!.bind(plugin)
  return new Plugin({
    ...plugin.spec,
    // Where nothing has changed it puts only the selection right.
    appendTransaction: (transactions, before, after) => append(transactions, hasBrokenTable(before.doc, after.doc) ? before : after, after),
  })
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
