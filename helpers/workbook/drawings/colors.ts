// Colours of drawings: a base with modifiers, which apply in the order in which they stand.

import {
  hexRgb,
  lumRgb,
  rgbHex,
  saturationModulate,
  schemeSlotOf,
  shadeRgb,
  tintRgb,
  type Rgb,
  type ThemeColors,
} from '../../../main/office-graphics/colors'
import { child, numberAttribute, type Element } from '../package'

export interface DrawingPalette {
  colors: ThemeColors
  /** What "the colour of the style" means where a style of the theme is applied. */
  placeholder?: string
}

const NAMED: Record<string, string> = {
  black: '000000',
  white: 'FFFFFF',
  red: 'FF0000',
  green: '008000',
  lime: '00FF00',
  blue: '0000FF',
  yellow: 'FFFF00',
  orange: 'FFA500',
  gray: '808080',
}

type Modifier = (rgb: Rgb, amount: number) => Rgb
const MODIFIERS: Record<string, Modifier> = {
  shade: shadeRgb,
  tint: tintRgb,
  lumMod: (rgb, amount) => lumRgb(rgb, amount, 0),
  lumOff: (rgb, amount) => lumRgb(rgb, 1, amount),
  satMod: saturationModulate,
}

/** The colour that an element such as `solidFill` holds, as "#" and six digits. */
export function drawingColor(holder: Element | undefined, palette: DrawingPalette): string | undefined {
  for (const color of holder?.children ?? []) {
    let rgb = baseColor(color, palette)
    if (!rgb) continue
    for (const modifier of color.children) {
      const amount = numberAttribute(modifier, 'val')
      if (amount !== undefined) rgb = MODIFIERS[modifier.name]?.(rgb, amount / 100_000) ?? rgb
    }
    return `#${rgbHex(rgb)}`
  }
  return undefined
}

/** Undefined without a solid fill. */
export function solidFill(properties: Element | undefined, palette: DrawingPalette): string | undefined {
  return drawingColor(child(properties, 'solidFill'), palette)
}

function baseColor({ name, attributes }: Element, { colors, placeholder }: DrawingPalette): Rgb | undefined {
  const { val = '', lastClr } = attributes
  if (name === 'srgbClr') return hexRgb(val)
  if (name === 'sysClr') return hexRgb(lastClr ?? (val === 'window' ? 'FFFFFF' : '000000'))
  if (name === 'prstClr') return hexRgb(NAMED[val])
  if (name !== 'schemeClr') return undefined
  if (val === 'phClr') return hexRgb(placeholder?.slice(1))
  const slot = schemeSlotOf(val)
  return slot && hexRgb(colors[slot])
}
