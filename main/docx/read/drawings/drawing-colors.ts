// Colours of shapes: plain ones, and those of the theme with their modifiers.

import { drawingColor, meanRgb, rgbHex } from '../../../office-graphics/colors'
import { attrsOf, findChild, findChildren, integerOf, type XNode } from '../../../office-graphics/xml'
import type { Gradient, ThemeColors } from '../../model'

/** The colour of a fill or of a style reference. Nothing where there is none, or none that can be told. */
export function colorNodeHex(container: XNode | undefined, themeColors: ThemeColors | undefined): string | undefined {
  const color = drawingColor(container, { theme: themeColors })
  return color && rgbHex(color.rgb)
}

/** One colour for a gradient: the mean of its stops. */
export function gradFillApproxHex(properties: XNode, themeColors: ThemeColors | undefined): string | undefined {
  const stops = findChildren(findChild(findChild(properties, 'a:gradFill') ?? {}, 'a:gsLst') ?? {}, 'a:gs')
  const mean = meanRgb(stops.flatMap(stop => drawingColor(stop, { theme: themeColors }) ?? []).map(({ rgb }) => rgb))
  return mean && rgbHex(mean)
}

/** Nothing for gradients that do not go straight. */
export function gradientOf(properties: XNode, themeColors: ThemeColors | undefined): Gradient | undefined {
  const fill = findChild(properties, 'a:gradFill')
  if (!fill || findChild(fill, 'a:path')) return undefined
  const stops = findChildren(findChild(fill, 'a:gsLst') ?? {}, 'a:gs').flatMap(stop => {
    const hex = colorNodeHex(stop, themeColors)
    return hex ? [{ percent: (integerOf(attrsOf(stop)['pos']) ?? 0) / 1000, hex }] : []
  })
  const line = findChild(fill, 'a:lin')
  // The file counts from one that goes to the right, and means down where it says nothing.
  const angleDeg = line ? 90 + (integerOf(attrsOf(line)['ang']) ?? 0) / 60_000 : 180
  return stops.length > 1 ? { angleDeg, stops: stops.toSorted((a, b) => a.percent - b.percent) } : undefined
}
