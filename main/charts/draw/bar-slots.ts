// The room that each category gives its bars.

export const DEFAULT_GAP_PCT = 150

/** How wide the bars of a category are, how far apart they begin, and how wide they are together. */
export function groupOf(slot: number, bars: number, overlapPct = 0, gap: number): { size: number; step: number; total: number } {
  const apart = 1 - Math.min(Math.max(overlapPct / 100, -1), 1)
  const count = Math.max(bars, 1)
  const size = slot / (1 + apart * (count - 1) + gap)
  const step = size * apart
  return { size, step, total: size + step * (count - 1) }
}
