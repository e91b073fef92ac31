// The colour of a text effect that fills letters, for runs that name no plain colour.

import { hexRgb, rgbHex, saturationModulate, shadeRgb, tintRgb, type Rgb } from '../../office-graphics/colors'
import { attrsOf, findChild, findChildren, type XNode } from '../../office-graphics/xml'
import type { ThemeColors, ThemeColorSlot } from '../model'
import { integerOf, tableOf } from './property-values'

/** Names of scheme colours in drawings and text effects. */
export const SCHEME_CLR_SLOTS = tableOf<ThemeColorSlot>({
  tx1: 'dk1',
  dk1: 'dk1',
  bg1: 'lt1',
  lt1: 'lt1',
  tx2: 'dk2',
  dk2: 'dk2',
  bg2: 'lt2',
  lt2: 'lt2',
  accent1: 'accent1',
  accent2: 'accent2',
  accent3: 'accent3',
  accent4: 'accent4',
  accent5: 'accent5',
  accent6: 'accent6',
  hlink: 'hlink',
  folHlink: 'folHlink',
})

/** The colour of a scheme name; black and white stand even where the theme names none. */
export function schemeColorHex(name: string | undefined, themeColors: ThemeColors | undefined): string | undefined {
  const slot = SCHEME_CLR_SLOTS[name ?? '']
  return slot && (themeColors?.[slot] ?? (slot === 'dk1' ? '000000' : slot === 'lt1' ? 'FFFFFF' : undefined))
}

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
  const mean = (channel: 0 | 1 | 2): number => colors.reduce((sum, color) => sum + color[channel], 0) / colors.length
  return colors.length > 0 ? rgbHex([mean(0), mean(1), mean(2)]) : undefined
}

/** Channels may leave 0 to 255, since `w14:lumOff` has no upper bound. */
export function w14ColorRgb(owner: XNode, themeColors: ThemeColors | undefined): Rgb | undefined {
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
  const added = 255 * (modifier('w14:lumOff') ?? 0)
  const lit = shadeRgb(base, modifier('w14:lumMod') ?? 1).map(channel => channel + added) as [number, number, number]
  const tinted = tintRgb(shadeRgb(lit, modifier('w14:shade') ?? 1), modifier('w14:tint') ?? 1)
  const saturation = modifier('w14:satMod') ?? 1
  return saturation === 1 ? tinted : saturationModulate(tinted, saturation)
}
