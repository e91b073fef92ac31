// From the points of a page, upward from its lower-left corner, to the EMU of a slide, downward from its upper-left one.

import { EMU_PER_PT } from '../../office-graphics/geometry'
import type { Offset } from '../../pptx/model'
import type { IrPage, Rect } from '../layout'
import type { Measurer, NoteMarks } from '../rebuild'

export interface PageMapper {
  /** Points of the slide for one of the page. */
  scale: number
  length: (points: number) => number
  rect: (box: Rect) => Offset
}

/** What it takes to put the things of one page on its slide. */
export interface PageTools {
  mapper: PageMapper
  marks: NoteMarks
  measure: Measurer
}

/** From radians to 60000ths of a degree, both clockwise. */
export function angleOf(radians: number): number {
  const degrees = (radians * 180) / Math.PI
  return Math.round((degrees < 0 ? degrees + 360 : degrees) * 60_000)
}

/** The whole page in the middle of the slide, as large as fits. */
export function pageMapper(
  { widthPt, heightPt }: Pick<IrPage, 'widthPt' | 'heightPt'>,
  deck: { widthPt: number; heightPt: number },
): PageMapper {
  const scale = Math.min(deck.widthPt / Math.max(1, widthPt), deck.heightPt / Math.max(1, heightPt))
  const left = (deck.widthPt - widthPt * scale) / 2
  const top = (deck.heightPt - heightPt * scale) / 2
  const length = (points: number) => Math.round(points * scale * EMU_PER_PT)
  return {
    scale,
    length,
    rect: ({ x0, y0, x1, y1 }) => ({
      x: Math.round((left + x0 * scale) * EMU_PER_PT),
      y: Math.round((top + (heightPt - y1) * scale) * EMU_PER_PT),
      cx: Math.max(1, length(x1 - x0)),
      cy: Math.max(1, length(y1 - y0)),
    }),
  }
}
