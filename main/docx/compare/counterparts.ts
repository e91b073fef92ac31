// Which items of one list are those of another, in order: words of a paragraph, paragraphs of a document, rows of a table.

export type Pair = readonly [old: number, now: number]

export interface Likeness {
  oldCount: number
  newCount: number
  /** Whether the two are the same. */
  isSame: (old: number, now: number) => boolean
  /** What is gained when the two are a pair; 0 when they cannot be one. */
  gain: (old: number, now: number) => number
  /** Items of the same name are the same. Nothing for one that says too little to hold on to. */
  nameOf: (side: 'old' | 'new', index: number) => string | undefined
  /** Where there are too many to try each with each: those that may be pairs. */
  candidates?: (old: Range, now: Range) => Pair[]
}

export type Range = readonly [from: number, to: number]

/** Each with each costs time and memory for every combination. */
const MOST_COMBINATIONS = 250_000

/**
 * The pairs with the greatest gain. In long lists, what stands once in both holds them together: so the time grows with their length and not
 * with its square, and two texts that have nothing in common are no worse than others.
 */
export function counterparts(likeness: Likeness): Pair[] {
  const pairs: Pair[] = []
  const waiting: [Range, Range][] = [
    [
      [0, likeness.oldCount],
      [0, likeness.newCount],
    ],
  ]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    let [[oldFrom, oldTo], [newFrom, newTo]] = next
    while (oldFrom < oldTo && newFrom < newTo && likeness.isSame(oldFrom, newFrom)) pairs.push([oldFrom++, newFrom++])
    while (oldFrom < oldTo && newFrom < newTo && likeness.isSame(oldTo - 1, newTo - 1)) pairs.push([--oldTo, --newTo])
    if (oldFrom === oldTo || newFrom === newTo) continue
    const [old, now]: [Range, Range] = [
      [oldFrom, oldTo],
      [newFrom, newTo],
    ]
    const isSmall = (oldTo - oldFrom) * (newTo - newFrom) <= MOST_COMBINATIONS
    if (isSmall) {
      for (const pair of bestPairs(likeness, old, now)) pairs.push(pair)
      continue
    }
    const fixed = sameOnce(likeness, old, now)
    const held = fixed.length > 0 ? fixed : heaviestChain(likeness.candidates?.(old, now) ?? [], likeness)
    if (held.length === 0) continue
    for (const pair of held) pairs.push(pair)
    for (const [index, [oldAt, newAt]] of [...held, [oldTo, newTo] as const].entries()) {
      const [oldBefore, newBefore] = held[index - 1] ?? [oldFrom - 1, newFrom - 1]
      if (oldBefore + 1 < oldAt && newBefore + 1 < newAt)
        waiting.push([
          [oldBefore + 1, oldAt],
          [newBefore + 1, newAt],
        ])
    }
  }
  return pairs.toSorted(([one], [other]) => one - other)
}

/** Items whose name occurs once in each range, in the longest row in which neither side goes back. */
function sameOnce(likeness: Likeness, old: Range, now: Range): Pair[] {
  const olds = placesOfUnique(likeness, 'old', old)
  const pairs: Pair[] = []
  for (const [name, newAt] of placesOfUnique(likeness, 'new', now)) {
    const oldAt = olds.get(name)
    if (oldAt !== undefined) pairs.push([oldAt, newAt])
  }
  return heaviestChain(pairs, likeness)
}

function placesOfUnique(likeness: Likeness, side: 'old' | 'new', [from, to]: Range): Map<string, number> {
  const places = new Map<string, number>()
  const repeated = new Set<string>()
  for (let index = from; index < to; index++) {
    const name = likeness.nameOf(side, index)
    if (name === undefined || repeated.has(name)) continue
    if (places.delete(name)) repeated.add(name)
    else places.set(name, index)
  }
  return places
}

/** The pairs, given in any order, that follow each other on both sides and gain most together. */
function heaviestChain(pairs: readonly Pair[], { gain }: Likeness): Pair[] {
  const sorted = pairs.toSorted(([oldA, newA], [oldB, newB]) => newA - newB || oldB - oldA)
  // The best chain that ends with an old item up to each, kept in a tree whose nodes sum up the ones below them.
  const olds = [...new Set(pairs.map(([old]) => old))].toSorted((one, other) => one - other)
  const ranks = new Map(olds.map((old, index) => [old, index + 1]))
  const best = new Int32Array(olds.length + 1).fill(-1)
  const total: number[] = []
  const previous: number[] = []
  let last = -1
  for (const [index, [old, now]] of sorted.entries()) {
    let before = -1
    for (let at = ranks.get(old)! - 1; at > 0; at -= at & -at)
      if (best[at]! >= 0 && (before < 0 || total[best[at]!]! > total[before]!)) before = best[at]!
    previous.push(before)
    total.push(gain(old, now) + (before < 0 ? 0 : total[before]!))
    for (let at = ranks.get(old)!; at < best.length; at += at & -at)
      if (best[at]! < 0 || total[best[at]!]! < total[index]!) best[at] = index
    if (last < 0 || total[index]! > total[last]!) last = index
  }
  const chain: Pair[] = []
  for (let at = last; at >= 0; at = previous[at]!) chain.push(sorted[at]!)
  return chain.toReversed()
}

function bestPairs({ gain }: Likeness, [oldFrom, oldTo]: Range, [newFrom, newTo]: Range): Pair[] {
  const width = newTo - newFrom + 1
  const totals = new Float64Array((oldTo - oldFrom + 1) * width)
  const gains = new Float64Array(totals.length)
  for (let old = oldTo - 1; old >= oldFrom; old--) {
    for (let now = newTo - 1; now >= newFrom; now--) {
      const at = (old - oldFrom) * width + now - newFrom
      const gained = (gains[at] = gain(old, now))
      totals[at] = Math.max(totals[at + width]!, totals[at + 1]!, gained > 0 ? gained + totals[at + width + 1]! : 0)
    }
  }
  const pairs: Pair[] = []
  for (let old = oldFrom, now = newFrom; old < oldTo && now < newTo;) {
    const at = (old - oldFrom) * width + now - newFrom
    if (gains[at]! > 0 && totals[at] === gains[at]! + totals[at + width + 1]!) pairs.push([old++, now++])
    else if (totals[at] === totals[at + width]) old++
    else now++
  }
  return pairs
}
