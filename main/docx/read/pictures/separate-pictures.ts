// Pictures that text flows around and that must not overlap: the file leaves their places to whoever lays the text out.

import { EMU_PER_PX } from '../../../office-graphics/geometry'
import type { DocRun, RunImage } from '../../model'

/** Pixels between two of them. */
const PICTURE_GAP_PX = 2

/** A picture that must not overlap moves below the first one that it would cover. */
export function separatePictures(runs: readonly DocRun[]): void {
  const wrapped = runs.flatMap(({ image }) => (image?.wrap && image.wrap !== 'front' && image.wrap !== 'behind' ? [image] : []))
  const settled = wrapped.filter(image => !image.noOverlap)
  for (const image of wrapped) {
    const other = image.noOverlap && settled.find(candidate => overlapVertically(image, candidate))
    if (!other) continue
    image.wrap = 'front'
    image.offsetXEmu = 0
    image.offsetYEmu = ((other.heightPx ?? 0) + PICTURE_GAP_PX) * EMU_PER_PX
  }
}

function overlapVertically(one: RunImage, other: RunImage): boolean {
  const topOf = (image: RunImage): number => (image.offsetYEmu ?? 0) / EMU_PER_PX
  const endOf = (image: RunImage): number => topOf(image) + (image.heightPx ?? 0)
  return topOf(one) < endOf(other) && topOf(other) < endOf(one)
}
