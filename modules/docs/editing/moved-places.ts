// Where a place of an earlier document is by now: whoever has read that speaks of it as it was.

import type { Node } from 'prosemirror-model'
import { Plugin } from 'prosemirror-state'
import type { Mapping } from 'prosemirror-transform'

/** What came of each document. */
let changed = new WeakMap<Node, { doc: Node; mapping: Mapping }>()
let followers = 0

/** From now on places can be followed, until the answered function is called. Each version of the document is kept as long. */
export function followPlaces(): () => void {
  followers++
  return () => {
    followers--
    if (followers === 0) changed = new WeakMap()
  }
}

export function noteMoves(): Plugin {
  return new Plugin({
    state: {
      init: () => undefined,
      apply({ before, doc, docChanged, mapping }) {
        if (docChanged && followers > 0) changed.set(before, { doc, mapping })
      },
    },
  })
}

/** `side` says what to stay at where something was inserted: 1 for what follows. Nothing when nobody has followed from there to here. */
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
