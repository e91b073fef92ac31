// How light colours are.

import { hexRgb } from '../../../office-graphics/colors'

const WHITE = /^(?:F[EF]){3}$/i
const WHITE_MIN = 247

export function isWhite(color: string): boolean {
  return WHITE.test(color)
}

export function isNearWhite(color: string): boolean {
  return hexRgb(color)?.every(channel => channel >= WHITE_MIN) ?? false
}

/** From 0 for black to 1 for white; 0 for what is no colour. */
export function hexLuminance(color: string): number {
  const [red, green, blue] = hexRgb(color) ?? [0, 0, 0]
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255
}
