// A page whose document has opened takes the user's keys, with all that was typed for it meanwhile. When he has gone on to another tab,
// it gets them with its turn.

import { KEEPS_KEYS, KEEPS_PRESSES, REFUSES_KEYS, TAKES_KEYS, tellAboutKeys } from '../../runtime/page-keys'

/** For a key that means the whole document when only a part is there. It is pressed again, with all that follow, when the rest has come. */
export function keepKeysUntilActive(): void {
  tellAboutKeys(KEEPS_KEYS)
}

/** For a field that opens in a moment. What is typed behind the key or click at hand waits for it, and so does the next click. */
export function keepPressesUntilActive(): void {
  tellAboutKeys(KEEPS_PRESSES)
}

/** Something else stands in the document's place. What was typed for the document must not get there. */
export function refuseKeys(): void {
  tellAboutKeys(REFUSES_KEYS)
}

export function focusWhenActive(focus: () => void): void {
  tellAboutKeys(TAKES_KEYS)
  if (document.hasFocus()) return focus()
  const { activeElement } = document
  // Its turn may come late: whoever writes to the assistant by then goes on there.
  window.addEventListener('focus', () => document.activeElement === activeElement && focus(), { once: true })
}
