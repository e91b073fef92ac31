// Writes SVG elements as text: thousands of them make a slide, and a page takes them in at once.

import { fontStack } from '../../../common'
import { escapeXmlAttr } from '../xml'

export type Attributes = Record<string, string | number | undefined | false>

/** Attributes without a value are left out; children are markup already. */
export function element(name: string, attributes: Attributes, ...children: readonly string[]): string {
  let tag = `<${name}`
  for (const [attribute, value] of Object.entries(attributes)) {
    if (value === undefined || value === false) continue
    tag += ` ${attribute}="${typeof value === 'number' ? short(value) : escapeXmlAttr(value)}"`
  }
  const content = children.join('')
  return content === '' ? `${tag}/>` : `${tag}>${content}</${name}>`
}

/** Thousandths of a pixel are nobody's concern. */
export function short(value: number): string {
  return String(Math.round(value * 1000) / 1000 + 0)
}

export function pointList(points: readonly number[]): string {
  return points.map(short).join(' ')
}

/** A transform that does nothing is left out. */
export function moved(x: number, y: number, rest = ''): string | undefined {
  return [x !== 0 || y !== 0 ? `translate(${short(x)} ${short(y)})` : '', rest].filter(part => part !== '').join(' ') || undefined
}

/** A family of fonts as styles name it, and what to show without it. */
export function fontList(family: string): string {
  return fontStack([family]) ?? 'sans-serif'
}
