// A part of a page that is loaded when it is first opened. It takes the keyboard, and gets what the user has typed since he opened it.

import { Suspense, createContext, useEffectEvent, useLayoutEffect, useRef, type ReactNode } from 'react'
import { KEEPS_KEYS, TAKES_KEYS, tellAboutKeys } from '../../runtime/page-keys'
import { Spinner } from './Spinner'

/** Tells a part that has come whether its user still waits for it. Else its fields leave the keyboard where he writes by now. */
export const StillAwaited = createContext((): boolean => true)

export function LatePart({ children }: { children: ReactNode }) {
  const isLeft = useRef(false)
  return (
    <StillAwaited value={() => !isLeft.current}>
      <Suspense fallback={<KeepingKeys onLeave={() => (isLeft.current = true)} />}>{children}</Suspense>
    </StillAwaited>
  )
}

/** Stands where a list or field is about to come that gets what is typed. */
export function Loading() {
  return (
    <>
      <Spinner />
      <KeepingKeys />
    </>
  )
}

/**
 * Stands where something is awaited that takes the keyboard. With `onLeave` the user may click elsewhere in the page and go on there: what he
 * types then is not for what is awaited.
 */
export function KeepingKeys({ onLeave }: { onLeave?: () => void }) {
  const leave = useEffectEvent(() => onLeave?.())
  const canLeave = onLeave !== undefined
  useLayoutEffect(() => {
    tellAboutKeys(KEEPS_KEYS)
    const leaving = new AbortController()
    const onClick = (): void => {
      leave()
      tellAboutKeys(TAKES_KEYS)
    }
    // By then the place that he has clicked has the keyboard.
    if (canLeave) addEventListener('pointerup', onClick, { once: true, capture: true, signal: leaving.signal })
    // Also when it does not come, or is closed before.
    return () => {
      leaving.abort()
      tellAboutKeys(TAKES_KEYS)
    }
  }, [canLeave])
  return null
}
