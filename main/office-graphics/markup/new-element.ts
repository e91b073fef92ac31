// New elements, written as text.

import { attributeText } from './attributes'

export type Attributes = Record<string, string | number | undefined>

/** Attributes that are undefined are left out; without content the element is an empty tag. */
export function element(name: string, attributes: Attributes = {}, content = ''): string {
  let tag = `<${name}`
  for (const [key, value] of Object.entries(attributes)) {
    if (value !== undefined) tag += attributeText(key, value)
  }
  return content ? `${tag}>${content}</${name}>` : `${tag}/>`
}

/** Properties that say nothing are left out. */
export function filledElement(name: string, content: string): string {
  return content && `<${name}>${content}</${name}>`
}
