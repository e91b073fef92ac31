/** The same set with this item in it, or without it. */
export function withItem<Item>(known: ReadonlySet<Item>, item: Item, isIn: boolean): ReadonlySet<Item> {
  return new Set(isIn ? [...known, item] : [...known].filter(other => other !== item))
}
