/*
 * Runs an asynchronous write and raises a flag for 1600 ms once it succeeds; a failure is only
 * logged.
 */
import { useEffect, useState } from 'react'

const CONFIRM_MS = 1600

/** Whether something was copied a moment ago, and what copies it. */
export function useCopying(write: () => Promise<void>): [isCopied: boolean, copy: () => void] {
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return undefined
    // Copying again while the flag is up changes no state, so the time is not prolonged.
    const timer = setTimeout(() => setCopied(false), CONFIRM_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = (): void => {
    write().then(
      () => setCopied(true),
      (error: unknown) => console.error('The clipboard took nothing.', error),
    )
  }
  return [isCopied, copy]
}
