// Closes open popovers on a press elsewhere, here or in another page of the window, and when the window loses focus.

import { useEffect, useEffectEvent } from 'react'

interface DismissOptions {
  /** What counts as inside: as a rule the popover and what opened it. Without it every press closes. */
  inside?: () => readonly (Element | null | undefined)[]
}

/** Bridge objects that tell of presses in other pages, in the order in which they are looked for. */
const PRESS_SOURCES = ['slidesApi', 'desktopApi', 'desktop', 'sheetsApi', 'pdfApi', 'markdownApi', 'ruVadazeTabs']

let openPopovers = 0

/** Calls `close` when the popover has to go; answers the function that ends the watch. Escape is the popover's own business. */
export function installPopoverDismiss(close: () => void, { inside }: DismissOptions = {}): () => void {
  const onPress = (event: Event): void => {
    const path = event.composedPath()
    if (!inside?.().some(element => element && path.includes(element))) close()
  }
  const [press, capture] = inside ? (['pointerdown', true] as const) : (['mousedown', false] as const)
  window.addEventListener(press, onPress, capture)
  window.addEventListener('blur', close)
  const endPresses = subscribeChromePressed(close)
  bumpOpenPopovers(1)
  let isOver = false
  return () => {
    if (isOver) return
    isOver = true
    window.removeEventListener(press, onPress, capture)
    window.removeEventListener('blur', close)
    endPresses?.()
    bumpOpenPopovers(-1)
  }
}

/** The same for a component. Later renderings do not install it again, yet the latest `close` and `inside` are called. */
export function useDismissablePopover(isOpen: boolean, close: () => void, { inside }: DismissOptions = {}): void {
  const onDismiss = useEffectEvent(close)
  const elementsInside = useEffectEvent(() => inside?.() ?? [])
  const hasInside = inside !== undefined
  useEffect(() => {
    if (!isOpen) return undefined
    return installPopoverDismiss(() => onDismiss(), hasInside ? { inside: () => elementsInside() } : {})
  }, [isOpen, hasInside])
}

/** Scrolling moves what the popover belongs to away from under it, where that scrolls along. A document may still go on under its toolbar. */
export function useCloseOnScroll(isOpen: boolean, close: () => void, owner: () => Element | null): void {
  const onClose = useEffectEvent(close)
  const movesOwner = useEffectEvent((scrolled: Node) => scrolled.contains(owner()))
  useEffect(() => {
    if (!isOpen) return undefined
    const onScroll = ({ target }: Event): void => {
      if (movesOwner(target as Node)) onClose()
    }
    document.addEventListener('scroll', onScroll, true)
    return () => document.removeEventListener('scroll', onScroll, true)
  }, [isOpen])
}

/** Hears of presses in other pages of the window and of its moves. Answers nothing where no bridge tells of them. */
function subscribeChromePressed(handler: () => void): (() => void) | undefined {
  const page = globalThis as unknown as Record<string, { onChromePressed?: (handler: () => void) => () => void } | undefined>
  const source = PRESS_SOURCES.map(name => page[name]).find(object => typeof object?.onChromePressed === 'function')
  return source?.onChromePressed?.(handler)
}

/** While any popover is open, the window's title band takes presses instead of moving the window. */
function bumpOpenPopovers(delta: number): void {
  openPopovers = Math.max(0, openPopovers + delta)
  document.documentElement.classList.toggle('dovetrail-popover-open', openPopovers > 0)
}
