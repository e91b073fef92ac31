// The references in a tree. Thousands of formulas share one, so they are looked for once.

import type { Node, Reference } from './tree'

/**
 * Held weakly, so that an entry here does not keep a tree alive that nobody else uses.
 */
const FOUND = new WeakMap<Node, readonly Reference[]>()

export function referencesIn(tree: Node): readonly Reference[] {
  const known = FOUND.get(tree)
  if (known) return known
  // The recursion stores a list for each part as well. Names and tables are not followed: they
  // have no parts and add nothing, so callers get written addresses only.
  const found = tree.kind === 'reference' ? [tree] : partsOf(tree).flatMap(referencesIn)
  FOUND.set(tree, found)
  return found
}

function partsOf(node: Node): readonly Node[] {
  switch (node.kind) {
    case 'call':
      return node.given
    case 'invocation':
      return [node.made, ...node.given]
    case 'operation':
      return [node.left, node.right]
    case 'negation':
    case 'percent':
    case 'single':
    case 'results':
      return [node.of]
    case 'list':
      return node.rows.flat()
    case 'areas':
      return node.parts
    default:
      return []
  }
}
