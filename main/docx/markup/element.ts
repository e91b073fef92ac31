// New elements, written as text.

import { escapeXmlAttr } from '../../office-graphics/xml'

export type Attributes = Record<string, string | number | undefined>

/** Attributes that are undefined are left out; without content the element is an empty tag. */
export function element(name: string, attributes: Attributes = {}, content = ''): string {
  let tag = `<${name}`
  for (const [key, value] of Object.entries(attributes)) {
    if (value !== undefined) tag += ` ${key}="${typeof value === 'number' ? value : escapeXmlAttr(value)}"`
  }
  return content ? `${tag}>${content}</${name}>` : `${tag}/>`
}

/** Properties that say nothing are left out. */
export function filledElement(name: string, content: string): string {
  return content && `<${name}>${content}</${name}>`
}

/** The commonest of all: an element whose one attribute is `w:val`. */
export function valued(name: string, value: string | number): string {
  return element(name, { 'w:val': value })
}

/** Latin and complex-script text have sizes of their own. Nothing for no size, or 0. */
export function sizeXml(halfPoints: number | undefined): string {
  return halfPoints ? valued('w:sz', halfPoints) + valued('w:szCs', halfPoints) : ''
}
