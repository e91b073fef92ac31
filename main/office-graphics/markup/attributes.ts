// Attributes, read and changed in the text of their tags.

import { decodeXmlEntities, escapeXmlAttr, flagOf } from '../xml'
import { tagEnd } from './tags'

/**
 * One white space before the name: a run of thousands must not be tried from each of its places. A value without "<" cannot
 * reach into the next tag.
 */
const ATTRIBUTE = /\s([^\s=/>]+)\s*=\s*(?:"([^"<]*)"|'([^'<]*)')/g
/** Remembers its place, which would spoil the searches that take all at once. */
const NEXT_ATTRIBUTE = new RegExp(ATTRIBUTE)

/** The first attribute of that name in a tag, or anywhere in an element. Its value is as written: entities are not decoded. */
export function rawAttr(xml: string | undefined, name: string): string | undefined {
  const found = xml === undefined ? undefined : findAttr(xml, name)
  return found && xml!.slice(found.from, found.to)
}

/** The same with its entities decoded. */
export function readAttr(xml: string | undefined, name: string): string | undefined {
  const value = rawAttr(xml, name)
  return value === undefined ? undefined : decodeXmlEntities(value)
}

/** Where an attribute's value stands, without its quotes. */
export function findAttr(xml: string, name: string): { from: number; to: number } | undefined {
  if (!xml.includes(name)) return undefined
  NEXT_ATTRIBUTE.lastIndex = 0
  for (let found = NEXT_ATTRIBUTE.exec(xml); found; found = NEXT_ATTRIBUTE.exec(xml)) {
    const to = NEXT_ATTRIBUTE.lastIndex - 1
    if (found[1] === name) return { from: to - (found[2] ?? found[3]!).length, to }
  }
  return undefined
}

/** All attributes of a tag in order, as written. */
export function rawAttrs(tag: string): Map<string, string> {
  return new Map(Array.from(tag.matchAll(ATTRIBUTE), ([, name, double, single]) => [name!, double ?? single!]))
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

/** `otherwise` holds where the tag says nothing. */
export function flagAttr(xml: string | undefined, name: string, otherwise = false): boolean {
  return flagOf(rawAttr(xml, name)) ?? otherwise
}

/** A whole number that can be an index or a count: not negative, and exact. */
export function indexAttr(xml: string, name: string): number | undefined {
  const value = rawAttr(xml, name)
  return value !== undefined && /^\d{1,15}$/.test(value) ? Number(value) : undefined
}

/** Null removes an attribute, undefined leaves it; a new one comes last. Values are given as they are meant and escaped here. */
export type AttributeChanges = Readonly<Record<string, string | number | null | undefined>>

/** Changes the tag that the text begins with; the rest of its element may follow. */
export function setAttrs(xml: string, changes: AttributeChanges): string {
  const end = tagEnd(xml, 0)
  const tag = xml.slice(0, end)
  const left = new Map(Object.entries(changes))
  const replaced = (whole: string, name: string): string => {
    const value = left.get(name)
    if (value === undefined) return whole
    left.delete(name)
    return value === null ? '' : attributeText(name, value)
  }
  // Most tags of a large part have none of them, and there are a great many.
  const changed = Object.keys(changes).some(name => tag.includes(name)) ? tag.replace(ATTRIBUTE, replaced) : tag
  const added = Array.from(left, ([name, value]) => (value == null ? '' : attributeText(name, value))).join('')
  if (added === '') return changed + xml.slice(end)
  const at = attributesEnd(changed)
  return changed.slice(0, at) + added + changed.slice(at) + xml.slice(end)
}

/** An empty tag made a start tag; a start tag stays. */
export function openTag(tag: string): string {
  return tag.endsWith('/>') ? `${tag.slice(0, attributesEnd(tag))}>` : tag
}

export function attributeText(name: string, value: string | number): string {
  return ` ${name}="${typeof value === 'number' ? value : escapeXmlAttr(value)}"`
}

/** After the last attribute, or the name. */
function attributesEnd(tag: string): number {
  return tag.slice(0, tag.endsWith('/>') ? -2 : -1).trimEnd().length
}
