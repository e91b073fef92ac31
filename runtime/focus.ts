// A menu or dialog of the window takes the keyboard from a page, and the browser then forgets which field of the page had it. Here
// the frame document and the page see to it that it comes back to that field.

const RESTORE = 'restore-focus'

/** A field learns that it has lost the keyboard a little before its page does. */
const LEAVING_MS = 100

/** A page that hangs does not answer. */
const ANSWER_TIMEOUT_MS = 250

/** In the frame document. Resolves when keys reach the field, so that a command chosen in a menu finds it ready. */
export function giveFocus(target: Element | null): Promise<void> {
  if (target instanceof HTMLElement && target !== document.activeElement) target.focus({ preventScroll: true })
  if (!(target instanceof HTMLIFrameElement)) return Promise.resolve()
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => resolve()
    setTimeout(resolve, ANSWER_TIMEOUT_MS)
    // It tells no secret, so any origin may hear it.
    target.contentWindow?.postMessage(RESTORE, '*', [port2])
  })
}

/** In every page. */
export function keepFocus(page: Window): void {
  const { document } = page
  const hasField = (): boolean => document.activeElement !== null && document.activeElement !== document.body
  let last: HTMLElement | undefined
  const restore = (): void => {
    if (!hasField()) last?.focus({ preventScroll: true })
  }

  page.addEventListener('focusin', event => (last = event.composedPath()[0] as HTMLElement), true)
  page.addEventListener(
    'focusout',
    () =>
      setTimeout(() => {
        // Left for nothing else inside the page.
        if (document.hasFocus() && !hasField()) last = undefined
      }, LEAVING_MS),
    true,
  )
  page.addEventListener(
    'message',
    event => {
      if (event.source !== page.parent || event.data !== RESTORE) return
      event.stopImmediatePropagation()
      restore()
      // After a menu that was open for a moment only, the page may learn now that it had lost the keyboard.
      setTimeout(() => document.hasFocus() && restore(), LEAVING_MS / 2)
      event.ports[0]?.postMessage('')
    },
    true,
  )
}
