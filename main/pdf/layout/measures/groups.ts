// Things that belong together because they touch.

import { groupedBy } from '../../../../common'
import { touches, type Rect } from './rect'

/** Items that pairs of indices connect, directly or through others; in the order of their first items. */
function connectedGroups<Item>(items: readonly Item[], pairs: Iterable<readonly [number, number]>): Item[][] {
  const parents = items.map((_, index) => index)
  const rootOf = (index: number): number => {
    while (parents[index] !== index) index = parents[index] = parents[parents[index]!]!
    return index
  }
  for (const [a, b] of pairs) {
    const [first, second] = [rootOf(a), rootOf(b)]
    parents[Math.max(first, second)] = Math.min(first, second)
  }
  const groups = groupedBy(items.entries(), ([index]) => rootOf(index))
  return Array.from(groups.values(), group => group.map(([, item]) => item))
}

/** Items whose boxes reach each other within `tolerance`. */
export function touchingGroups<Item extends { box: Rect }>(items: readonly Item[], tolerance: number): Item[][] {
  return connectedGroups(items, touchingPairs(items, tolerance))
}

/**
 * From left to right each box is compared with the groups of those before it, until it touches one of each: on a drawing with thousands of
 * lines that cross, nearly all pairs touch.
 */
function* touchingPairs(items: readonly { box: Rect }[], tolerance: number): Generator<[number, number]> {
  const order = items.map((_, index) => index).toSorted((a, b) => items[a]!.box.x0 - items[b]!.box.x0)
  /** Only members that end behind what is looked at now. */
  let groups: number[][] = []
  for (const index of order) {
    const { box } = items[index]!
    let joined = [index]
    const others: number[][] = []
    for (const group of groups) {
      const touched = lastTouched(items, group, box, tolerance)
      if (touched !== undefined) {
        yield [touched, index]
        joined = merged(joined, group)
      } else if (group.length > 0) others.push(group)
    }
    groups = [...others, joined]
  }
}

/** Takes those out of the group that end before the box: all later ones begin behind it. */
function lastTouched(items: readonly { box: Rect }[], group: number[], box: Rect, tolerance: number): number | undefined {
  for (let at = group.length - 1; at >= 0; at--) {
    const other = items[group[at]!]!.box
    if (touches(box, other, tolerance)) return group[at]
    if (other.x1 + tolerance < box.x0) {
      group[at] = group.at(-1)!
      group.pop()
    }
  }
  return undefined
}

function merged(first: number[], second: number[]): number[] {
  const [large, small] = first.length > second.length ? [first, second] : [second, first]
  for (const member of small) large.push(member)
  return large
}
