// What a shading looks like: its fill, or a pattern of ink mixed with it.

import { hexRgb, rgbHex } from '../../../office-graphics/colors'
import { attrsOf, type XNode } from '../../../office-graphics/xml'

/**
 * Reduces a shading to the single colour that stands for it. shdDisplayFill reads fill, ink and
 * pattern; where inkRatio finds a share of ink, blendHex mixes the two, and otherwise the fill
 * stands alone.
 */
const HEX_COLOR = /^[0-9a-f]{6}$/i

/** Patterns with half percents, which their names leave out. */
const SHD_PCT_EXACT: Partial<Record<string, number>> = { pct12: 12.5, pct37: 37.5, pct62: 62.5, pct87: 87.5 }

export function shdDisplayFill(shd: XNode | undefined): string | undefined {
  if (!shd) return undefined
  const attributes = attrsOf(shd)
  const fill = colorOf(attributes['w:fill'])
  const ink = colorOf(attributes['w:color'])
  const pattern = attributes['w:val'] ?? 'clear'
  if (pattern === 'solid') return ink ?? '000000'
  const ratio = inkRatio(pattern)
  return ratio === undefined ? fill : blendHex(ink ?? '000000', fill ?? 'FFFFFF', ratio)
}

function blendHex(ink: string, fill: string, ratio: number): string {
  const inkRgb = hexRgb(ink)!
  // Each channel is weighted by itself: black ink at 0.25 on a fill channel of 200 gives 150.
  const [red, green, blue] = hexRgb(fill)!.map((channel, at) => inkRgb[at]! * ratio + channel * (1 - ratio)) as [number, number, number]
  return rgbHex([red, green, blue])
}

function inkRatio(pattern: string): number | undefined {
  if (pattern.startsWith('pct')) {
    const ratio = (SHD_PCT_EXACT[pattern] ?? Number(pattern.slice(3))) / 100
    // A share of 0, one above 100 percent or an unreadable number counts as no pattern, so the
    // plain fill is shown.
    return ratio > 0 && ratio <= 1 ? ratio : undefined
  }
  if (!/stripe|cross/i.test(pattern)) return undefined
  return pattern.startsWith('thin') ? 0.25 : 0.5
}

/**
 * Anything but six hex digits, "auto" included, becomes undefined, so hexRgb gets only full
 * colours.
 */
function colorOf(value: string | undefined): string | undefined {
  const color = value?.replace(/^#/, '')
  return color && HEX_COLOR.test(color) ? color : undefined
}
