// Attributes of one tag, read and changed in its text. Values are as written: entities are not decoded.

import { escapeXmlAttr } from '../../../office-graphics/xml'

/** One white space before the name: a run of thousands must not be tried from each of its places. */
const ATTRIBUTE = /\s([^\s=/>]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g
/** Remembers its place, which would spoil the searches that take all at once. */
const NEXT_ATTRIBUTE = new RegExp(ATTRIBUTE)

export function readXmlAttribute(tag: string, name: string): string | undefined {
  const found = findXmlAttribute(tag, name)
  return found && tag.slice(found.from, found.to)
}

/** Where an attribute's value stands, without its quotes. */
export function findXmlAttribute(tag: string, name: string): { from: number; to: number } | undefined {
  NEXT_ATTRIBUTE.lastIndex = 0
  for (let found = NEXT_ATTRIBUTE.exec(tag); found; found = NEXT_ATTRIBUTE.exec(tag)) {
    const to = NEXT_ATTRIBUTE.lastIndex - 1
    if (found[1] === name) return { from: to - (found[2] ?? found[3]!).length, to }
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
  const end = contentEndOfTag(changed)
  return added === '' ? changed : changed.slice(0, end) + added + changed.slice(end)
}

/** The tag of an empty element as the start of one with content. */
export function openTag(tag: string): string {
  return tag.endsWith('/>') ? `${tag.slice(0, contentEndOfTag(tag))}>` : tag
}

export function attributeText(name: string, value: string | number): string {
  return ` ${name}="${typeof value === 'number' ? value : escapeXmlAttr(value)}"`
}

/** After the last attribute, or the name. */
function contentEndOfTag(tag: string): number {
  return tag.slice(0, tag.endsWith('/>') ? -2 : -1).trimEnd().length
}
