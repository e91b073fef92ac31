// Where a place of an earlier document is by now: whoever has read that speaks of it as it was.

import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import type { Mapping } from 'prosemirror-transform'

/** What came of each document. Nothing is kept once nobody has the earlier one any more. */
const changed = new WeakMap<Node, { doc: Node; mapping: Mapping }>()

export function noteMoves(): Plugin {
  return new Plugin({
    state: {
      init: () => undefined,
      apply({ before, doc, docChanged, mapping }) {
        if (docChanged) changed.set(before, { doc, mapping })
      },
    },
  })
}

/** `side` says what to stay at where something was inserted: 1 for what follows. Nothing when the one did not come of the other. */
export function movedPlace(earlier: Node, now: Node, place: number, side: 1 | -1): number | undefined {
  let moved = place
  for (let doc = earlier; doc !== now;) {
    const change = changed.get(doc)
    if (!change) return undefined
    moved = change.mapping.map(moved, side)
    doc = change.doc
  }
  return moved
}
