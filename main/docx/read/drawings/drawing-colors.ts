// Colours of shapes: plain ones, and those of the theme with their modifiers.

import { hexRgb, rgbHex, shadeRgb, tintRgb, type Rgb } from '../../../office-graphics/colors'
import { attrsOf, findChild, findChildren, type XNode } from '../../../office-graphics/xml'
import type { ThemeColors } from '../../model'
import { integerOf } from '../property-values'
import { schemeColorHex } from '../text-fill'

const PRST_CLR_HEX = new Map([
  ['black', '000000'],
  ['white', 'FFFFFF'],
  ['red', 'FF0000'],
  ['green', '008000'],
  ['blue', '0000FF'],
  ['yellow', 'FFFF00'],
  ['cyan', '00FFFF'],
  ['magenta', 'FF00FF'],
  ['gray', '808080'],
])

/** The colour of a fill or of a style reference. Nothing where there is none, or none that can be told. */
export function colorNodeHex(container: XNode | undefined, themeColors: ThemeColors | undefined): string | undefined {
  const rgb = container && drawingColorRgb(container, themeColors)
  return rgb && rgbHex(rgb)
}

/** One colour for a gradient: the mean of its stops. */
export function gradFillApproxHex(properties: XNode, themeColors: ThemeColors | undefined): string | undefined {
  const stops = findChildren(findChild(findChild(properties, 'a:gradFill') ?? {}, 'a:gsLst') ?? {}, 'a:gs')
  const colors = stops.map(stop => drawingColorRgb(stop, themeColors)).filter(rgb => rgb !== undefined)
  const mean = (channel: 0 | 1 | 2): number => colors.reduce((sum, color) => sum + color[channel], 0) / colors.length
  return colors.length > 0 ? rgbHex([mean(0), mean(1), mean(2)]) : undefined
}

function drawingColorRgb(container: XNode, themeColors: ThemeColors | undefined): Rgb | undefined {
  const scheme = findChild(container, 'a:schemeClr')
  const plain = hexRgb(plainColorHex(container))
  if (plain || !scheme) return plain
  const base = hexRgb(schemeColorHex(attrsOf(scheme)['val'], themeColors))
  return base && applyModifiers(base, scheme)
}

function plainColorHex(container: XNode): string | undefined {
  const rgb = findChild(container, 'a:srgbClr')
  if (rgb) return attrsOf(rgb)['val']
  const system = findChild(container, 'a:sysClr')
  if (system) return attrsOf(system)['lastClr'] ?? (attrsOf(system)['val'] === 'windowText' ? '000000' : 'FFFFFF')
  return PRST_CLR_HEX.get(attrsOf(findChild(container, 'a:prstClr') ?? {})['val'] ?? '')
}

/** In this order, whatever the order in the file. The mean of a gradient takes channels beyond 255 as they are. */
function applyModifiers(base: Rgb, color: XNode): Rgb {
  const modifier = (name: string): number | undefined => {
    const value = integerOf(attrsOf(findChild(color, name) ?? {})['val'])
    return value === undefined ? undefined : Math.min(100_000, Math.max(0, value)) / 100_000
  }
  const added = 255 * (modifier('a:lumOff') ?? 0)
  const [red, green, blue] = shadeRgb(base, modifier('a:lumMod') ?? 1)
  const lit: Rgb = [red + added, green + added, blue + added]
  return tintRgb(shadeRgb(lit, modifier('a:shade') ?? 1), modifier('a:tint') ?? 1)
}
