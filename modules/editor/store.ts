// A record that lives outside React and is replaced when something changes, and the components that show parts of it.

import { useCallback, useRef, useSyncExternalStore } from 'react'

export interface Observed<State extends object> {
  /** Stays the same object until something changes. */
  readonly snapshot: State
  /** Answers what ends it. */
  subscribe(listener: () => void): () => void
}

export class Store<State extends object> implements Observed<State> {
  #snapshot: State
  readonly #listeners = new Set<() => void>()

  constructor(first: State) {
    this.#snapshot = first
  }

  get snapshot(): State {
    return this.#snapshot
  }

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** Tells of what `read` takes from the snapshot, whenever that has changed. Answers what ends it. */
  watch<Value>(read: (snapshot: State) => Value, listener: (value: Value) => void): () => void {
    let last = read(this.#snapshot)
    return this.subscribe(() => {
      const value = read(this.#snapshot)
      if (isSame(value, last)) return
      last = value
      listener(value)
    })
  }

  /** Tells nobody when nothing is new. */
  change(change: Partial<State>): void {
    const next = { ...this.#snapshot, ...change }
    if (isSame(next, this.#snapshot)) return
    this.#snapshot = next
    for (const listener of this.#listeners) listener()
  }
}

/** What `read` makes of each snapshot, made once for all who look at it. */
export function derived<State extends object, Value extends object>(
  store: Observed<State>,
  read: (snapshot: State) => Value,
): Observed<Value> {
  let last: { source: State; value: Value } | undefined
  return {
    get snapshot() {
      const source = store.snapshot
      if (last?.source !== source) last = { source, value: read(source) }
      return last.value
    },
    subscribe: listener => store.subscribe(listener),
  }
}

/**
 * What `read` takes from the snapshot: a plain value or a record of them. The component is drawn again only when that has
 * changed, so a key in the text does not cost a toolbar.
 */
export function useStore<State extends object, Value>(store: Observed<State>, read: (snapshot: State) => Value): Value {
  const last = useRef<{ snapshot: State; read: (snapshot: State) => Value; value: Value }>(undefined)
  return useSyncExternalStore(
    useCallback(listener => store.subscribe(listener), [store]),
    () => {
      const { snapshot } = store
      // What is read may depend on the component's properties too.
      if (last.current?.snapshot === snapshot && last.current.read === read) return last.current.value
      const value = read(snapshot)
      const known = last.current && isSame(last.current.value, value) ? last.current.value : value
      last.current = { snapshot, read, value: known }
      return known
    },
  )
}

/** Records and lists are the same when all in them is. Maps and the like tell nothing of what they hold. */
function isSame(a: unknown, b: unknown): boolean {
  if (!isListOrRecord(a) || !isListOrRecord(b)) return Object.is(a, b)
  const [left, right] = [Object.entries(a), Object.entries(b)]
  return left.length === right.length && left.every(([key, value]) => Object.is(value, (b as Record<string, unknown>)[key]))
}

function isListOrRecord(value: unknown): value is object {
  return Array.isArray(value) || (typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype)
}
