// Figures in columns of text. Text across the gutter stands beside a picture on the page, but not in its column.

import { rectHeight, rectWidth, verticalOverlapRatio, type Rect } from '../measures'
import type { IrImageBlock } from '../records'
import type { LayoutColumn } from '../sections'
import { layoutOf } from './arrangement'
import type { PageWork } from './page-work'

const FIGURE_MIN_PT = 30
/** Text of the column itself: beside a picture that text flows around, there is at most a caption. */
const COLUMN_MIN_UNITS = 6
const BESIDE_MIN_OVERLAP = 0.1

/** Pictures that have their place in a column to themselves go into its text. */
export function placeColumnPictures(work: PageWork): void {
  const figures = work.isLandscape
    ? []
    : work.floats.filter(picture =>
        isFigure(
          picture.box,
          work.units.map(unit => unit.box),
        ),
      )
  if (figures.length === 0) return
  const layout = layoutOf({ ...work, inlineImages: [...work.inlineImages, ...figures] })
  const columns = layout.flatMap(section => (section.columns.length > 1 ? section.columns : []))
  const placed = figures.filter(picture => columns.some(column => isAloneIn(column, picture)))
  for (const picture of placed) delete picture.float
  work.floats = work.floats.filter(picture => !placed.includes(picture))
  work.inlineImages = [...work.inlineImages, ...placed]
}

function isFigure(box: Rect, texts: readonly Rect[]): boolean {
  const isLarge = Math.min(rectWidth(box), rectHeight(box)) >= FIGURE_MIN_PT
  return isLarge && !texts.some(text => text.x0 < box.x1 && text.x1 > box.x0 && verticalOverlapRatio(text, box) > 0.5)
}

function isAloneIn({ elements }: LayoutColumn, picture: IrImageBlock): boolean {
  if (!elements.some(element => element.block === picture)) return false
  const others = elements.filter(element => element.block !== picture)
  const texts = others.filter(element => element.unit)
  return texts.length >= COLUMN_MIN_UNITS && !others.some(({ box }) => verticalOverlapRatio(box, picture.box) > BESIDE_MIN_OVERLAP)
}
