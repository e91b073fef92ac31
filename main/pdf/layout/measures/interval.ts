// Extents along one axis. A sorted list is in ascending order and its members do not overlap.

export interface Interval {
  lo: number
  hi: number
}

/** A sorted list of the same extents. Those less than `minGap` apart are joined; with 0 only those that overlap. */
export function mergeIntervals(intervals: readonly Interval[], minGap = 0): Interval[] {
  const merged: Interval[] = []
  for (const interval of intervals.toSorted((a, b) => a.lo - b.lo)) {
    const last = merged.at(-1)
    if (last && interval.lo - last.hi < minGap) last.hi = Math.max(last.hi, interval.hi)
    else merged.push({ ...interval })
  }
  return merged
}

/** What two sorted lists share. */
export function intersectIntervals(a: readonly Interval[], b: readonly Interval[]): Interval[] {
  const shared: Interval[] = []
  for (let i = 0, j = 0; i < a.length && j < b.length;) {
    const lo = Math.max(a[i]!.lo, b[j]!.lo)
    const hi = Math.min(a[i]!.hi, b[j]!.hi)
    if (hi > lo) shared.push({ lo, hi })
    if (a[i]!.hi < b[j]!.hi) i++
    else j++
  }
  return shared
}

/** The parts of lo to hi that no member of a sorted list reaches. */
export function complementIntervals(covered: readonly Interval[], lo: number, hi: number): Interval[] {
  const free: Interval[] = []
  let from = lo
  for (const interval of covered) {
    if (from >= hi) break
    if (interval.lo > from) free.push({ lo: from, hi: Math.min(interval.lo, hi) })
    from = Math.max(from, interval.hi)
  }
  if (from < hi) free.push({ lo: from, hi })
  return free.filter(interval => interval.hi > interval.lo)
}
