// A heading over several columns may lack the lines between them.

import { median, rectCenterX } from '../measures'
import type { ExtractedChar } from '../records'
import { isCrossed, isInked } from './implied-lines'

/** More than two spaces. */
const SPLIT_GAP_MIN_EMS = 0.6

/** The text of each column between the lines at `xs`; nothing when it does not plainly fall into them. */
export function splitRunByColumns(xs: readonly number[], text: readonly ExtractedChar[]): ExtractedChar[][] | undefined {
  const boundaries = xs.slice(1, -1)
  const inked = text.filter(isInked)
  if (inked.some(({ box }) => boundaries.some(x => isCrossed(box.x0, box.x1, x)))) return undefined
  const pieces = xs.slice(1).map((): ExtractedChar[] => [])
  for (const char of text) {
    const index = boundaries.findIndex(x => rectCenterX(char.box) < x)
    pieces[index < 0 ? boundaries.length : index]!.push(char)
  }
  if (pieces.filter(piece => piece.some(isInked)).length < 2) return undefined
  const em = median(inked.map(char => char.fontSize))
  const isTight = (x: number) => {
    const left = inked.filter(char => rectCenterX(char.box) < x).map(char => char.box.x1)
    const right = inked.filter(char => rectCenterX(char.box) >= x).map(char => char.box.x0)
    return left.length > 0 && right.length > 0 && Math.min(...right) - Math.max(...left) < SPLIT_GAP_MIN_EMS * em
  }
  return boundaries.some(isTight) ? undefined : pieces
}
