// The colour of a `w:color` child: from the theme, else as written.

import { attrsOf, findChild, type XNode } from '../../../office-graphics/xml'
import type { ThemeColors } from '../../model'
import { resolveThemeColor } from '../../parts/theme'

export function colorFrom(properties: XNode | undefined, themeColors: ThemeColors | undefined): string | undefined {
  const attributes = attrsOf(findChild(properties ?? {}, 'w:color') ?? {})
  const themeColor = attributes['w:themeColor']
  const resolved =
    themeColor && themeColors && resolveThemeColor(themeColor, themeColors, attributes['w:themeTint'], attributes['w:themeShade'])
  if (resolved) return resolved
  return writtenColor(attributes['w:val'])
}

/** Nothing where the file leaves the colour to the program. */
export function writtenColor(value: string | undefined): string | undefined {
  return value === 'auto' ? undefined : value?.replace(/^#/, '')
}
