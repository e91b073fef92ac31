// The room of a list's number that is wider than its indent: its text begins at the next stop, as behind a tab.

import { fontStack } from '../../shared'
import type { NumberPlace } from '../look/paragraph-look'
import { TWIPS_PER_PX } from './geometry'

let pen: CanvasRenderingContext2D | null | undefined
const widths = new Map<string, number>()

/** In twips; nothing where the number fits. */
export function roomForNumber(
  marker: string,
  { at, room, stops, text }: NumberPlace,
  textHalfPoints: number | undefined,
  defaultTab: number,
): number | undefined {
  const size = text.sizeHalfPoints ?? textHalfPoints ?? text.ownHalfPoints
  const font = `${text.isBold ? 'bold ' : ''}${size / 2}pt ${fontStack([text.font]) ?? 'serif'}`
  const width = widthOf(text.isUpperCase ? marker.toUpperCase() : marker, font)
  if (width <= room) return undefined
  const end = at + width
  return Math.min(...stops.filter(stop => stop > end), (Math.floor(end / defaultTab) + 1) * defaultTab) - at
}

function widthOf(marker: string, font: string): number {
  const key = `${font}/${marker}`
  const known = widths.get(key)
  if (known !== undefined) return known
  pen ??= document.createElement('canvas').getContext('2d')
  if (!pen) return 0
  pen.font = font
  const width = pen.measureText(marker).width * TWIPS_PER_PX
  widths.set(key, width)
  return width
}
