// The room of a list's number that is wider than its indent: its text begins at the next stop, as behind a tab.

import type { NumberPlace } from '../../look/list-number'
import { canvasFont, textTwips } from '../../look/text-width'

const widths = new Map<string, number>()

/** In twips; nothing where the number fits. */
export function roomForNumber(
  marker: string,
  { at, room, stops, text }: NumberPlace,
  textHalfPoints: number | undefined,
  defaultTab: number,
): number | undefined {
  const size = text.sizeHalfPoints ?? textHalfPoints ?? text.ownHalfPoints
  const font = canvasFont({ fontAscii: text.font, bold: text.isBold, sizeHalfPoints: size })
  const width = widthOf(text.isUpperCase ? marker.toUpperCase() : marker, font)
  if (width <= room) return undefined
  const end = at + width
  return Math.min(...stops.filter(stop => stop > end), (Math.floor(end / defaultTab) + 1) * defaultTab) - at
}

function widthOf(marker: string, font: string): number {
  const key = `${font}/${marker}`
  const known = widths.get(key)
  if (known !== undefined) return known
  const width = textTwips(marker, font)
  widths.set(key, width)
  return width
}
