import type { PointerEvent as ReactPointerEvent } from 'react'

/** Tells of every move until the button is released, wherever the pointer goes. */
export function followPointer(press: ReactPointerEvent<Element>, onMove: (event: PointerEvent) => void): void {
  const target = press.currentTarget as SVGElement | HTMLElement
  target.setPointerCapture(press.pointerId)
  const ending = new AbortController()
  const { signal } = ending
  target.addEventListener('pointermove', onMove as (event: Event) => void, { signal })
  for (const end of ['pointerup', 'pointercancel']) target.addEventListener(end, () => ending.abort(), { signal })
}
