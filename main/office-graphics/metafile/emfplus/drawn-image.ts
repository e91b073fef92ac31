// Images, put where three corners say.

import { mapPoint, multiply, type Box, type Matrix } from '../matrix'
import type { Size } from '../metafile'
import { release } from '../surface'
import { imageCanvas, type PlusImage } from './images'
import type { PlusContext } from './plus-context'

/** `corners` are the upper left, the upper right and the lower left one. `from` is in pixels of the image. */
export async function drawImage(dc: PlusContext, image: PlusImage | undefined, from: Box, corners: readonly number[]): Promise<void> {
  const [x = 0, y = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0] = corners
  if (!image || corners.length < 6) return
  // From a square of one by one.
  const place = multiply([x2 - x, y2 - y, x3 - x, y3 - y, x, y], dc.matrix)
  const picture = await imageCanvas(dc, image, sizeOf(place))
  if (!picture) return
  const isWhole = image.format === 'metafile'
  const [width, height] = isWhole ? [picture.width, picture.height] : [from.right - from.left, from.bottom - from.top]
  const context = dc.surface.under(dc.state.clip)
  context.setTransform(...place)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, isWhole ? 0 : from.left, isWhole ? 0 : from.top, width, height, 0, 0, 1, 1)
  release(picture)
}

function sizeOf(place: Matrix): Size {
  const [[x, y], [x2, y2], [x3, y3]] = [mapPoint(place, 0, 0), mapPoint(place, 1, 0), mapPoint(place, 0, 1)]
  return { width: Math.max(1, Math.hypot(x2 - x, y2 - y)), height: Math.max(1, Math.hypot(x3 - x, y3 - y)) }
}
