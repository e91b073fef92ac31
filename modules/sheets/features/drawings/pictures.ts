// Pictures of the workbook, loaded when they are first seen.

import type { SheetsApi } from '../../../../bridge'
import { pictureElement, sharpenPictures } from '../../../editor'

type Api = Pick<SheetsApi, 'readMedia'>

export class Pictures {
  readonly #api: Api
  readonly #sessionId: string
  readonly #arrived: () => void
  /** Null while it is on its way, or cannot be read. */
  readonly #images = new Map<string, HTMLImageElement | null>()
  #loading = 0

  constructor(api: Api, sessionId: string, arrived: () => void) {
    this.#api = api
    this.#sessionId = sessionId
    this.#arrived = arrived
  }

  get isLoading(): boolean {
    return this.#loading > 0
  }

  /** Undefined until it can be drawn. */
  image(id: string, url?: string): HTMLImageElement | undefined {
    const known = this.#images.get(id)
    if (known === undefined) {
      this.#images.set(id, null)
      void this.#load(id, url)
    }
    return known?.complete && known.naturalWidth > 0 ? known : undefined
  }

  async #load(id: string, given?: string): Promise<void> {
    this.#loading++
    try {
      const url = given ?? (await this.#read(id))
      // Those that no browser reads are drawn when they come near the screen, where this one never is.
      const holder = document.createElement('div')
      holder.append(pictureElement({ url, frame: () => document.createElement('span') }))
      await sharpenPictures(holder)
      const image = holder.querySelector('img')
      if (!image) return
      await image.decode()
      this.#images.set(id, image)
      this.#arrived()
    } catch (error) {
      console.warn('[sheets] a picture could not be read:', error)
    } finally {
      this.#loading--
    }
  }

  async #read(visualId: string): Promise<string> {
    const { mediaType, base64 } = await this.#api.readMedia({ sessionId: this.#sessionId, visualId })
    return `data:${mediaType};base64,${base64}`
  }
}
