// The colour of a text effect that fills letters, for runs that name no plain colour.

import { hexRgb, meanRgb, rgbHex, saturationModulate, type Rgb } from '../../../office-graphics/colors'
import { attrsOf, findChild, findChildren, integerOf, type XNode } from '../../../office-graphics/xml'
import type { ThemeColors } from '../../model'
import { schemeColorHex, withModifiers } from './scheme-colors'

/** A gradient gives the mean of its stops. */
export function w14TextFillHex(rPr: XNode, themeColors: ThemeColors | undefined): string | undefined {
  const fill = findChild(rPr, 'w14:textFill')
  if (!fill) return undefined
  const solid = findChild(fill, 'w14:solidFill')
  const stops = solid ? [solid] : findChildren(findChild(findChild(fill, 'w14:gradFill') ?? {}, 'w14:gsLst') ?? {}, 'w14:gs')
  const colors = stops.flatMap(stop => {
    const color = w14ColorRgb(stop, themeColors)
    return color ? [color] : []
  })
  const mean = meanRgb(colors)
  return mean && rgbHex(mean)
}

/** Channels may leave 0 to 255, since `w14:lumOff` has no upper bound. */
function w14ColorRgb(owner: XNode, themeColors: ThemeColors | undefined): Rgb | undefined {
  const plain = findChild(owner, 'w14:srgbClr')
  const color = plain ?? findChild(owner, 'w14:schemeClr')
  if (!color) return undefined
  const written = attrsOf(color)['w14:val']
  const base = hexRgb(plain ? written : schemeColorHex(written, themeColors))
  if (!base) return undefined

  const modifier = (name: string): number | undefined => {
    const value = integerOf(attrsOf(findChild(color, name) ?? {})['w14:val'])
    return value !== undefined && value >= 0 ? value / 100_000 : undefined
  }
  const tinted = withModifiers(base, name => modifier(`w14:${name}`))
  const saturation = modifier('w14:satMod') ?? 1
  return saturation === 1 ? tinted : saturationModulate(tinted, saturation)
}
