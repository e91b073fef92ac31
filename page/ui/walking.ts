// Where keys lead: the stops of the Tab key, and arrow keys in a group of things that is one stop.

import type { KeyboardEvent, RefObject } from 'react'

const FOCUSABLE = 'button, input, textarea, select, a[href], [tabindex], [contenteditable=true]'

export function firstStop(region: Element): HTMLElement | undefined {
  return stopsOf(region)[0]
}

function stopsOf(region: Element): HTMLElement[] {
  return [...region.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    element => element.tabIndex >= 0 && !element.matches(':disabled') && element.checkVisibility(),
  )
}

/**
 * The next key may come before the next picture, for which the library waits with the focus. It is told whether that is left for it to
 * do.
 */
export function focusAtOnce(box: RefObject<HTMLElement | null>, first?: RefObject<HTMLElement | null>): boolean {
  const { activeElement } = document
  // The box's own first field may be another than the first stop.
  const own = box.current?.contains(activeElement) ? activeElement : undefined
  const target = first?.current ?? (own as HTMLElement | undefined) ?? (box.current && firstStop(box.current))
  target?.focus()
  // What is typed takes the place of what the field proposes.
  if (target instanceof HTMLInputElement) target.select()
  return !target
}

/** What opens over the page stands at its end: the Tab key would lead out of the page from there. */
export function keepTabInside(event: KeyboardEvent): void {
  if (event.key !== 'Tab') return
  const stops = stopsOf(event.currentTarget)
  const [last, next] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
  if (event.target !== last) return
  event.preventDefault()
  next!.focus()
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
