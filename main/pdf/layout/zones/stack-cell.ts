// A cell whose lines keep their places: each is a paragraph of its own.

import { rectHeight, rectUnionAll, type Rect } from '../measures'
import type { IrTableCell, IrTextBlock, TextUnit } from '../records'
import { analyzeChars, firstStrongDir } from '../text'

/** Text that fills less of the height stands in the middle. */
const ZONE_VALIGN_CENTER_MAX_FILL = 0.85
const ZONE_CELL_GAP_MIN_PT = 2
const ZONE_CELL_INSET_MIN_PT = 6

export function buildStackCell(units: readonly TextUnit[], box: Rect, { allowVAlignCenter = true } = {}): IrTableCell {
  const fromLeft = units.toSorted((a, b) => a.box.x0 - b.box.x0)
  // Heights grow upwards, so the highest baseline comes first; lines on the same baseline go from
  // left to right.
  const lines = analyzeChars(fromLeft.flatMap(unit => unit.chars)).toSorted((a, b) => b.baseline - a.baseline || a.box.x0 - b.box.x0)
  const textHeight = rectHeight(rectUnionAll(units.map(unit => unit.box)))
  // An empty cell is never centred. Text 80 points high in a box of 100 is, as it fills less than
  // 0.85 of it.
  const isCentered = allowVAlignCenter && units.length > 0 && textHeight < ZONE_VALIGN_CENTER_MAX_FILL * rectHeight(box)
  const blocks = lines.map((line, index): IrTextBlock => {
    // The first line is measured from the top of the box. In a centred cell its gap is 0 instead,
    // as space before it would push the text off the middle.
    const above = lines[index - 1]?.box.y0 ?? (isCentered ? line.box.y1 : box.y1)
    const gap = above - line.box.y1
    const inset = line.box.x0 - box.x0
    return {
      kind: 'text',
      lines: [line],
      box: line.box,
      align: 'left',
      firstLineIndentPt: inset >= ZONE_CELL_INSET_MIN_PT ? inset : 0,
      dir: firstStrongDir([line]),
      ...(gap >= ZONE_CELL_GAP_MIN_PT && { spacingBeforePt: gap }),
    }
  })
  return { box, gridSpan: 1, blocks, ...(isCentered && { vAlign: 'center' }) }
}
