// Attributes of tags that are kept as text.

import { decodeXmlEntities } from '../../office-graphics/xml'

const OFF_VALUES = ['0', 'false', 'none', 'off']
const patterns = new Map<string, RegExp>()

/** The first attribute of that name anywhere in the text, its value as written: entities are not decoded. */
export function rawAttr(xml: string | undefined, name: string): string | undefined {
  const found = xml === undefined ? null : patternOf(name).exec(xml)
  return found ? (found[1] ?? found[2]) : undefined
}

/** The same with its entities decoded. */
export function readAttr(xml: string | undefined, name: string): string | undefined {
  const value = rawAttr(xml, name)
  return value === undefined ? undefined : decodeXmlEntities(value)
}

/** The leading digits count, as in "12.5"; without any there is no number. */
export function intAttr(xml: string | undefined, name: string): number | undefined {
  const value = Number.parseInt(rawAttr(xml, name) ?? '', 10)
  return Number.isNaN(value) ? undefined : value
}

/** Only a value that is a whole number from end to end counts. */
export function wholeAttr(xml: string | undefined, name: string): number | undefined {
  const value = rawAttr(xml, name)
  return value !== undefined && /^-?\d+$/.test(value) ? Number(value) : undefined
}

/** A toggle such as `w:b`, kept as text: absent is off, without a value it is on. */
export function rawBool(element: string | undefined): boolean {
  if (element === undefined) return false
  const value = rawAttr(element, 'w:val')
  return value === undefined || !OFF_VALUES.includes(value.toLowerCase())
}

/** Changes the value in place, or adds the attribute at the end of the tag. The value must be escaped already. */
export function setAttr(tag: string, name: string, value: string | number): string {
  const found = patternOf(name).exec(tag)
  if (found) return `${tag.slice(0, found.index)} ${name}="${value}"${tag.slice(found.index + found[0].length)}`
  return tag.replace(/\s*(\/?>)$/, (_, close: string) => ` ${name}="${value}"${close}`)
}

export function removeAttr(tag: string, name: string): string {
  const found = patternOf(name).exec(tag)
  return found ? removeAttr(tag.slice(0, found.index) + tag.slice(found.index + found[0].length), name) : tag
}

function patternOf(name: string): RegExp {
  let pattern = patterns.get(name)
  if (!pattern) patterns.set(name, (pattern = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`)))
  return pattern
}
