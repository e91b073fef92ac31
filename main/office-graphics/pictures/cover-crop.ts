// Pictures that fill their frame without being squeezed.

import { pictureSize } from './picture-size'

const SAME_SHAPE = 0.01

/** The shares that are cut off, the same on opposite sides. Nothing for a picture that has the shape of its frame, or an unknown size. */
export function coverCrop(
  picture: Uint8Array,
  frameWidth: number,
  frameHeight: number,
): { l: number; t: number; r: number; b: number } | undefined {
  const size = pictureSize(picture)
  if (!size || !(frameWidth > 0 && frameHeight > 0)) return undefined
  const [image, frame] = [size.width / size.height, frameWidth / frameHeight]
  if (Math.abs(image - frame) / frame < SAME_SHAPE) return undefined
  const [side, end] = image > frame ? [(1 - frame / image) / 2, 0] : [0, (1 - image / frame) / 2]
  return { l: side, t: end, r: side, b: end }
}
