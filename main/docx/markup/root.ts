// An element, or a whole part, as its root with the places of the root's children: for edits of one child that copy the rest.

import { rawAttr } from './attributes'
import { element, type Attributes } from './element'
import { closePlace, placeOf, type ElementPlace } from './element-place'
import { TagCursor } from './tag-cursor'

export interface Root extends ElementPlace {
  children: ElementPlace[]
}

/** What stands before the root in a part is passed over. Nothing when there is no root, more than one, or it never ends. */
export function readRoot(xml: string): Root | undefined {
  const tags = new TagCursor(xml)
  if (!tags.next()) return undefined
  const { kind } = tags
  if (kind === 'close') return undefined
  const root: Root = { ...placeOf(tags), children: [] }
  if (kind === 'open') {
    let depth = 1
    while (depth > 0) {
      if (!tags.next()) return undefined
      if (depth === 1 && tags.kind !== 'close') root.children.push(placeOf(tags))
      if (tags.kind === 'open') depth++
      else if (tags.kind === 'close' && --depth === 1) closePlace(root.children.at(-1)!, tags)
    }
    closePlace(root, tags)
  }
  return tags.next() ? undefined : root
}

/**
 * Gives the text of the root's child to `edit`, or undefined where there is none, and puts the answer in its place; a new child
 * goes where `order` wants it, and undefined takes the old one away. A text without one root comes back unchanged.
 */
export function editChild(
  xml: string,
  order: readonly string[],
  name: string,
  edit: (child: string | undefined) => string | undefined,
): string {
  const root = readRoot(xml)
  if (!root) return xml
  const old = root.children.find(child => child.name === name)
  const fresh = edit(old && xml.slice(old.start, old.end))
  if (old) return xml.slice(0, old.start) + (fresh ?? '') + xml.slice(old.end)
  return fresh === undefined ? xml : insertChild(xml, root, order, name, fresh)
}

/** Adds elements of one name, also where others of that name stand: they go behind them. */
export function addChildren(xml: string, order: readonly string[], name: string, children: string): string {
  const root = children && readRoot(xml)
  return root ? insertChild(xml, root, order, name, children) : xml
}

/** Adds elements behind all others. */
export function appendChildren(xml: string, children: string): string {
  return addChildren(xml, [], '', children)
}

/** An empty tag made a start tag; a start tag stays. */
export function openTag(tag: string): string {
  return tag.replace(/\s*\/>$/, '>')
}

/**
 * The root's start tag of a part that is written anew. Entries kept from the old part need its namespaces, and what it says of
 * them, so the old tag stays where it declares any.
 */
export function rootStartTag(current: string | undefined, name: string, fallback: Attributes, required: Attributes = {}): string {
  const root = current === undefined ? undefined : readRoot(current)
  const old = root?.name === name ? openTag(current!.slice(root.start, root.openEnd)) : ''
  const tag = old.includes('xmlns:') ? old : openTag(element(name, fallback))
  const missing = Object.keys(required).filter(attribute => rawAttr(tag, attribute) === undefined)
  return missing.reduce((text, attribute) => `${text.slice(0, -1)} ${attribute}="${required[attribute]}">`, tag)
}

function insertChild(xml: string, root: Root, order: readonly string[], name: string, fresh: string): string {
  if (root.closeStart === root.end) {
    return `${xml.slice(0, root.start)}${openTag(xml.slice(root.start, root.end))}${fresh}</${root.name}>${xml.slice(root.end)}`
  }
  const rank = order.indexOf(name)
  const at = root.children.find(child => order.indexOf(child.name) > rank)?.start ?? root.closeStart
  return xml.slice(0, at) + fresh + xml.slice(at)
}
