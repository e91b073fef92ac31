// What is read from a node is remembered with it: a key changes one block of thousands, and much is asked for at every key.

import type { Node } from 'prosemirror-model'

export function oncePerNode<Found extends object>(read: (node: Node) => Found): (node: Node) => Found {
  const known = new WeakMap<Node, Found>()
  return node => {
    const old = known.get(node)
    if (old) return old
    const found = read(node)
    known.set(node, found)
    return found
  }
}

/** What stands in all blocks of a document. `inBlock` counts places from the block, the answer from the document. */
export function inAllBlocks<Found extends { at: number }>(inBlock: (block: Node) => readonly Found[]): (doc: Node) => readonly Found[] {
  return oncePerNode(doc => {
    const found: Found[] = []
    doc.forEach((block, offset) => {
      for (const one of inBlock(block)) found.push({ ...one, at: offset + one.at })
    })
    return found
  })
}
