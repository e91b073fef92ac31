// Colours as drawings write them to "#RRGGBB", with "AA" behind it for those that are not opaque.

import { hueRgb, lumRgb, presetColorHex, rgbHex, saturationModulate, schemeSlotOf, type Rgb } from '../../../office-graphics/colors'
import { attrsOf, findChild, findChildren, integerOf, type XNode } from '../../../office-graphics/xml'
import type { ColorMapName, Theme } from '../../model'

const GAMMA = 2.2

/** `phClr` is the colour of the style reference through which a style of the theme is being read. */
export function resolveSchemeColor(name: string, theme: Theme | undefined, phClr?: string): string | undefined {
  if (name === 'phClr') return phClr
  const slot = schemeSlotOf(theme?.clrMap?.[name as ColorMapName] ?? name)
  return slot && theme?.colors[slot]
}

/** The colour that an element such as `a:solidFill`, a gradient's stop or a style reference holds. */
export function resolveColorNodeWithTheme(node: XNode | undefined, theme: Theme | undefined, phClr?: string): string | undefined {
  if (!node) return undefined
  const rgb = findChild(node, 'a:srgbClr')
  if (rgb) return applyColorMods(attrsOf(rgb)['val'], rgb)
  const scheme = findChild(node, 'a:schemeClr')
  if (scheme) return applyColorMods(resolveSchemeColor(attrsOf(scheme)['val'] ?? '', theme, phClr), scheme)
  const system = findChild(node, 'a:sysClr')
  if (system) return applyColorMods(attrsOf(system)['lastClr'] ?? '000000', system)
  const preset = findChild(node, 'a:prstClr')
  return preset && applyColorMods(presetColorHex(attrsOf(preset)['val'] ?? ''), preset)
}

/** Modifiers work in a fixed order, whatever theirs in the file; other kinds are passed over. */
export function applyColorMods(base: string | undefined, color?: XNode): string | undefined {
  if (base === undefined) return undefined
  let rgb = channelsOf(base)
  const modifier = (name: string): number | undefined => {
    const found = color ? findChildren(color, `a:${name}`) : []
    const value = found.length === 1 ? attrsOf(found[0]!)['val'] : undefined
    return value === undefined ? undefined : (integerOf(value) ?? 0)
  }
  const share = (name: string): number | undefined => {
    const value = modifier(name)
    return value === undefined ? undefined : value / 100_000
  }

  const hueOff = modifier('hueOff') ?? 0
  const satOff = share('satOff') ?? 0
  if (hueOff !== 0 || satOff !== 0) rgb = hueRgb(rgb, hueOff / 60_000, satOff)
  const satMod = share('satMod')
  if (satMod !== undefined) rgb = saturationModulate(rgb, satMod)
  const lumMod = share('lumMod')
  const lumOff = share('lumOff')
  if (lumMod !== undefined || lumOff !== undefined) rgb = lumRgb(rgb, lumMod ?? 1, lumOff ?? 0)
  const shade = share('shade')
  if (shade !== undefined) rgb = inLinearLight(rgb, light => light * shade)
  const tint = share('tint')
  if (tint !== undefined) rgb = inLinearLight(rgb, light => light * tint + (1 - tint))
  const alpha = share('alpha')
  return `#${rgbHex(rgb)}${alpha !== undefined && alpha < 1 ? byteHex(alpha * 255) : ''}`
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

function inLinearLight(rgb: Rgb, change: (light: number) => number): Rgb {
  const [red, green, blue] = rgb.map(channel => 255 * Math.max(0, change((channel / 255) ** GAMMA)) ** (1 / GAMMA))
  return [red!, green!, blue!]
}

function byteHex(value: number): string {
  const byte = Math.min(255, Math.max(0, Math.round(value)))
  return byte.toString(16).padStart(2, '0').toUpperCase()
}
