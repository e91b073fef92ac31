// Colours as drawings write them to "#RRGGBB", with "AA" behind it for those that are not opaque.

import { drawingColor, lumRgb, rgbHex, schemeSlotOf, type Rgb } from '../../../office-graphics/colors'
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
  return color && `#${rgbHex(color.rgb)}${color.alpha < 1 ? byteHex(color.alpha * 255) : ''}`
}

/** Scales the lightness, short of white. Any alpha is dropped. */
export function scaleLuminance(color: string, factor: number): string {
  return `#${rgbHex(lumRgb(channelsOf(color), factor, 0, 0.97))}`
}

/** From "#RRGGBB" with or without its mark or an alpha. What cannot be read is 0. */
export function channelsOf(color: string): Rgb {
  const digits = color.replace('#', '')
  const channel = (at: number): number => Number.parseInt(digits.slice(at, at + 2), 16) || 0
  return [channel(0), channel(2), channel(4)]
}

function byteHex(value: number): string {
  const byte = Math.min(255, Math.max(0, Math.round(value)))
  return byte.toString(16).padStart(2, '0').toUpperCase()
}
