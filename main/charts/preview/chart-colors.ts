// Colours of a chart: the solid fills that its parts name, and the palette for everything without one.

import {
  ACCENT_SLOTS,
  hexRgb,
  lumRgb,
  rgbHex,
  schemeSlotOf,
  shadeRgb,
  tintRgb,
  type Rgb,
  type ThemeColors,
} from '../../office-graphics/colors'
import { attrsOf, childrenOf, findChild, integerOf, nameOf, type XNode } from '../../office-graphics/xml'

const GRAYSCALE_PALETTE = ['595959', 'D9D9D9', 'A6A6A6', '404040', 'BFBFBF', '8C8C8C']

/** The fill directly in shape properties; the first of its colours that can be told counts. */
export function solidFillHex(shapeProperties: XNode | undefined, theme: ThemeColors | undefined): string | undefined {
  const fill = findChild(shapeProperties ?? {}, 'a:solidFill')
  for (const color of childrenOf(fill ?? {})) {
    const base = hexRgb(baseHex(color, theme))
    if (base) return rgbHex(applyColorMods(base, color))
  }
  return undefined
}

/** Each row of the style gallery holds eight: greys, all accents, then the shades of one accent each. */
export function chartPalette(style: number | undefined, theme: ThemeColors | undefined): string[] | undefined {
  const position = style === undefined ? 2 : ((style - 1) % 8) + 1
  if (position === 1) return GRAYSCALE_PALETTE
  const accents = ACCENT_SLOTS.map(slot => hexRgb(theme?.[slot])).filter(rgb => rgb !== undefined)
  if (accents.length < ACCENT_SLOTS.length) return undefined
  if (position === 2) return accents.map(rgbHex)
  const base = accents[position - 3]!
  return [base, tintRgb(base, 0.6), shadeRgb(base, 0.75), tintRgb(base, 0.3), shadeRgb(base, 0.5), tintRgb(base, 0.8)].map(rgbHex)
}

export function chartStyleVal(chartSpace: XNode): number | undefined {
  const alternate = findChild(chartSpace, 'mc:AlternateContent') ?? {}
  const style =
    findChild(chartSpace, 'c:style') ??
    childrenOf(findChild(alternate, 'mc:Choice') ?? {}).find(child => nameOf(child)?.endsWith(':style')) ??
    findChild(findChild(alternate, 'mc:Fallback') ?? {}, 'c:style')
  const value = integerOf(attrsOf(style ?? {})['val'])
  if (value === undefined) return undefined
  // The newer element counts from 101.
  const number = value > 100 ? value - 100 : value
  return number >= 1 && number <= 48 ? number : undefined
}

function baseHex(color: XNode, theme: ThemeColors | undefined): string | undefined {
  const { val, lastClr } = attrsOf(color)
  switch (nameOf(color)) {
    case 'a:srgbClr':
      return val
    case 'a:sysClr':
      return lastClr
    case 'a:schemeClr': {
      const slot = schemeSlotOf(val)
      return slot && theme?.[slot]
    }
    default:
      return undefined
  }
}

/** Shade, tint and lightness, in this order whatever the order in the file; other modifiers are passed over. */
function applyColorMods(base: Rgb, color: XNode): Rgb {
  const modifier = (name: string): number | undefined => {
    const values = childrenOf(color).flatMap(child => (name in child ? (integerOf(attrsOf(child)['val']) ?? []) : []))
    const last = values.at(-1)
    return last === undefined ? undefined : last / 100_000
  }
  const [shade, tint, lumMod, lumOff] = ['a:shade', 'a:tint', 'a:lumMod', 'a:lumOff'].map(modifier)
  let rgb = base
  if (shade !== undefined) rgb = shadeRgb(rgb, shade)
  if (tint !== undefined) rgb = tintRgb(rgb, tint)
  if (lumMod !== undefined || lumOff !== undefined) rgb = lumRgb(rgb, lumMod ?? 1, lumOff ?? 0)
  return rgb
}
