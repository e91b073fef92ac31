// The children of a property element as text: cut apart, put in their place by the order of the schema, and joined again.

import { TagCursor } from './tags'

/** The qualified name of an element and its exact text. */
export interface XmlChild {
  name: string
  xml: string
}

/** The top-level elements of a fragment. Text between them is dropped; end tags are not matched by name. */
export function splitXmlChildren(fragment: string): XmlChild[] {
  const children: XmlChild[] = []
  const tags = new TagCursor(fragment)
  let depth = 0
  let opened: { name: string; from: number } | undefined
  while (tags.next()) {
    if (tags.kind === 'empty') {
      if (depth === 0) children.push({ name: tags.name, xml: tags.text })
    } else if (tags.kind === 'open') {
      if (depth++ === 0) opened = { name: tags.name, from: tags.from }
    } else if (--depth === 0 && opened) {
      children.push({ name: opened.name, xml: fragment.slice(opened.from, tags.to) })
    }
  }
  return children
}

/** The start tag of an element that was written with an end tag, and its children; an element written as an empty tag has neither. */
export function splitElement(xml: string | undefined, name: string): { startTag: string; children: XmlChild[] } | undefined {
  const endTag = `</${name}>`
  if (!xml?.endsWith(endTag)) return undefined
  const tags = new TagCursor(xml)
  if (!tags.next() || tags.from !== 0 || tags.kind !== 'open' || tags.name !== name) return undefined
  return { startTag: tags.text, children: splitXmlChildren(xml.slice(tags.to, -endTag.length)) }
}

export function joinXml(children: readonly XmlChild[]): string {
  let xml = ''
  for (const child of children) xml += child.xml
  return xml
}

/** A stable sort; names that the order lacks come first. */
export function sortByOrder(children: readonly XmlChild[], order: readonly string[]): XmlChild[] {
  return children.toSorted((a, b) => order.indexOf(a.name) - order.indexOf(b.name))
}

/**
 * Slots fresh children, sorted by their rank, between kept ones. Kept children never change places among themselves, even
 * where they break the order, and one that the order lacks stays right after the child before it.
 */
export function mergeInOrder(kept: readonly XmlChild[], fresh: readonly XmlChild[], order: readonly string[]): XmlChild[] {
  const merged: XmlChild[] = []
  const waiting = [...fresh]
  let rank = -1
  for (const child of kept) {
    rank = Math.max(rank, order.indexOf(child.name))
    while (waiting[0] && order.indexOf(waiting[0].name) < rank) merged.push(waiting.shift()!)
    merged.push(child)
  }
  return [...merged, ...waiting]
}
