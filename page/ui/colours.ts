// Colours as six hexadecimal digits, and as people choose them: hue in degrees, saturation and brightness from 0 to 1.

export interface Hsv {
  hue: number
  saturation: number
  brightness: number
}

export function hsvOf(hex: string): Hsv {
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map(at => parseInt(hex.slice(at, at + 2), 16) / 255)
  const most = Math.max(red, green, blue)
  const range = most - Math.min(red, green, blue)
  const sector =
    range === 0 ? 0 : most === red ? (green - blue) / range : most === green ? (blue - red) / range + 2 : (red - green) / range + 4
  return { hue: (sector * 60 + 360) % 360, saturation: most === 0 ? 0 : range / most, brightness: most }
}

export function hexOf({ hue, saturation, brightness }: Hsv): string {
  const part = (offset: number): string => {
    const sector = (offset + hue / 60) % 6
    const value = brightness * (1 - saturation * Math.max(0, Math.min(sector, 4 - sector, 1)))
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0')
  }
  return `${part(5)}${part(3)}${part(1)}`.toUpperCase()
}

/** The colour that people paste: with or without "#", three digits or six. */
export function readHex(text: string): string | undefined {
  const [, digits] = /^\s*#?([\da-f]{3}|[\da-f]{6})\s*$/i.exec(text) ?? []
  return (digits?.length === 3 ? digits.replace(/./g, '$&$&') : digits)?.toUpperCase()
}
