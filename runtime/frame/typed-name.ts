// Typed letters lead to an item of a list: to the next one that begins with them. The same letter again goes on to the one after that.

const PAUSE_MS = 700

export interface TypedName {
  /** The next letter belongs to a name that is being typed. */
  readonly isBegun: boolean
  /** The keyboard is on the item at this place, or on none (-1). */
  find<Item>(letter: string, items: readonly Item[], at: number, nameOf: (item: Item) => string): Item | undefined
}

export function createTypedName(): TypedName {
  let typed = ''
  let typedAt = 0
  const isBegun = (): boolean => typed !== '' && performance.now() - typedAt <= PAUSE_MS

  return {
    get isBegun() {
      return isBegun()
    },
    find: (letter, items, at, nameOf) => {
      typed = isBegun() ? typed + letter : letter
      typedAt = performance.now()
      const isSameLetter = typed === typed[0]!.repeat(typed.length)
      const wanted = (isSameLetter ? typed[0]! : typed).toLocaleLowerCase()
      const from = isSameLetter ? at + 1 : Math.max(at, 0)
      return [...items.slice(from), ...items.slice(0, from)].find(item => nameOf(item).toLocaleLowerCase().startsWith(wanted))
    },
  }
}
