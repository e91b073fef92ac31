// One child of an element changed in the element's text.

import { scan } from './elements'

/**
 * Gives the text of the child, or undefined where there is none, to `edit`, and puts the answer in its place; a new child goes
 * where `order` wants it, and undefined takes the old one away. All else stays as written. A text that is not exactly one
 * element comes back unchanged.
 */
export function editChild(
  element: string,
  order: readonly string[],
  name: string,
  edit: (child: string | undefined) => string | undefined,
): string {
  const entries = scan(element)
  const root = entries[0]
  if (!root?.complete || root.start !== 0 || root.end !== element.length) return element
  const children = root.children.map(index => entries[index]!)
  const old = children.find(child => child.name === name)
  const fresh = edit(old && element.slice(old.start, old.end))
  if (old) return element.slice(0, old.start) + (fresh ?? '') + element.slice(old.end)
  if (fresh === undefined) return element
  if (root.closeStart === root.end) return `${openTag(element)}${fresh}</${root.name}>`
  const rank = order.indexOf(name)
  const at = children.find(child => order.indexOf(child.name) > rank)?.start ?? root.closeStart
  return element.slice(0, at) + fresh + element.slice(at)
}

/** An empty tag made a start tag; a start tag stays. */
export function openTag(tag: string): string {
  return tag.replace(/\s*\/>$/, '>')
}
