// The addresses at which web pages are read for the assistant: those that a search has given, that the user has written in a question, or
// that he has allowed. Any other could have been made up, by a document or a page, to carry words to its owner.

import type { Dialogs, Page } from '../../runtime/types'
import { tAi } from './texts'

const MOST_KNOWN = 5_000
const MOST_WRITTEN = 50
/** The user has to see all of it. */
const LONGEST_ASKED = 500

export class WebAddresses {
  /** With the place in the page that was given: a made-up one would be read by the scripts there. */
  readonly #known = new Map<string, string>()
  /** The user has said no since he last wrote there. */
  readonly #refused = new WeakSet<Page>()
  #lastAnswer: Promise<unknown> = Promise.resolve()

  constructor(private readonly dialogs: Dialogs) {}

  add(address: string): void {
    const url = webUrl(address)
    if (!url) return
    this.#known.set(keyOf(url), url.hash)
    if (this.#known.size > MOST_KNOWN) this.#known.delete(this.#known.keys().next().value!)
  }

  /** Only the press with which he sends his question makes them his. */
  async addWritten(page: Page, addresses: readonly string[]): Promise<void> {
    if (!(await page.takePress())) return
    this.#refused.delete(page)
    for (const address of addresses.slice(0, MOST_WRITTEN)) this.add(address)
  }

  /** The address as it may be read. Asks the user about those that are not known, one after the other. */
  readable(page: Page, address: string): Promise<string | undefined> {
    const answer = this.#lastAnswer.then(async () => {
      const url = webUrl(address)
      if (!url) return undefined
      const place = this.#known.get(keyOf(url))
      if (place !== undefined) {
        url.hash = place
        return url.href
      }
      if (this.#refused.has(page) || page.isDestroyed || url.href.length > LONGEST_ASKED) return undefined
      if (await this.#ask(page, url.href)) {
        this.add(url.href)
        return url.href
      }
      this.#refused.add(page)
      return undefined
    })
    this.#lastAnswer = answer.catch(() => undefined)
    return answer
  }

  async #ask(page: Page, address: string): Promise<boolean> {
    const answer = await this.dialogs.message(page.window, {
      type: 'question',
      message: tAi('askReadPage'),
      detail: `${address}\n\n${tAi('askReadPageDetail')}`,
      buttons: [tAi('btnReadPage'), tAi('btnDontReadPage')],
      defaultButton: 1,
      cancelButton: 1,
    })
    return answer === 0
  }
}

/** People leave out the scheme. */
function webUrl(address: string): URL | undefined {
  const written = /^[a-z][a-z\d+.-]*:/i.test(address) ? address : `https://${address}`
  const url = URL.canParse(written) ? new URL(written) : undefined
  return url && /^https?:$/.test(url.protocol) && !url.username && !url.password ? url : undefined
}

/** Models add a slash, or another scheme. */
function keyOf({ host, pathname, search }: URL): string {
  return `${host}${pathname.replace(/\/$/, '')}${search}`
}
