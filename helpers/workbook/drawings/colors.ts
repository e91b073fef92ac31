// Colours of drawings, as "#" and six digits.

import { drawingColor as readColor, rgbHex, type ThemeColors } from '../../../main/office-graphics/colors'
import { child, type Element } from '../package'

export interface DrawingPalette {
  colors: ThemeColors
  /** What "the colour of the style" means where a style of the theme is applied. */
  placeholder?: string
}

/** The colour that an element such as `solidFill` holds. */
export function drawingColor(holder: Element | undefined, { colors, placeholder }: DrawingPalette): string | undefined {
  const color = readColor(holder?.source, { theme: colors, placeholder })
  return color && `#${rgbHex(color.rgb)}`
}

/** Undefined without a solid fill. */
export function solidFill(properties: Element | undefined, palette: DrawingPalette): string | undefined {
  return drawingColor(child(properties, 'solidFill'), palette)
}
