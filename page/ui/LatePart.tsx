// A part of a page that is loaded when it is first opened. It takes the keyboard, and gets what the user has typed since he opened it.

import { Suspense, useLayoutEffect, type ReactNode } from 'react'
import { KEEPS_KEYS, TAKES_KEYS, tellAboutKeys } from '../../runtime/page-keys'

export function LatePart({ children }: { children: ReactNode }) {
  return <Suspense fallback={<KeepingKeys />}>{children}</Suspense>
}

/** Stands where something is awaited that takes the keyboard. */
export function KeepingKeys() {
  useLayoutEffect(() => {
    tellAboutKeys(KEEPS_KEYS)
    // Also when it does not come, or is closed before.
    return () => tellAboutKeys(TAKES_KEYS)
  }, [])
  return null
}
