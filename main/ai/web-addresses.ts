// Web addresses that the assistant names: pages that it reads, and links in its answers. A search has given them, the user has written them
// in a question, or he is asked. Any other could have been made up, by a document or a page, to carry words to its owner.

import { activeBrand, getUiLang } from '../../common'
import { SHARED_WORDS } from '../../common/texts'
import type { Dialogs, Page } from '../../runtime/types'
import { tAi } from './texts'
import { UnaskedReads } from './unasked-reads'

const MOST_KNOWN = 5_000
const MOST_WRITTEN = 50
const MOST_READ = 40
/** Whoever is asked about an address has to see all of it. */
const LONGEST_ASKED = 500

export class WebAddresses {
  /** With the place in the page that was given: a made-up one would be read by the scripts there. */
  readonly #known = new Map<string, string>()
  /** The user has said no since he last wrote there. */
  readonly #refused = new WeakSet<Page>()
  readonly #reads = new UnaskedReads(MOST_READ)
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
    return this.#inTurn(async () => {
      const url = webUrl(address)
      const place = url && this.#known.get(keyOf(url))
      if (!url) return undefined
      if (place !== undefined) {
        url.hash = place
        return this.#reads.take(page) ? url.href : undefined
      }
      if (this.#refused.has(page) || page.isDestroyed || url.href.length > LONGEST_ASKED) return undefined
      const isWanted = await this.#ask(page, url, 'askReadPage', [tAi('btnReadPage'), tAi('btnDontReadPage')])
      if (!isWanted) this.#refused.add(page)
      return isWanted ? url.href : undefined
    })
  }

  /** The same for a link that the user has pressed: its words need not tell where it leads. */
  openable(page: Page, address: string): Promise<string | undefined> {
    return this.#inTurn(async () => {
      const url = webUrl(address)
      if (!url) return undefined
      const place = this.#known.get(keyOf(url))
      const isKnown = place !== undefined && (url.hash === '' || url.hash === place)
      if (isKnown || isOfService(url)) return url.href
      if (url.href.length > LONGEST_ASKED) {
        await this.dialogs.message(page.window, { type: 'warning', message: tAi('linkTooLong'), detail: tAi('linkTooLongDetail') })
        return undefined
      }
      const { open, cancel } = SHARED_WORDS[getUiLang()]
      return (await this.#ask(page, url, 'askOpenPage', [open, cancel])) ? url.href : undefined
    })
  }

  #inTurn<Answer>(answer: () => Promise<Answer>): Promise<Answer> {
    const mine = this.#lastAnswer.then(answer)
    this.#lastAnswer = mine.catch(() => undefined)
    return mine
  }

  async #ask(page: Page, { href }: URL, message: 'askReadPage' | 'askOpenPage', buttons: readonly string[]): Promise<boolean> {
    const question = { type: 'question', message: tAi(message), detail: `${href}\n\n${tAi(`${message}Detail`)}`, buttons } as const
    const isWanted = (await this.dialogs.message(page.window, { ...question, defaultButton: 1, cancelButton: 1 })) === 0
    if (isWanted) this.add(href)
    return isWanted
  }
}

/** Answers name the firm's precedents by the addresses at which the service shows them. */
function isOfService({ origin }: URL): boolean {
  return origin === new URL(activeBrand().webAppUrl).origin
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
