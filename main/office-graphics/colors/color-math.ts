// Colour arithmetic on plain sRGB channels, as Office documents modify their colours.

/** Red, green and blue from 0 to 255, with fractions. Between two steps a channel may lie outside. */
export type Rgb = readonly [number, number, number]

const GAMMA = 2.2

/** Exactly six hexadecimal digits, else nothing. */
export function hexRgb(hex: string | undefined): Rgb | undefined {
  if (hex === undefined || !/^[0-9a-fA-F]{6}$/.test(hex)) return undefined
  const value = Number.parseInt(hex, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

/** Six upper-case digits; channels are rounded and clamped. */
export function rgbHex(rgb: Rgb): string {
  return rgb
    .map(channel =>
      Math.min(255, Math.max(0, Math.round(channel)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')
    .toUpperCase()
}

/** One colour for a gradient; nothing without any. */
export function meanRgb(colors: readonly Rgb[]): Rgb | undefined {
  const mean = (channel: 0 | 1 | 2): number => colors.reduce((sum, color) => sum + color[channel], 0) / colors.length
  return colors.length > 0 ? [mean(0), mean(1), mean(2)] : undefined
}

export function shadeRgb([red, green, blue]: Rgb, factor: number): Rgb {
  return [red * factor, green * factor, blue * factor]
}

export function tintRgb([red, green, blue]: Rgb, factor: number): Rgb {
  const white = 255 * (1 - factor)
  return [red * factor + white, green * factor + white, blue * factor + white]
}

/** What drawings mean by a shade and a tint: they darken and lighten the light, not the channels. */
export function shadeLight(rgb: Rgb, share: number): Rgb {
  return inLinearLight(rgb, light => light * share)
}

export function tintLight(rgb: Rgb, share: number): Rgb {
  return inLinearLight(rgb, light => light * share + (1 - share))
}

export function gammaLight(rgb: Rgb): Rgb {
  return inLinearLight(rgb, light => light ** (1 / GAMMA))
}

export function inverseGammaLight(rgb: Rgb): Rgb {
  return inLinearLight(rgb, light => light ** GAMMA)
}

/** Scales the lightness and adds to it; hue and saturation stay. */
export function lumRgb(rgb: Rgb, modulate: number, offset: number): Rgb {
  const { hue, saturation, lightness } = toHsl(rgb)
  return fromHsl({ hue, saturation, lightness: clampToOne(lightness * modulate + offset) })
}

/** Turns the hue and adds to the saturation. */
export function hueRgb(rgb: Rgb, degrees: number, saturationOffset: number): Rgb {
  const { hue, saturation, lightness } = toHsl(rgb)
  const turned = (((hue + degrees / 60) % 6) + 6) % 6
  return fromHsl({ hue: turned, saturation: clampToOne(saturation + saturationOffset), lightness })
}

export function saturationModulate(rgb: Rgb, factor: number): Rgb {
  const { hue, saturation, lightness } = toHsl(rgb)
  return fromHsl({ hue, saturation: clampToOne(saturation * factor), lightness })
}

export interface Hsl {
  /** In sixths of the circle. */
  hue: number
  saturation: number
  lightness: number
}

export function toHsl(rgb: Rgb): Hsl {
  const [red, green, blue] = rgb.map(channel => clampToOne(channel / 255)) as [number, number, number]
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const range = max - min
  const lightness = (max + min) / 2
  if (range === 0) return { hue: 0, saturation: 0, lightness }
  const saturation = range / (1 - Math.abs(2 * lightness - 1))
  if (max === red) return { hue: ((green - blue) / range + 6) % 6, saturation, lightness }
  return { hue: max === green ? (blue - red) / range + 2 : (red - green) / range + 4, saturation, lightness }
}

export function fromHsl({ hue, saturation, lightness }: Hsl): Rgb {
  const chroma = (1 - Math.abs(2 * lightness - 1)) * saturation
  const middle = chroma * (1 - Math.abs((hue % 2) - 1))
  const base = lightness - chroma / 2
  const sextants: Rgb[] = [
    [chroma, middle, 0],
    [middle, chroma, 0],
    [0, chroma, middle],
    [0, middle, chroma],
    [middle, 0, chroma],
    [chroma, 0, middle],
  ]
  const [red, green, blue] = sextants[Math.floor(hue) % 6]!
  return [(red + base) * 255, (green + base) * 255, (blue + base) * 255]
}

function inLinearLight(rgb: Rgb, change: (light: number) => number): Rgb {
  const [red, green, blue] = rgb.map(channel => 255 * Math.max(0, change((Math.max(0, channel) / 255) ** GAMMA)) ** (1 / GAMMA))
  return [red!, green!, blue!]
}

function clampToOne(value: number): number {
  return Math.min(1, Math.max(0, value))
}

/** From 1 for the same colour to 21 between black and white. */
export function contrast(one: Rgb, other: Rgb): number {
  const [light, dark] = [luminance(one), luminance(other)].toSorted((a, b) => b - a)
  return (light! + 0.05) / (dark! + 0.05)
}

/** How bright it looks, from 0 to 1. */
export function luminance([red, green, blue]: Rgb): number {
  const part = (value: number): number => (value <= 10 ? value / 3294 : ((value / 255 + 0.055) / 1.055) ** 2.4)
  return 0.2126 * part(red) + 0.7152 * part(green) + 0.0722 * part(blue)
}
