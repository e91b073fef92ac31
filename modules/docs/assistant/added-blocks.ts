// Whole blocks that a change adds: where they stand, and what keeps tables apart.

import { Fragment, type Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { NotFound } from './find-words'
import type { ToldDocument } from './told-text'

/** They follow the paragraph, or its table, or take the place of an empty line. */
export function addBlocks(
  tr: Transaction,
  { node, at, end }: { node: Node; at: number; end: number },
  blocks: Fragment,
  isInPlace: boolean,
  /** The table above goes, but stands there until that is decided. */
  isBelowTable: boolean,
): number {
  if (blocks.size === 0) throw new NotFound('"html" has no words')
  const $at = tr.doc.resolve(tr.mapping.map(at))
  const depth = Array.from({ length: $at.depth }, (_, index) => index + 1).find(level => $at.node(level).type.name === 'table')
  const place = depth === undefined ? end : $at.after(depth)
  const start = isInPlace && depth === undefined ? $at.pos : place
  const [above, below] = [tr.doc.resolve(start).nodeBefore, tr.doc.resolve(place).nodeAfter]
  const isTable = (one: Node | null): boolean => one?.type.name === 'table'
  const line = Fragment.from(node.type.schema.node('paragraph'))
  // Other programs make one table of two that touch, and nobody can write below one that ends the text.
  const whole = [
    ...((isBelowTable || isTable(above)) && isTable(blocks.firstChild) ? [line] : []),
    blocks,
    ...(isTable(blocks.lastChild) && (!below || isTable(below)) ? [line] : []),
  ].reduce((all, part) => all.append(part))
  tr.replaceWith(start, place, whole)
  return isInPlace || depth !== undefined ? 0 : whole.childCount
}

/** What follows a table looks like the paragraph above it, or else like the one below. */
export function paragraphBeside({ view }: ToldDocument, table: { node: Node; at: number }): { node: Node; at: number } {
  const $table = view.state.doc.resolve(table.at)
  const beside: { node: Node; at: number }[] = []
  $table.parent.forEach((node, offset) => {
    if (node.isTextblock) beside.push({ node, at: $table.start() + offset })
  })
  return beside.findLast(({ at }) => at < table.at) ?? beside[0] ?? { node: table.node.type.schema.node('paragraph'), at: table.at }
}

/** Behind a node, and behind so many of those that follow it. */
export function endAfter(doc: Node, at: number, others: number): number {
  let end = at + doc.nodeAt(at)!.nodeSize
  for (let left = others; left > 0; left--) end += doc.nodeAt(end)?.nodeSize ?? 0
  return end
}

/** The places of the paragraphs that follow the changed one by now. */
export function placesAfter(document: ToldDocument, at: number, count: number): number[] {
  const { doc } = document.view.state
  const places: number[] = []
  // What somebody had just inserted is gone at once when it is deleted.
  for (let node = doc.nodeAt(at), place = at; node && places.length < count; node = doc.nodeAt(place)) {
    place += node.nodeSize
    places.push(place)
  }
  return places
}
