// A menu or dialog of the window takes the keyboard from a page, and the browser then forgets which field of the page had it. Here
// the frame document and the page see to it that it comes back to that field.

const RESTORE = 'restore-focus'

/** In the frame document. */
export function giveFocus(target: Element | null): void {
  if (!(target instanceof HTMLElement)) return
  if (target !== document.activeElement) target.focus({ preventScroll: true })
  // It tells no secret, so any origin may hear it.
  if (target instanceof HTMLIFrameElement) target.contentWindow?.postMessage(RESTORE, '*')
}

/** In every page. */
export function keepFocus(page: Window): void {
  const { document } = page
  const hasField = (): boolean => document.activeElement !== null && document.activeElement !== document.body
  let last: HTMLElement | undefined

  page.addEventListener('focusin', event => (last = event.composedPath()[0] as HTMLElement), true)
  page.addEventListener(
    'focusout',
    () =>
      setTimeout(() => {
        // Left for nothing else inside the page.
        if (document.hasFocus() && !hasField()) last = undefined
      }),
    true,
  )
  page.addEventListener(
    'message',
    event => {
      if (event.source !== page.parent || event.data !== RESTORE) return
      event.stopImmediatePropagation()
      if (!hasField()) last?.focus({ preventScroll: true })
    },
    true,
  )
}
