// A menu or dialog of the window takes the keyboard from a page, and the browser then forgets which field of the page had it. Here
// the frame document and the page see to it that it comes back to that field.

const RESTORE = 'restore-focus'

/** A field learns that it has lost the keyboard a little before its page does. */
const LEAVING_MS = 100

const LATE_MS = 500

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
  let wantedUntil = 0
  const restore = (): void => {
    if (!hasField()) last?.focus({ preventScroll: true })
  }

  let leaving: ReturnType<typeof setTimeout> | undefined
  page.addEventListener(
    'focusin',
    event => {
      clearTimeout(leaving)
      last = event.composedPath()[0] as HTMLElement
    },
    true,
  )
  page.addEventListener(
    'focusout',
    () => {
      clearTimeout(leaving)
      leaving = setTimeout(() => {
        // Left for nothing else inside the page.
        if (!hasField()) last = undefined
      }, LEAVING_MS)
    },
    true,
  )
  // It was the page that lost the keyboard, and not the field alone.
  page.addEventListener('blur', event => event.target === page && clearTimeout(leaving), true)
  // After a menu that was open for a moment only, the page may learn late that it had lost the keyboard and has it again.
  page.addEventListener('focus', event => event.target === page && event.timeStamp < wantedUntil && restore(), true)
  page.addEventListener(
    'message',
    event => {
      if (event.source !== page.parent || event.data !== RESTORE) return
      event.stopImmediatePropagation()
      wantedUntil = event.timeStamp + LATE_MS
      restore()
      event.ports[0]?.postMessage('')
    },
    true,
  )
}
