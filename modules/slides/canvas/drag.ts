// A press of the pointer until it ends. It becomes a drag once it has gone a few pixels.

export interface DragOptions {
  onMove: (event: PointerEvent) => void
  /** After a drag. */
  onDrop: (event: PointerEvent) => void
  /** The pointer has hardly moved. */
  onClick?: (event: PointerEvent) => void
  /** Escape, or the system took the pointer away. */
  onCancel?: () => void
}

const LEAST_PX = 4

export function startDrag(press: PointerEvent, { onMove, onDrop, onClick, onCancel }: DragOptions): void {
  let isDrag = false
  const ending = new AbortController()
  const { signal } = ending
  const cancel = (): void => {
    ending.abort()
    if (isDrag) onCancel?.()
  }
  const isSame = (event: PointerEvent): boolean => event.pointerId === press.pointerId
  window.addEventListener(
    'pointermove',
    event => {
      if (!isSame(event)) return
      isDrag ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) >= LEAST_PX
      if (isDrag) onMove(event)
    },
    { signal },
  )
  window.addEventListener(
    'pointerup',
    event => {
      if (!isSame(event)) return
      ending.abort()
      if (isDrag) onDrop(event)
      else onClick?.(event)
    },
    { signal },
  )
  window.addEventListener('pointercancel', event => isSame(event) && cancel(), { signal })
  window.addEventListener(
    'keydown',
    event => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      cancel()
    },
    { signal, capture: true },
  )
}
