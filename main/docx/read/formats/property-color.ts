// The colour of a `w:color` child: from the theme, else as written.

import { attrsOf, findChild, type XNode } from '../../../office-graphics/xml'
import type { ColorTone, ThemeColors } from '../../model'
import { resolveThemeColor, tonedThemeColor } from '../../parts/theme'

export function colorFrom(properties: XNode | undefined, themeColors: ThemeColors | undefined): string | undefined {
  const attributes = attrsOf(findChild(properties ?? {}, 'w:color') ?? {})
  const themeColor = attributes['w:themeColor']
  const resolved =
    themeColor && themeColors && resolveThemeColor(themeColor, themeColors, attributes['w:themeTint'], attributes['w:themeShade'])
  if (resolved) return resolved
  return writtenColor(attributes['w:val'])
}

/** Only of tints and shades, and where they look different. */
export function colorToneOf(properties: XNode, themeColors: ThemeColors | undefined): ColorTone | undefined {
  const { 'w:themeColor': name, 'w:themeTint': tint, 'w:themeShade': shade } = attrsOf(findChild(properties, 'w:color') ?? {})
  if (!name || !themeColors || (tint === undefined && shade === undefined)) return undefined
  const color = resolveThemeColor(name, themeColors, tint, shade)
  const shown = tonedThemeColor(name, themeColors, tint, shade)
  return color && shown && shown !== color ? { color, shown } : undefined
}

/** Nothing where the file leaves the colour to the program. */
export function writtenColor(value: string | undefined): string | undefined {
  return value === 'auto' ? undefined : value?.replace(/^#/, '')
}
