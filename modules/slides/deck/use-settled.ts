import { useEffect, useEffectEvent, useState } from 'react'
import type { Store } from '../../editor'

const SETTLED_MS = 300

/**
 * What `read` takes from the store, once nothing else has come for a while: what is not on the canvas waits until nobody types, and costs
 * no letter anything. Only where there was nothing yet it comes at once.
 */
export function useSettled<State extends object, Value>(store: Store<State>, read: (snapshot: State) => Value): Value {
  const [settled, setSettled] = useState(() => read(store.snapshot))
  const onRead = useEffectEvent(() => read(store.snapshot))
  const isEmpty = settled === undefined
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const wait = (): void => {
      clearTimeout(timer)
      timer = setTimeout(() => setSettled(onRead()), isEmpty ? 0 : SETTLED_MS)
    }
    // The value may have changed since it was read.
    wait()
    const end = store.watch(() => onRead(), wait)
    return () => {
      clearTimeout(timer)
      end()
    }
  }, [store, isEmpty])
  return settled
}
