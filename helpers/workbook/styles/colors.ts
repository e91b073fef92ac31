// Colours of cells: given outright, by a number of the old palette, or by a slot of the theme with a tint.

import { hexRgb, rgbHex } from '../../../main/office-graphics/colors'
import { tintedColor } from '../../../main/xlsx/package'
import { indexOf, numberAttribute, type Element } from '../package'
import { THEME_ORDER, type Theme } from './theme'

export interface Palette {
  theme: Theme
  /** Where a workbook replaces the old palette. */
  indexed?: readonly (string | undefined)[]
}

export interface ResolvedColor {
  /** "#" and six digits. */
  color: string
  /** The slot of the theme that it came from. */
  theme?: number
  tint?: number
}

const PRIMARY = '000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF'
const INDEXED = `
  ${PRIMARY} ${PRIMARY}
  800000 008000 000080 808000 800080 008080 C0C0C0 808080 9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF
  000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF 00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99
  3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696 003366 339966 003300 333300 993300 993366 333399 333333
  000000 FFFFFF
`
  .trim()
  .split(/\s+/)

/** Undefined for "automatic" and for what cannot be told. */
export function resolveColor(element: Element | undefined, palette: Palette): ResolvedColor | undefined {
  if (!element) return undefined
  const { rgb, indexed, theme } = element.attributes
  const slot = indexOf(theme)
  const tint = Math.min(1, Math.max(-1, numberAttribute(element, 'tint') ?? 0))
  const index = indexOf(indexed) ?? -1
  const hex = rgb ?? (slot === undefined ? (palette.indexed?.[index] ?? INDEXED[index]) : themeHex(slot, palette))
  // Some begin with their opacity.
  const base = hexRgb(hex?.slice(-6))
  if (!base) return undefined
  const color = tintedColor(`#${rgbHex(base)}`, tint)
  return rgb === undefined && slot !== undefined ? { color, theme: slot, ...(tint !== 0 && { tint }) } : { color }
}

export function colorOf(element: Element | undefined, palette: Palette): string | undefined {
  return resolveColor(element, palette)?.color
}

/** A slot of the theme, lighter by a positive tint, darker by a negative one. */
export function tintedThemeColor(slot: number, tint: number, palette: Palette): string {
  const element = { name: 'color', attributes: { theme: String(slot), tint: String(tint) }, children: [], text: '', source: {} }
  return resolveColor(element, palette)!.color
}

function themeHex(slot: number, { theme }: Palette): string | undefined {
  const name = THEME_ORDER[slot]
  return name && theme.colors[name]
}
