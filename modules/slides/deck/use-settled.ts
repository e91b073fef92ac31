import { useEffect, useState } from 'react'

const SETTLED_MS = 300

/** The value once no other has come for a while: what is not on the canvas waits until nobody types. */
export function useSettled<Value>(value: Value): Value {
  const [settled, setSettled] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), SETTLED_MS)
    return () => clearTimeout(timer)
  }, [value])
  return settled
}
