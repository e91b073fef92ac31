// Places in the text of a paragraph, counted in its element as in the document.

import type { NextPage } from './sheet-columns'

/** A text, or a piece that counts as one letter. */
interface Leaf {
  node: ChildNode
  at: number
  size: number
}

/** In their order. */
export function leavesOf(element: HTMLElement): Leaf[] {
  const leaves: Leaf[] = []
  let at = 0
  const visit = (parent: Node): void => {
    for (const node of parent.childNodes) {
      const isPiece = node instanceof HTMLElement && 'piece' in node.dataset
      const size = isPiece ? 1 : node instanceof Text ? node.length : 0
      if (size > 0) leaves.push({ node, at, size })
      else visit(node)
      at += size
    }
  }
  visit(element)
  return leaves
}

/** What begins the next page; nothing when that is the whole paragraph, or nothing of it. */
export function placeOnNext(element: HTMLElement, next: NextPage): { at: number; isForced: boolean } | undefined {
  const leaves = leavesOf(element)
  const range = document.createRange()
  const isOver = (index: number, from: number): boolean => {
    const { node } = leaves[index]!
    if (node instanceof HTMLBRElement && index > 0 && !heightOf(node)) return isOver(index - 1, leaves[index - 1]!.size - 1)
    if (!(node instanceof Text)) return node instanceof Element && next.hasSomeOf(heightOf(node) ?? node)
    range.setStart(node, from)
    range.setEnd(node, from + 1)
    return next.has(Array.from(range.getClientRects()).at(-1))
  }
  const index = firstOf(leaves.length, at => isOver(at, leaves[at]!.size - 1))
  const [leaf, before] = [leaves[index], leaves[index - 1]]
  const isForced = before?.node instanceof HTMLElement && /(?:page|column)-break/.test(before.node.className)
  if (!leaf) return before && isForced ? { at: before.at + 1, isForced } : undefined
  const letter = leaf.node instanceof Text ? firstOf(leaf.size - 1, at => isOver(index, at)) : 0
  const at = leaf.at + letter
  return at === 0 ? undefined : { at, isForced: isForced && letter === 0 }
}

/** Browsers do not tell on which page a break stands: it is that of the text before it, or of what gives its line a height (see blank-lines.ts). */
function heightOf(element: Element): Element | undefined {
  const before = element.previousElementSibling
  return before?.className === 'blank-line' ? before : undefined
}

/** Takes away all that stands before a place. */
export function cutBefore(element: HTMLElement, offset: number): void {
  const leaf = leavesOf(element).findLast(({ at }) => at <= offset)
  if (!leaf) return
  const range = document.createRange()
  range.setStart(element, 0)
  if (offset >= leaf.at + leaf.size) range.setEndAfter(leaf.node)
  else if (leaf.node instanceof Text) range.setEnd(leaf.node, offset - leaf.at)
  else range.setEndBefore(leaf.node)
  range.deleteContents()
}

/** The first of so many for which it holds, as it does for all after that; `count` when there is none. */
function firstOf(count: number, holds: (index: number) => boolean): number {
  let [low, high] = [0, count]
  while (low < high) {
    const middle = (low + high) >> 1
    if (holds(middle)) high = middle
    else low = middle + 1
  }
  return low
}
