// What functions find out about long lists. Thousands of formulas may look into the same one.

import type { Rows } from '../values'

/** Shorter lists are read as quickly as what is kept about them. */
const FEWEST_ROWS = 32

/** A long list is the same record until one of its cells changes. */
export function kept<Found extends object>(find: (rows: Rows) => Found): (rows: Rows) => Found {
  const known = new WeakMap<Rows, Found>()
  return rows => {
    if (rows.length < FEWEST_ROWS && (rows[0]?.length ?? 0) < FEWEST_ROWS) return find(rows)
    let found = known.get(rows)
    if (!found) known.set(rows, (found = find(rows)))
    return found
  }
}
