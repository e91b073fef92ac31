// A menu or dialog of the window takes the keyboard from a page, and the browser then forgets which field of the page had it. Here
// the frame document and the page see to it that it comes back to that field.

import { WANTS_FIELD } from './page-keys'

const RESTORE = 'restore-focus'
const QUESTION = 'has-focus'
const TAKEN = 'focus-taken'

/** A field learns that it has lost the keyboard a little before its page does. */
const LEAVING_MS = 100

const LATE_MS = 500

/** A page that hangs does not answer. */
const ANSWER_TIMEOUT_MS = 250

/** For the keyboard on its way from one page to another. */
const MOVING_MS = 40

/** In the frame document. Resolves when keys reach the field, so that what follows a dialog finds it ready. */
export async function giveFocus(target: Element | null): Promise<void> {
  const isNoted = target === document.activeElement
  if (target instanceof HTMLElement && !isNoted) target.focus({ preventScroll: true })
  if (!(target instanceof HTMLIFrameElement) || (await restoreIn(target))) return
  // Another page has it, and this document does not know.
  if (isNoted) return giveAnew(target)
  await new Promise(resolve => setTimeout(resolve, MOVING_MS))
  await giveIfLost(target)
}

/**
 * In the frame document, for the frame that has the keyboard as far as it knows. It does not notice when one page takes that from another, or
 * the browser leaves it with nobody.
 */
export async function giveIfLost(frame: HTMLIFrameElement): Promise<void> {
  const pages = [...document.querySelectorAll('iframe')].filter(page => page.checkVisibility({ visibilityProperty: true }))
  const isLost = !(await Promise.all(pages.map(hasFocus))).includes(true)
  // The user may have gone on to something else meanwhile, or to another program.
  if (isLost && document.activeElement === frame && document.hasFocus()) await giveAnew(frame)
}

async function giveAnew(frame: HTMLIFrameElement): Promise<void> {
  frame.blur()
  frame.focus({ preventScroll: true })
  await restoreIn(frame)
}

/** For a page that has taken the keyboard itself. Answers whether it has it. One that hangs is not waited for. */
export function restoreIn(frame: HTMLIFrameElement): Promise<boolean> {
  return ask(frame, RESTORE)
}

/** This document does not notice when one page takes the keyboard from another. */
export function hasFocus(frame: HTMLIFrameElement): Promise<boolean> {
  return ask(frame, QUESTION)
}

function ask(frame: HTMLIFrameElement, message: typeof RESTORE | typeof QUESTION): Promise<boolean> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => resolve(data === true)
    setTimeout(() => resolve(true), ANSWER_TIMEOUT_MS)
    // It tells no secret, so any origin may hear it.
    frame.contentWindow?.postMessage(message, '*', [port2])
  })
}

/** In the frame document, which is not told otherwise when a frame gets the keyboard. */
export function onFocusTaken(hear: (page: MessageEventSource | null) => void): void {
  window.addEventListener('message', ({ source, data }) => data === TAKEN && hear(source))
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

  page.addEventListener(WANTS_FIELD, event => {
    if (!hasField()) (event as CustomEvent<{ field?: Element | undefined }>).detail.field = last
  })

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
  page.addEventListener('focus', event => event.target === page && page.parent.postMessage(TAKEN, '*'), true)
  // After a menu that was open for a moment only, the page may learn late that it had lost the keyboard and has it again.
  page.addEventListener('focus', event => event.target === page && event.timeStamp < wantedUntil && restore(), true)
  page.addEventListener(
    'message',
    event => {
      if (event.source !== page.parent || (event.data !== RESTORE && event.data !== QUESTION)) return
      event.stopImmediatePropagation()
      if (event.data === RESTORE) {
        wantedUntil = event.timeStamp + LATE_MS
        restore()
      }
      event.ports[0]?.postMessage(document.hasFocus())
    },
    true,
  )
}
