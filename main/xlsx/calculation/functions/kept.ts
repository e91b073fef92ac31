// What functions find out about long lists. Thousands of formulas may look into the same one.

/** Shorter lists are read as quickly as what is kept about them. */
const FEWEST_KEPT = 32

/** A long list is the same record until one of its cells changes. */
export function kept<List extends readonly unknown[], Found extends object>(find: (list: List) => Found): (list: List) => Found {
  const known = new WeakMap<List, Found>()
  return list => {
    if (list.length < FEWEST_KEPT) return find(list)
    let found = known.get(list)
    if (!found) known.set(list, (found = find(list)))
    return found
  }
}
