// Colours of shapes: plain ones, and those of the theme with their modifiers.

import { hexRgb, meanRgb, presetColorHex, rgbHex, type Rgb } from '../../../office-graphics/colors'
import { attrsOf, findChild, findChildren, integerOf, type XNode } from '../../../office-graphics/xml'
import type { Gradient, ThemeColors } from '../../model'
import { schemeColorHex, withModifiers } from '../formats/scheme-colors'

/** The colour of a fill or of a style reference. Nothing where there is none, or none that can be told. */
export function colorNodeHex(container: XNode | undefined, themeColors: ThemeColors | undefined): string | undefined {
  const rgb = container && drawingColorRgb(container, themeColors)
  return rgb && rgbHex(rgb)
}

/** One colour for a gradient: the mean of its stops. */
export function gradFillApproxHex(properties: XNode, themeColors: ThemeColors | undefined): string | undefined {
  const stops = findChildren(findChild(findChild(properties, 'a:gradFill') ?? {}, 'a:gsLst') ?? {}, 'a:gs')
  const mean = meanRgb(stops.map(stop => drawingColorRgb(stop, themeColors)).filter(rgb => rgb !== undefined))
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

function drawingColorRgb(container: XNode, themeColors: ThemeColors | undefined): Rgb | undefined {
  const scheme = findChild(container, 'a:schemeClr')
  const plain = hexRgb(plainColorHex(container))
  if (plain || !scheme) return plain
  const base = hexRgb(schemeColorHex(attrsOf(scheme)['val'], themeColors))
  return (
    base &&
    withModifiers(base, name => {
      const value = integerOf(attrsOf(findChild(scheme, `a:${name}`) ?? {})['val'])
      return value === undefined ? undefined : Math.min(100_000, Math.max(0, value)) / 100_000
    })
  )
}

function plainColorHex(container: XNode): string | undefined {
  const rgb = findChild(container, 'a:srgbClr')
  if (rgb) return attrsOf(rgb)['val']
  const system = findChild(container, 'a:sysClr')
  if (system) return attrsOf(system)['lastClr'] ?? (attrsOf(system)['val'] === 'windowText' ? '000000' : 'FFFFFF')
  return presetColorHex(attrsOf(findChild(container, 'a:prstClr') ?? {})['val'] ?? '')
}
