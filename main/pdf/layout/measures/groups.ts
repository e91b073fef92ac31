// Things that belong together because they touch.

import { touches, type Rect } from './rect'

/** Items that pairs of indices connect, directly or through others; in the order of their first items. */
export function connectedGroups<Item>(items: readonly Item[], pairs: Iterable<readonly [number, number]>): Item[][] {
  const parents = items.map((_, index) => index)
  const rootOf = (index: number): number => {
    while (parents[index] !== index) index = parents[index] = parents[parents[index]!]!
    return index
  }
  for (const [a, b] of pairs) {
    const [first, second] = [rootOf(a), rootOf(b)]
    parents[Math.max(first, second)] = Math.min(first, second)
  }
  const groups = new Map<number, Item[]>()
  for (const [index, item] of items.entries()) {
    const root = rootOf(index)
    const group = groups.get(root)
    if (group) group.push(item)
    else groups.set(root, [item])
  }
  return [...groups.values()]
}

/** Items whose boxes reach each other within `tolerance`. */
export function touchingGroups<Item extends { box: Rect }>(items: readonly Item[], tolerance: number): Item[][] {
  return connectedGroups(items, touchingPairs(items, tolerance))
}

/** From left to right a box is compared only with those that begin before it ends. */
function* touchingPairs(items: readonly { box: Rect }[], tolerance: number): Generator<[number, number]> {
  const order = items.map((_, index) => index).toSorted((a, b) => items[a]!.box.x0 - items[b]!.box.x0)
  for (const [place, index] of order.entries()) {
    const { box } = items[index]!
    for (let next = place + 1; next < order.length; next++) {
      const other = items[order[next]!]!.box
      if (other.x0 > box.x1 + tolerance) break
      if (touches(box, other, tolerance)) yield [index, order[next]!]
    }
  }
}
