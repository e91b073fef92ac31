// Shades of one colour, for whatever a chart tells apart by them.

import { hexRgb, rgbHex, shadeLight, tintLight } from '../../office-graphics/colors'

/** How far they reach to either side. */
const REACH = 0.7

/** One of `count`, from dark to light. The only one is the colour itself. */
export function shadeOf(color: string, index: number, count: number): string {
  const rgb = hexRgb(color.slice(1, 7))
  const shade = ((index + 1) / (count + 1)) * 2 * REACH - REACH
  if (count === 1 || !rgb) return color
  return `#${rgbHex(shade < 0 ? shadeLight(rgb, 1 + shade) : tintLight(rgb, 1 - shade))}`
}
