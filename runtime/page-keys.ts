// What a page says about the keys that are pressed for it. These are events of its window.

/** The page's document can take keys. It gets the keyboard if it is in sight, and all that was typed for it meanwhile. */
export const TAKES_KEYS = 'takes-keys'

/** Something else stands in the document's place, such as a question for its password: what was typed for the document is let go. */
export const REFUSES_KEYS = 'refuses-keys'

/** The key at hand means something that is not there yet. It is kept with all that follow, until the page takes keys again. */
export const KEEPS_KEYS = 'keeps-keys'

/**
 * What the user has just pressed opens a field that comes in a moment. All that follows waits for it until the page takes keys again, clicks
 * too: they would lead the letters before them elsewhere.
 */
export const KEEPS_PRESSES = 'keeps-presses'

/** A command of the page leads to another page or to a dialog: what is typed from now on belongs there. */
export const LEADS_AWAY = 'leads-away'

/** A page that can do itself what a menu's shortcut asks for prevents this event of its window, whose `detail` is the press. */
export const OWN_SHORTCUT = 'own-shortcut'

/** The page is going to ask the user in a dialog of the window: for the place of a file, or a printer. What is typed from now on is for that. */
export const WILL_ASK = 'will-ask'

/** That work has ended, whether it has asked or not. */
export const HAS_ASKED = 'has-asked'

/** Asks for the `detail.field` that has the keyboard in the page, or had it until a menu of the window took it. */
export const WANTS_FIELD = 'wants-field'

/** A menu's command arrives a little before the keyboard is back. */
export function fieldWithKeys(): Element | null {
  const question = new CustomEvent<{ field?: Element | null }>(WANTS_FIELD, { detail: {} })
  window.dispatchEvent(question)
  return question.detail.field ?? document.activeElement
}

/** What the user does with a key that writes this text. Enter and the space bar belong to both. */
export function activityOf(text: string | undefined): 'writes' | 'acts' | undefined {
  if (text === undefined) return 'acts'
  return /\S/.test(text) ? 'writes' : undefined
}

export function tellAboutKeys(name: string): void {
  window.dispatchEvent(new Event(name))
  // `npm run bench first-key` reads it afterwards.
  performance.mark(name)
}

/** For work that comes to such a question only after a while, when no letter of the answer may get into the page. */
export async function whileAsking<Result>(work: () => Promise<Result>): Promise<Result> {
  tellAboutKeys(WILL_ASK)
  try {
    return await work()
  } finally {
    tellAboutKeys(HAS_ASKED)
  }
}
