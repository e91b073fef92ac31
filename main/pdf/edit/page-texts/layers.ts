// Objects that follow each other along a line form a layer; what lies over or under them belongs to another.

import { fromTheLeft, type PageTextObject } from './text-objects'

export type Extent = readonly [left: number, right: number]

/** Neighbours may share this much of the narrower one. */
const MOST_OVERLAP = 0.3

/** The number of each extent's chain. Of chains that end about as near, the longer one goes on. */
function chainLayers(extents: readonly Extent[], tieMargin = 0): number[] {
  const chains: { tail: Extent; size: number }[] = []
  return extents.map(extent => {
    const near = chains
      .flatMap((chain, number) => (isOver(extent, chain.tail) ? [] : { chain, number, gap: Math.abs(extent[0] - chain.tail[1]) }))
      .toSorted((a, b) => a.gap - b.gap)
    const [next] = near.filter(({ gap }) => gap <= near[0]!.gap + tieMargin).toSorted((a, b) => b.chain.size - a.chain.size)
    if (!next) return chains.push({ tail: extent, size: 1 }) - 1
    next.chain.tail = extent
    next.chain.size++
    return next.number
  })
}

export function xLayers(objects: readonly PageTextObject[]): PageTextObject[][] {
  const sorted = fromTheLeft(objects)
  const heights = sorted.map(({ bounds }) => bounds.y1 - bounds.y0).toSorted((a, b) => a - b)
  const numbers = chainLayers(
    sorted.map(({ bounds }) => [bounds.x0, bounds.x1]),
    (heights[heights.length >> 1] ?? 0) / 2,
  )
  return Array.from({ length: Math.max(-1, ...numbers) + 1 }, (_, layer) => sorted.filter((_object, at) => numbers[at] === layer))
}

function isOver([left, right]: Extent, [otherLeft, otherRight]: Extent): boolean {
  return Math.min(right, otherRight) - Math.max(left, otherLeft) > MOST_OVERLAP * Math.min(right - left, otherRight - otherLeft)
}
