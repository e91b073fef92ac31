// Shares of a whole, which files tell in thousandths of a percent.

export function thousandths(fraction: number): number {
  return Math.round(fraction * 100_000)
}

/** From none to all. */
export function thousandthsOfAll(fraction: number): number {
  return thousandths(Math.min(1, Math.max(0, fraction)))
}
