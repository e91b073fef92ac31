// Has pictures drawn one after the other, and keeps what was drawn.

import type { PictureAnswer, PictureRequest } from './messages'

/** A picture that takes longer was made to hold up its readers. */
const TIME_LIMIT_MS = 10_000
/** Characters of drawn pictures that are kept for the next time they come near. */
const KEPT_LENGTH = 100_000_000

export class PictureArtist {
  #worker: Worker | undefined
  #queue: Promise<unknown> = Promise.resolve()
  /** Each picture with its sizes; the oldest comes first. */
  readonly #drawn = new Map<string, Map<string, PictureAnswer>>()
  #keptLength = 0

  /** Nothing for a picture that is still to be drawn. */
  known(request: PictureRequest): PictureAnswer | undefined {
    return this.#drawn.get(request.url)?.get(sizeText(request))
  }

  /** The picture in another size, until it is there in the right one. */
  inAnySize(url: string): PictureAnswer | undefined {
    return this.#drawn.get(url)?.values().next().value
  }

  draw(request: PictureRequest): Promise<PictureAnswer> {
    const answer = this.#queue.then(async () => {
      const known = this.known(request)
      if (known !== undefined) return known
      const drawn = await this.#ask(request)
      this.#keep(request, drawn)
      return drawn
    })
    this.#queue = answer
    return answer
  }

  #ask(request: PictureRequest): Promise<PictureAnswer> {
    const worker = (this.#worker ??= new Worker(new URL('./pictures.worker.ts', import.meta.url), { type: 'module' }))
    return new Promise(resolve => {
      const giveUp = (): void => {
        worker.terminate()
        this.#worker = undefined
        resolve(null)
      }
      const timer = setTimeout(giveUp, TIME_LIMIT_MS)
      worker.onmessage = ({ data }: MessageEvent<PictureAnswer>) => {
        clearTimeout(timer)
        resolve(data)
      }
      worker.onerror = () => {
        clearTimeout(timer)
        giveUp()
      }
      worker.postMessage(request)
    })
  }

  #keep(request: PictureRequest, drawn: PictureAnswer): void {
    const sizes = this.#drawn.get(request.url) ?? new Map<string, PictureAnswer>()
    this.#drawn.set(request.url, sizes.set(sizeText(request), drawn))
    this.#keptLength += drawn?.length ?? 0
    for (const [url, old] of this.#drawn) {
      if (this.#keptLength <= KEPT_LENGTH || url === request.url) break
      for (const answer of old.values()) this.#keptLength -= answer?.length ?? 0
      this.#drawn.delete(url)
    }
  }
}

function sizeText({ width, height, scale }: PictureRequest): string {
  return `${width} ${height} ${scale}`
}
