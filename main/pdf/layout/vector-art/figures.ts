// Figures of papers are drawn piece by piece, with small letters that tell what each piece is.

import { rectHeight, rectUnion, rectUnionAll, rectWidth, touches, touchingGroups, type Rect } from '../measures'
import type { ExtractedChar } from '../records'

/** Between the pieces of one figure, and from them to the letters that belong to them. */
const PIECES_MAX_GAP_PT = 40
const LABEL_MAX_GAP_PT = 10
/** Logos are smaller: what is written below them is text. */
const FIGURE_MIN_PT = 60
/** Letters of labels, against those of the text. */
const LABEL_SIZE_RATIO = 0.75
const LABEL_MAX_SIZE_PT = 7
const ROUNDS = 4

/** Pieces that stand together without any text between them, with their labels and all lines that lead to them. */
export function wholeFigures(
  pieces: readonly Rect[],
  drawn: readonly Rect[],
  printed: readonly ExtractedChar[],
  bodySize: number,
): readonly Rect[] {
  const isLabel = ({ fontSize }: ExtractedChar) => fontSize <= Math.min(LABEL_SIZE_RATIO * bodySize, LABEL_MAX_SIZE_PT)
  const labels = printed.filter(isLabel).map(char => char.box)
  const text = printed.filter(char => !isLabel(char)).map(char => char.box)
  const holdsMoreText = (region: Rect, own: readonly Rect[]) =>
    text.some(box => touches(region, box, 0) && !own.some(piece => touches(piece, box, 0)))
  return touchingGroups(
    pieces.map(box => ({ box })),
    PIECES_MAX_GAP_PT,
  ).flatMap(group => {
    const own = group.map(({ box }) => box)
    let region = rectUnionAll(own)
    if (holdsMoreText(region, own)) return own
    if (Math.min(rectWidth(region), rectHeight(region)) < FIGURE_MIN_PT) return region
    for (let round = 0; round < ROUNDS; round++) {
      for (const box of [...drawn, ...labels]) {
        const larger = touches(region, box, LABEL_MAX_GAP_PT) ? rectUnion(region, box) : region
        if (larger !== region && !holdsMoreText(larger, own)) region = larger
      }
    }
    return region
  })
}
