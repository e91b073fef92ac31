// The box that offers a new version and tells how far its download is.

import { getUiLang, htmlLang } from '../../common'
import { ANY_PAGE, answerPages, channelsOf } from '../../runtime/channel-table'
import type { AppWindow, Channels, PageOptions, View } from '../../runtime/types'
import { UPDATE_BOX, type UpdateState } from './channels'
import { updateStrings } from './texts'

const SIZE = { width: 352, height: 310 }
const PAGE: PageOptions = { kind: 'update', folder: 'pages/update', bridge: 'bridge/update.js', channels: channelsOf(UPDATE_BOX) }

export interface UpdateActions {
  download: () => void
  install: () => void
  /** Also when the user closes the box. */
  later: () => void
  openDownload: () => void
}

export class UpdateBox {
  #page?: View
  #state?: UpdateState
  #actions?: UpdateActions
  /** It waits for whoever writes. */
  #isComing = false

  constructor(channels: Channels) {
    answerPages(channels, UPDATE_BOX, ANY_PAGE, {
      getState: () => this.#state!,
      download: () => this.#actions!.download(),
      install: () => this.#actions!.install(),
      later: () => this.#actions!.later(),
      openDownload: () => this.#actions!.openDownload(),
    })
  }

  get isOpen(): boolean {
    return this.#isComing || this.#page !== undefined
  }

  /** An open box shows the new offer. */
  show(window: AppWindow | undefined, actions: UpdateActions, offer: Omit<UpdateState, 'lang' | 'strings'>): void {
    this.#actions = actions
    this.#state = { ...offer, lang: htmlLang(getUiLang()), strings: updateStrings() }
    if (this.#page) this.change({})
    else if (window && !this.#isComing) void this.#open(window, this.#state.strings.title)
  }

  change(change: Partial<UpdateState>): void {
    if (!this.#state) return
    this.#state = { ...this.#state, ...change }
    this.#page?.push(UPDATE_BOX.events.state, this.#state)
  }

  close(): void {
    this.#isComing = false
    const page = this.#page
    this.#page = undefined
    page?.close()
  }

  async #open(window: AppWindow, title: string): Promise<void> {
    this.#isComing = true
    await window.untilRest()
    const isWanted = this.#isComing && !window.isDestroyed
    this.#isComing = false
    if (!isWanted) return
    const page = window.openDialog(PAGE, { title, ...SIZE, leavesKeys: true })
    this.#page = page
    page.destroyed.listen(() => {
      if (this.#page !== page) return
      this.#page = undefined
      this.#actions!.later()
    })
  }
}
