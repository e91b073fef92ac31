// The sending side of the signals that the runtime offers.

import type { Signal } from './types'

export interface Emitter<Event = void> extends Signal<Event> {
  emit(event: Event): void
}

export function emitter<Event = void>(): Emitter<Event> {
  const handlers = new Set<(event: Event) => void>()
  return {
    listen: handler => {
      handlers.add(handler)
      return () => void handlers.delete(handler)
    },
    emit: event => [...handlers].forEach(handler => handler(event)),
  }
}
