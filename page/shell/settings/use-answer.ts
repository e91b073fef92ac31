import { useEffect, useEffectEvent, useState } from 'react'

/** What the main process answers once a pane is open; a failed question leaves the first value on show. */
export function useAnswer<Value>(first: Value, ask: () => Promise<Value>): [Value, (value: Value) => void] {
  const [value, setValue] = useState(first)
  const askOnce = useEffectEvent(ask)
  useEffect(() => {
    let isShown = true
    askOnce().then(
      answer => isShown && setValue(answer),
      (error: unknown) => console.error('A setting could not be read.', error),
    )
    return () => {
      isShown = false
    }
  }, [])
  return [value, setValue]
}
