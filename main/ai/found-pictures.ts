// Pictures that a search has found or a model has drawn. Only these are fetched for a page: any other address could have been made up to
// carry a document's words to its owner.

import { errorText, pictureTypeOf } from '../../common'
import { readBytes } from '../web'
import type { AgentImage } from './channels'

const MAX_BYTES = 20 * 1024 * 1024
const MOST_ADDRESSES = 1000

export class FoundPictures {
  readonly #addresses = new Set<string>()

  /** Asks public addresses only. */
  constructor(private readonly fetchRemoteImage: (url: string) => Promise<Response | undefined>) {}

  add(url: string): void {
    this.#addresses.add(url)
    if (this.#addresses.size > MOST_ADDRESSES) this.#addresses.delete(this.#addresses.values().next().value!)
  }

  /** Nothing when the address is unknown, or gives no picture. */
  async fetch(url: string): Promise<AgentImage | null> {
    if (!this.#addresses.has(url)) return null
    try {
      const response = await this.fetchRemoteImage(url)
      if (!response?.ok) {
        await response?.body?.cancel()
        return null
      }
      const bytes = await readBytes(response.body, MAX_BYTES)
      const mime = pictureTypeOf(bytes)
      return mime && bytes.length <= MAX_BYTES ? { base64: bytes.toString('base64'), mime } : null
    } catch (error) {
      console.warn('[ai] the picture cannot be fetched:', errorText(error))
      return null
    }
  }
}
