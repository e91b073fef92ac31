// A page whose document has opened takes the user's keys, with all that was typed for it meanwhile. When he has gone on to another tab,
// it gets them with its turn.

import { HAS_ASKED, KEEPS_KEYS, REFUSES_KEYS, TAKES_KEYS, WILL_ASK, tellAboutKeys } from '../../runtime/page-keys'

/** For a key that means the whole document when only a part is there. It is pressed again, with all that follow, when the rest has come. */
export function keepKeysUntilActive(): void {
  tellAboutKeys(KEEPS_KEYS)
}

/** Something else stands in the document's place. What was typed for the document must not get there. */
export function refuseKeys(): void {
  tellAboutKeys(REFUSES_KEYS)
}

/**
 * For work that asks for the place of a file, or for a printer, also when it takes a while to get there: what the user types from the command
 * on is for that question, and no letter of it gets into the document.
 */
export async function whileAsking<Result>(work: () => Promise<Result>): Promise<Result> {
  tellAboutKeys(WILL_ASK)
  try {
    return await work()
  } finally {
    tellAboutKeys(HAS_ASKED)
  }
}

export function focusWhenActive(focus: () => void): void {
  tellAboutKeys(TAKES_KEYS)
  if (document.hasFocus()) focus()
  else window.addEventListener('focus', () => focus(), { once: true })
}
