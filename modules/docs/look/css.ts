// Styles written as text, for elements that carry them themselves.

import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import { TWIPS_PER_POINT, TWIPS_PER_PX } from './lengths'

const DARK = 60

export type Css = Record<string, string | number | false | undefined>

export function cssText(declarations: Css): string {
  let text = ''
  for (const [name, value] of Object.entries(declarations)) if (value !== undefined && value !== false) text += `${name}:${value};`
  return text
}

export function points(twips: number): string {
  return `${round(twips / TWIPS_PER_POINT)}pt`
}

export function pixels(twips: number): number {
  return round(twips / TWIPS_PER_PX)
}

/** Places and sizes of drawings are not in twips. */
export function emuPixels(emu: number): string {
  return `${Math.round(emu / EMU_PER_PX)}px`
}

export function round(value: number): number {
  return Math.round(value * 100) / 100
}

/** Text without a colour is white where its ground is too dark for black. */
export function colourOn(fill: string | undefined): string | undefined {
  const ground = colour(fill)
  if (!ground) return undefined
  const [red, green, blue] = [1, 3, 5].map(at => parseInt(ground.slice(at, at + 2), 16)) as [number, number, number]
  return 0.299 * red + 0.587 * green + 0.114 * blue < DARK ? '#ffffff' : undefined
}

/** Colours of documents have no "#"; "auto" and what is no colour count for nothing. */
export function colour(hex: string | undefined): string | undefined {
  return hex !== undefined && /^[\da-f]{6}$/i.test(hex) ? `#${hex}` : undefined
}
