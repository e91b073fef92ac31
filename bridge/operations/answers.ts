/** The items of a list that the main process promises; none when it answers anything else. */
export function itemsOf<Item>(answer: Item[]): Item[] {
  return Array.isArray(answer) ? answer : []
}
