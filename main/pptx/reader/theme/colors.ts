// Colours as drawings write them to "#RRGGBB", with "AA" behind it for those that are not opaque.

import { colorText, drawingColor, schemeSlotOf, type Rgb } from '../../../office-graphics/colors'
import type { XNode } from '../../../office-graphics/xml'
import type { ColorMapName, Theme } from '../../model'

/** `phClr` is the colour of the style reference through which a style of the theme is being read. */
export function resolveSchemeColor(name: string, theme: Theme | undefined, phClr?: string): string | undefined {
  if (name === 'phClr') return phClr
  const slot = schemeSlotOf(theme?.clrMap?.[name as ColorMapName] ?? name)
  return slot && theme?.colors[slot]
}

/** The colour that an element such as `a:solidFill`, a gradient's stop or a style reference holds. */
export function resolveColorNodeWithTheme(node: XNode | undefined, theme: Theme | undefined, phClr?: string): string | undefined {
  const color = drawingColor(node, { theme: theme?.colors, colorMap: theme?.clrMap, placeholder: phClr })
  return color && colorText(color)
}

/** From "#RRGGBB" with or without its mark or an alpha. What cannot be read is 0. */
export function channelsOf(color: string): Rgb {
  const digits = color.replace('#', '')
  const channel = (at: number): number => Number.parseInt(digits.slice(at, at + 2), 16) || 0
  return [channel(0), channel(2), channel(4)]
}
