// Where keys lead: the stops of the Tab key, and arrow keys in a group of things that is one stop.

import type { KeyboardEvent } from 'react'

const FOCUSABLE = 'button, input, textarea, select, a[href], [tabindex], [contenteditable=true]'

export function firstStop(region: Element): HTMLElement | undefined {
  return [...region.querySelectorAll<HTMLElement>(FOCUSABLE)].find(
    element => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
  )
}

/** The place that the key leads to, from `at` among `count`; nothing for other keys, and at the edges of a grid. */
export function placeAfterKey(event: KeyboardEvent, at: number, count: number, columns = Infinity): number | undefined {
  const isForward = !event.currentTarget.matches(':dir(rtl)')
  const isRow = columns === Infinity
  const steps: Record<string, number> = {
    ArrowRight: at + (isForward ? 1 : -1),
    ArrowLeft: at + (isForward ? -1 : 1),
    ArrowDown: at + (isRow ? 1 : columns),
    ArrowUp: at - (isRow ? 1 : columns),
    Home: 0,
    End: count - 1,
  }
  const next = Object.hasOwn(steps, event.key) ? steps[event.key]! : undefined
  if (next === undefined) return undefined
  if (isRow) return (next + count) % count
  return next >= 0 && next < count ? next : undefined
}
