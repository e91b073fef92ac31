// For those who show pictures in elements of their own: the address of a picture that any browser reads.

import { artist, isNeverShown, isToDraw, requestOf } from './picture-element'

const SCALE = 2

export interface DrawnPicture {
  /** Missing until it has been drawn; null when that is not possible. */
  url: string | null | undefined
  /** When `url` is missing. */
  drawing?: Promise<string | null>
}

/** `width` and `height` are those in which it is shown. */
export function drawnPicture(url: string, width?: number, height?: number): DrawnPicture {
  if (isNeverShown(url)) return { url: null }
  if (!isToDraw(url)) return { url }
  const request = requestOf({ url, width, height }, SCALE)
  const known = artist.known(request)
  return known === undefined ? { url: undefined, drawing: artist.draw(request) } : { url: known }
}
