// The way of a line that bends: the shortest that leaves and reaches its shapes straight and runs through neither. All in the box of the
// line, from its upper left corner to its lower right one, as the presets have it.

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

export interface Bends {
  /** Of how many parts the line consists. */
  parts: number
  /** Where they lie, from left and from top in turn. */
  at: readonly number[]
}

interface Ends {
  width: number
  height: number
  /** The line leaves towards the right, else towards the left. */
  leavesRight: boolean
  /** The side of its shape at which the line ends: right (0), below, left or above (3). */
  arrivesAt: number
  shapes: readonly Box[]
  /** How far it stays away from shapes, where there is room. */
  distance: number
}

type Way = readonly (readonly [x: number, y: number])[]

/** `old` stays where it does as well. */
export function bendsBetween(ends: Ends, old?: Bends): Bends {
  const { width, height, arrivesAt } = ends
  const across = levels(ends, width, 'left', 'right')
  const down = levels(ends, height, 'top', 'bottom')
  const candidates =
    arrivesAt % 2 === 1
      ? [{ parts: 2, at: [] }, ...across.flatMap(x => down.map(y => ({ parts: 4, at: [x, y] })))]
      : [
          ...across.map(x => ({ parts: 3, at: [x] })),
          ...across.flatMap(x => down.flatMap(y => across.map(x2 => ({ parts: 5, at: [x, y, x2] })))),
        ]
  if (old && candidates.some(({ parts }) => parts === old.parts) && crossings(ends, wayOf(ends, old)) === 0) return old
  let best = candidates[0]!
  let least = Infinity
  for (const bends of candidates) {
    const cost = costOf(ends, bends)
    if (cost < least) [best, least] = [bends, cost]
  }
  return best
}

/** The middle comes first, which the presets have by themselves. */
function levels({ shapes, distance }: Ends, length: number, near: 'left' | 'top', far: 'right' | 'bottom'): number[] {
  const beside = shapes.flatMap(shape => [shape[near] - distance, shape[far] + distance])
  const [one, other] = shapes
  const between = one && other ? [(one[far] + other[near]) / 2, (other[far] + one[near]) / 2] : []
  return [length / 2, ...between, ...beside]
}

function wayOf({ width, height }: Ends, { parts, at: [x = 0, y = 0, x2 = 0] }: Bends): Way {
  const [start, end] = [[0, 0] as const, [width, height] as const]
  if (parts === 2) return [start, [width, 0], end]
  if (parts === 3) return [start, [x, 0], [x, height], end]
  if (parts === 4) return [start, [x, 0], [x, y], [width, y], end]
  return [start, [x, 0], [x, y], [x2, y], [x2, height], end]
}

/** In lengths. What runs through a shape is worse than any way around it, and a part more is worth some length. */
function costOf(ends: Ends, bends: Bends): number {
  const way = wayOf(ends, bends)
  const length = way.slice(1).reduce((sum, [x, y], index) => sum + Math.abs(x - way[index]![0]) + Math.abs(y - way[index]![1]), 0)
  const farthest = 1000 * (ends.width + ends.height + ends.distance)
  return crossings(ends, way) * farthest + length + bends.parts * ends.distance
}

/** How often it runs through a shape, or turns back at its ends. */
function crossings({ width, height, leavesRight, arrivesAt, shapes }: Ends, way: Way): number {
  const [second, last] = [way[1]!, way.at(-2)!]
  const leaves = leavesRight ? second[0] > 0 : second[0] < 0
  const arrives = [last[0] > width, last[1] > height, last[0] < width, last[1] < height][arrivesAt]!
  const turns = Number(!leaves) + Number(!arrives)
  const through = way.slice(1).flatMap(([x, y], index) => {
    const [fromX, fromY] = way[index]!
    const isIn = (shape: Box): boolean =>
      Math.min(x, fromX) < shape.right - 1 &&
      Math.max(x, fromX) > shape.left + 1 &&
      Math.min(y, fromY) < shape.bottom - 1 &&
      Math.max(y, fromY) > shape.top + 1
    return shapes.filter(isIn)
  })
  return turns + through.length
}
