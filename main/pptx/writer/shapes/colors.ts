// Colours of records in the text of drawings.

import { element, firstElement } from '../../../office-graphics/markup'

/** "#RRGGBB", with or without its mark and an alpha, as the format writes it. */
export function hex6(color: string): string {
  return color.replace('#', '').slice(0, 6).toUpperCase()
}

export function srgbClrXml(color: string): string {
  const alpha = Number.parseInt(color.replace('#', '').slice(6, 8), 16)
  return element('a:srgbClr', { val: hex6(color) }, alpha < 255 ? alphaXml(alpha / 255) : '')
}

export function solidFill(color: string): string {
  return element('a:solidFill', {}, srgbClrXml(color))
}

/** A plain colour in place of an old fill. Without an alpha of its own it is as transparent as the old colour. */
export function recolored(fill: string | undefined, color: string): string {
  const isOpen = color.replace('#', '').length < 8 && fill?.startsWith('<a:solidFill')
  const alpha = isOpen ? firstElement(fill!, 'a:alpha') : undefined
  return alpha ? element('a:solidFill', {}, element('a:srgbClr', { val: hex6(color) }, alpha)) : solidFill(color)
}

function alphaXml(alpha: number): string {
  return element('a:alpha', { val: Math.round(alpha * 100_000) })
}
