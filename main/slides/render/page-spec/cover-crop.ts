// Pictures that fill their frame without being squeezed.

import type { Sides } from '../../../pptx/model'

const SAME_SHAPE = 0.01

/** What is cut off on both sides or above and below. Nothing when the picture has the shape of its frame, or one of them no size. */
export function coverCropFractions(imageWidth: number, imageHeight: number, frameWidth: number, frameHeight: number): Sides | undefined {
  if (!(Math.min(imageWidth, imageHeight, frameWidth, frameHeight) > 0)) return undefined
  const [image, frame] = [imageWidth / imageHeight, frameWidth / frameHeight]
  if (Math.abs(image - frame) / frame < SAME_SHAPE) return undefined
  const [side, end] = image > frame ? [(1 - frame / image) / 2, 0] : [0, (1 - image / frame) / 2]
  return { l: side, t: end, r: side, b: end }
}
