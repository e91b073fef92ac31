import { useEffect, useState } from 'react'

/** What is done sooner needs no words. */
const PATIENCE_MS = 500
/** Between two steps of one work they stay. */
const PAUSE_MS = 250

/** Follows `isRunning` only when that has lasted. */
export function useSteady(isRunning: boolean): boolean {
  const [isSteady, setSteady] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setSteady(isRunning), isRunning ? PATIENCE_MS : PAUSE_MS)
    return () => clearTimeout(timer)
  }, [isRunning])
  return isSteady
}
