// The colour that an element of a drawing holds: a fill, an outline, a stop of a gradient, a reference to a style. Documents,
// workbooks, presentations and their charts all write it in the same way.

import { attrsOf, childrenOf, localName, nameOf, thousandthsOf, type XNode } from '../xml'
import {
  gammaLight,
  hexRgb,
  hueRgb,
  inverseGammaLight,
  lumRgb,
  rgbHex,
  saturationModulate,
  shadeLight,
  tintLight,
  type Rgb,
} from './color-math'
import { presetColorHex } from './preset-colors'
import { schemeSlotOf, type ThemeColors } from './theme-colors'

/** Colours are six hexadecimal digits, with or without "#". */
export interface DrawingPalette {
  theme: ThemeColors | undefined
  /** What "bg1", "tx1" and their like stand for. */
  colorMap?: Readonly<Partial<Record<string, string>>>
  /** What "the colour of the style" means where a style of the theme is applied. */
  placeholder?: string
}

export interface DrawingColor {
  rgb: Rgb
  /** From 0 for transparent to 1. */
  alpha: number
}

type Modifier = (rgb: Rgb, amount: number) => Rgb

/** A degree of a circle, in the unit of angles. */
const DEGREE = 60_000 / 100_000

/** Modifiers work in the order in which they stand: a soft fill is another when its saturation grows before it fades. */
const MODIFIERS = new Map<string, Modifier>([
  ['hueOff', (rgb, amount) => hueRgb(rgb, amount / DEGREE, 0)],
  ['satOff', (rgb, amount) => hueRgb(rgb, 0, amount)],
  ['satMod', saturationModulate],
  ['shade', shadeLight],
  ['tint', tintLight],
  // Around a shade or tint of older presentations they make it one of the channels.
  ['gamma', gammaLight],
  ['invGamma', inverseGammaLight],
])

/** The first colour that can be told. Prefixes do not matter. */
export function drawingColor(holder: XNode | undefined, palette: DrawingPalette): DrawingColor | undefined {
  for (const color of childrenOf(holder ?? {})) {
    const base = baseColor(color, palette)
    if (base) return modified(base, childrenOf(color))
  }
  return undefined
}

/** The colour of a name such as "accent1" or "tx1". Black and white stand even where the theme names none. */
export function schemeColor(name: string | undefined, { theme, colorMap, placeholder }: DrawingPalette): Rgb | undefined {
  if (name === 'phClr') return digitsRgb(placeholder)
  const slot = schemeSlotOf((name && colorMap?.[name]) ?? name)
  return slot && digitsRgb(theme?.[slot] ?? (slot === 'dk1' ? '000000' : slot === 'lt1' ? 'FFFFFF' : undefined))
}

/** "#RRGGBB", with two more digits where it is not opaque. */
export function colorText({ rgb, alpha }: DrawingColor): string {
  const byte = Math.round(alpha * 255)
  return `#${rgbHex(rgb)}${alpha < 1 ? byte.toString(16).padStart(2, '0').toUpperCase() : ''}`
}

function baseColor(color: XNode, palette: DrawingPalette): Rgb | undefined {
  const value = valueOf(color)
  switch (localName(nameOf(color) ?? '')) {
    case 'srgbClr':
      return digitsRgb(value)
    case 'schemeClr':
      return schemeColor(value, palette)
    case 'sysClr':
      return digitsRgb(attrsOf(color)['lastClr'] ?? (value === 'window' ? 'FFFFFF' : '000000'))
    case 'prstClr':
      return digitsRgb(presetColorHex(value ?? ''))
    default:
      return undefined
  }
}

function modified(base: Rgb, modifiers: readonly XNode[]): DrawingColor {
  const amounts = modifiers.map(modifier => [localName(nameOf(modifier) ?? ''), (thousandthsOf(valueOf(modifier)) ?? 0) / 100_000] as const)
  const last = (name: string): number | undefined => amounts.findLast(([other]) => other === name)?.[1]
  let rgb = base
  let isLit = false
  for (const [name, amount] of amounts) {
    if (name !== 'lumMod' && name !== 'lumOff') rgb = MODIFIERS.get(name)?.(rgb, amount) ?? rgb
    // These two are one step: a lightness is scaled before something is added to it.
    else if (!isLit) {
      rgb = lumRgb(rgb, last('lumMod') ?? 1, last('lumOff') ?? 0)
      isLit = true
    }
  }
  return { rgb, alpha: Math.min(1, Math.max(0, last('alpha') ?? 1)) }
}

function digitsRgb(digits: string | undefined): Rgb | undefined {
  return hexRgb(digits?.replace('#', ''))
}

/** Effects of texts write it with a prefix. */
function valueOf(node: XNode): string | undefined {
  const attributes = attrsOf(node)
  return attributes['val'] ?? attributes['w14:val']
}
