// The common ground of the validators. `null` stands for a refused value, `undefined` for one that was not given.

export function label(value: unknown, maxLength: number): string {
  return typeof value === 'string' ? value.slice(0, maxLength) : ''
}

/** `null` counts as given: it clears a field. */
export function present(value: unknown): boolean {
  return value !== undefined && !(typeof value === 'string' && value.trim() === '')
}

/** Texts of digits count as numbers; nothing else than a number above zero is answered. */
export function positive(value: unknown): number | undefined {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : Number.NaN
  return number > 0 && Number.isFinite(number) ? number : undefined
}

export function oneOf<Item>(items: readonly Item[], value: unknown): Item | undefined {
  return items.find(item => item === value)
}
