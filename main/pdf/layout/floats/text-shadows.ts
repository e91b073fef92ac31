// Some programs draw the shadow or the glow of a headline as a picture behind it. The headline is text and stays; the picture goes.

import { holdsCenterOf, rectArea, rectCenterX, rectCenterY, rectHeight, rectUnionAll, rectWidth, upperMedian, type Rect } from '../measures'
import type { ExtractedChar, IrImageBlock, TextUnit } from '../records'

/** A multiple of the text's area. */
const SHADOW_MAX_AREA_RATIO = 3.5
/** In heights of a character: a headline has one line or two. */
const SHADOW_MAX_LINE_STACK = 2.2
/** A share of the picture's width and height. */
const SHADOW_MIN_WIDTH_SHARE = 0.65
const SHADOW_MAX_CX_OFFSET = 0.15
const SHADOW_MAX_CY_OFFSET = 0.3
const SHADOW_MIN_FONT_PT = 18

export function suppressTextShadowImages(images: readonly IrImageBlock[], units: readonly TextUnit[]): IrImageBlock[] {
  const chars = images.length > 0 ? units.flatMap(unit => unit.chars).filter(char => char.text.trim() !== '' && !char.invisible) : []
  return images.filter(({ box }) =>
    isNoShadow(
      box,
      chars.filter(char => holdsCenterOf(box, char.box)),
    ),
  )
}

function isNoShadow(image: Rect, inside: readonly ExtractedChar[]): boolean {
  const width = rectWidth(image)
  const height = rectHeight(image)
  if (width <= 0 || height <= 0 || inside.length < 2) return true
  const text = rectUnionAll(inside.map(char => char.box))
  const charHeight = upperMedian(inside.map(char => rectHeight(char.box)))
  return (
    rectArea(image) > SHADOW_MAX_AREA_RATIO * rectArea(text) ||
    (charHeight > 0 && rectHeight(text) > SHADOW_MAX_LINE_STACK * charHeight) ||
    rectWidth(text) < SHADOW_MIN_WIDTH_SHARE * width ||
    Math.abs(rectCenterX(text) - rectCenterX(image)) > SHADOW_MAX_CX_OFFSET * width ||
    Math.abs(rectCenterY(text) - rectCenterY(image)) > SHADOW_MAX_CY_OFFSET * height ||
    upperMedian(inside.map(char => char.fontSize)) < SHADOW_MIN_FONT_PT
  )
}
