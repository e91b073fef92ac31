// Where the entries of the margin stand: level with their lines as far as there is room. The current one always is, and the others make
// room for it.

export interface Stacked {
  /** Where its line is. */
  wantedPx: number
  heightPx: number
}

const GAP_PX = 4

/** `current` counts from 0; without one the first entry has its way. */
export function stack(entries: readonly Stacked[], current = 0): number[] {
  const tops = entries.map(({ wantedPx }) => wantedPx)
  for (let at = current + 1; at < entries.length; at++) {
    tops[at] = Math.max(tops[at]!, tops[at - 1]! + entries[at - 1]!.heightPx + GAP_PX)
  }
  for (let at = current - 1; at >= 0; at--) tops[at] = Math.min(tops[at]!, tops[at + 1]! - entries[at]!.heightPx - GAP_PX)
  return tops
}
