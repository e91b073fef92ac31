// Pictures of the workbook, loaded when they are first seen.

import type { SheetsApi } from '../../../../bridge'
import type { VisualObject } from '../../../../main/xlsx/contract'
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
      this.#images.set(id, await loadPicture(given ?? (await pictureUrl(this.#api, this.#sessionId, { id }))))
      this.#arrived()
    } catch (error) {
      console.warn('[sheets] a picture could not be read:', error)
    } finally {
      this.#loading--
    }
  }
}

/** That of a picture which no save has written yet stands in its record. */
export async function pictureUrl(
  api: Api,
  sessionId: string,
  { id, mediaDataUrl }: Pick<VisualObject, 'id' | 'mediaDataUrl'>,
): Promise<string> {
  if (mediaDataUrl !== undefined) return mediaDataUrl
  const { mediaType, base64 } = await api.readMedia({ sessionId, visualId: id })
  return `data:${mediaType};base64,${base64}`
}

export async function loadPicture(url: string): Promise<HTMLImageElement> {
  // Those that no browser reads are drawn when they come near the screen, where this one never is.
  const holder = document.createElement('div')
  holder.append(pictureElement({ url, frame: () => document.createElement('span') }))
  await sharpenPictures(holder)
  const image = holder.querySelector('img')
  if (!image) throw new Error('It is of no known kind')
  await image.decode()
  return image
}
