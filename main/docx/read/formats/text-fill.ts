// The colour of a text effect that fills letters, for runs that name no plain colour.

import { drawingColor, meanRgb, rgbHex } from '../../../office-graphics/colors'
import { findChild, findChildren, type XNode } from '../../../office-graphics/xml'
import type { ThemeColors } from '../../model'

/** A gradient gives the mean of its stops. */
export function w14TextFillHex(rPr: XNode, themeColors: ThemeColors | undefined): string | undefined {
  const fill = findChild(rPr, 'w14:textFill')
  if (!fill) return undefined
  const solid = findChild(fill, 'w14:solidFill')
  const stops = solid ? [solid] : findChildren(findChild(findChild(fill, 'w14:gradFill') ?? {}, 'w14:gsLst') ?? {}, 'w14:gs')
  const mean = meanRgb(stops.flatMap(stop => drawingColor(stop, { theme: themeColors }) ?? []).map(({ rgb }) => rgb))
  return mean && rgbHex(mean)
}
