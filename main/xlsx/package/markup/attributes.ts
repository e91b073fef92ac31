// Attributes of one tag, read and changed in its text. Values are as written: entities are not decoded.

import { escapeXmlAttr } from '../../../office-graphics/xml'

const ATTRIBUTE = /\s+([^\s=/>]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

export function readXmlAttribute(tag: string, name: string): string | undefined {
  ATTRIBUTE.lastIndex = 0
  for (let found = ATTRIBUTE.exec(tag); found; found = ATTRIBUTE.exec(tag)) {
    if (found[1] === name) return found[2] ?? found[3]!
  }
  return undefined
}

/** The value as a whole number that is not negative. */
export function readXmlIndex(tag: string, name: string): number | undefined {
  const value = readXmlAttribute(tag, name)
  return value !== undefined && /^\d{1,15}$/.test(value) ? Number(value) : undefined
}

/** All attributes in order. */
export function readXmlAttributes(tag: string): Map<string, string> {
  return new Map(Array.from(tag.matchAll(ATTRIBUTE), ([, name, double, single]) => [name!, double ?? single!]))
}

/** Null removes an attribute; a new one comes last. Values are given as they are meant and escaped here. */
export function setXmlAttributes(tag: string, changes: Readonly<Record<string, string | number | null>>): string {
  const left = new Map(Object.entries(changes))
  const changed = tag.replace(ATTRIBUTE, (whole, name: string) => {
    const value = left.get(name)
    if (value === undefined) return whole
    left.delete(name)
    return value === null ? '' : attributeText(name, value)
  })
  const added = Array.from(left, ([name, value]) => (value === null ? '' : attributeText(name, value))).join('')
  return added === '' ? changed : changed.replace(/\s*\/?>$/, end => added + end)
}

export function attributeText(name: string, value: string | number): string {
  return ` ${name}="${typeof value === 'number' ? value : escapeXmlAttr(value)}"`
}
