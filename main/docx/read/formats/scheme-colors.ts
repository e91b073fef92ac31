// Colours that shapes and text effects take from the theme, and how both modify them.

import { schemeSlotOf, shadeRgb, tintRgb, type Rgb } from '../../../office-graphics/colors'
import type { ThemeColors } from '../../model'

/** The colour of a scheme name; black and white stand even where the theme names none. */
export function schemeColorHex(name: string | undefined, themeColors: ThemeColors | undefined): string | undefined {
  const slot = schemeSlotOf(name)
  return slot && (themeColors?.[slot] ?? (slot === 'dk1' ? '000000' : slot === 'lt1' ? 'FFFFFF' : undefined))
}

/** Lightness, shade and tint work on red, green and blue alike, in this order whatever the order in the file. */
export function withModifiers(base: Rgb, modifier: (name: 'lumMod' | 'lumOff' | 'shade' | 'tint') => number | undefined): Rgb {
  const added = 255 * (modifier('lumOff') ?? 0)
  const [red, green, blue] = shadeRgb(base, modifier('lumMod') ?? 1)
  return tintRgb(shadeRgb([red + added, green + added, blue + added], modifier('shade') ?? 1), modifier('tint') ?? 1)
}
