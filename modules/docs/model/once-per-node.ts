// What is read from a node is remembered with it: a key changes one block of thousands, and much is asked for at every key.

import type { Node } from 'prosemirror-model'
import type { PieceFields } from '../records/runs'
import { commonEnds } from '../records/common-ends'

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

/**
 * What stands in all blocks of a document. `inBlock` counts places from the block, the answer from the document. Only the blocks between
 * the ends that the document has in common with the one before are asked.
 */
export function inAllBlocks<Found extends { at: number }>(inBlock: (block: Node) => readonly Found[]): (doc: Node) => readonly Found[] {
  let last: { blocks: readonly Node[]; size: number; found: readonly Found[] } = { blocks: [], size: 0, found: [] }
  return oncePerNode(({ children: blocks, content: { size } }) => {
    const { head, tail } = commonEnds(last.blocks, blocks)
    let offset = blocks.slice(0, head).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
    const found = last.found.filter(({ at }) => at < offset)
    for (const block of blocks.slice(head, blocks.length - tail)) {
      for (const one of inBlock(block)) found.push({ ...one, at: offset + one.at })
      offset += block.nodeSize
    }
    const moved = size - last.size
    for (const one of last.found) if (one.at + moved >= offset) found.push({ ...one, at: one.at + moved })
    last = { blocks, size, found }
    return found
  })
}

/** The same with the blocks of tables and boxes. `at` is before the block. */
export function inNestedBlocks<Found extends { at: number }>(
  inBlock: (block: Node, at: number) => readonly Found[],
): (doc: Node) => readonly Found[] {
  return inAllBlocks(outer => {
    const found = [...inBlock(outer, 0)]
    if (outer.isTextblock) return found
    outer.descendants((block, at) => {
      found.push(...inBlock(block, at + 1))
      return !block.isTextblock
    })
    return found
  })
}

/** The same for fields, which tell the block that they stand in. */
export function inAllFields<Found extends { at: number }>(
  ofField: (fields: PieceFields, at: number, block: Node) => Found | undefined,
): (doc: Node) => readonly Found[] {
  return inAllBlocks(block => {
    const found: Found[] = []
    block.descendants(({ attrs }, at) => {
      const one = attrs.fields && ofField(attrs.fields as PieceFields, at + 1, block)
      if (one) found.push(one)
    })
    return found
  })
}
