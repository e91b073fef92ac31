// The children of an element, or of a part's root, and where a new one belongs. The schemas fix the order of children, and a
// reader refuses a part that breaks it.

import { SpliceError, applySplices, type Splice } from '../xml'
import { openTag, rawAttr, setAttrs } from './attributes'
import { ElementFinder, type MarkupElement } from './elements'
import { element, type Attributes } from './new-element'

export interface MarkupRoot extends MarkupElement {
  children: readonly MarkupElement[]
}

/** What stands before the root in a part is passed over. Nothing when there is no root, more than one, or it never ends. */
export function readRoot(xml: string): MarkupRoot | undefined {
  const finder = new ElementFinder(xml)
  const usual = finder.root()
  if (usual) return usual
  const [root, second] = finder.children(0, xml.length)
  return root && !second ? { ...root, children: [...finder.children(root.contentFrom, root.contentTo)] } : undefined
}

/** The root's children, each with its text. */
export function childTexts(xml: string): { name: string; text: string }[] {
  return (readRoot(xml)?.children ?? []).map(({ name, from, to }) => ({ name, text: xml.slice(from, to) }))
}

/** Puts an element where the first child of its name stands, or where the order wants it. An empty text removes the child. */
export function putChild(xml: string, root: MarkupRoot, order: readonly string[], name: string, child: string): Splice {
  const old = root.children.find(other => other.name === name)
  return old ? { from: old.from, to: old.to, insert: child } : insertChildren(xml, root, order, name, child)
}

/** Puts text at the end of what an element holds. An empty element opens for it. */
export function appendContent(xml: string, parent: MarkupElement, text: string): Splice {
  if (parent.contentTo < parent.to || text === '') return { from: parent.contentTo, to: parent.contentTo, insert: text }
  return { from: parent.from, to: parent.to, insert: `${openTag(xml.slice(parent.from, parent.to))}${text}</${parent.name}>` }
}

/**
 * Gives the text of the root's child to `edit`, or undefined where there is none, and puts the answer in its place; undefined
 * takes the child away. Several names are those that the child may have: a shape has one fill, of whatever kind. A text without
 * one root comes back unchanged.
 */
export function editChild(
  xml: string,
  order: readonly string[],
  name: string | readonly string[],
  edit: (child: string | undefined) => string | undefined,
): string {
  const names = typeof name === 'string' ? [name] : name
  // Most new elements have no such child and get none, which takes no reading.
  if (!names.some(one => xml.includes(`<${one}`))) return addChildren(xml, order, names[0]!, edit(undefined) ?? '')
  const root = readRoot(xml)
  if (!root) return xml
  const old = root.children.find(child => names.includes(child.name))
  const child = edit(old && xml.slice(old.from, old.to)) ?? ''
  const splice = old ? { from: old.from, to: old.to, insert: child } : insertChildren(xml, root, order, names[0]!, child)
  return applySplices(xml, [splice])
}

/** Adds elements of one name where the order wants them, behind others of that name. */
export function addChildren(xml: string, order: readonly string[], name: string, children: string): string {
  const root = children === '' ? undefined : readRoot(xml)
  return root ? applySplices(xml, [insertChildren(xml, root, order, name, children)]) : xml
}

/** Adds elements behind all others. */
export function appendChildren(xml: string, children: string): string {
  const root = readRoot(xml)
  return root ? applySplices(xml, [appendContent(xml, root, children)]) : xml
}

/**
 * The root's start tag of a part that is written anew. Entries kept from the old part need its namespaces, and what it says of
 * them, so the old tag stays where it declares any.
 */
export function rootStartTag(current: string | undefined, name: string, fallback: Attributes, required: Attributes = {}): string {
  const root = current === undefined ? undefined : readRoot(current)
  const old = root?.name === name ? openTag(current!.slice(root.from, root.contentFrom)) : ''
  const tag = old.includes('xmlns:') ? old : openTag(element(name, fallback))
  const missing = Object.entries(required).filter(([attribute]) => rawAttr(tag, attribute) === undefined)
  return setAttrs(tag, Object.fromEntries(missing))
}

/** After the last child that comes earlier: one that the order does not know, an extension, stays where it is. */
function insertChildren(xml: string, root: MarkupRoot, order: readonly string[], name: string, children: string): Splice {
  const rank = order.indexOf(name)
  if (rank < 0) throw new SpliceError('unknown-child', name)
  if (root.contentFrom === root.to) return appendContent(xml, root, children)
  const earlier = root.children.findLast(child => {
    const other = order.indexOf(meantName(xml, child))
    return other >= 0 && other <= rank
  })
  const at = earlier?.to ?? root.contentFrom
  return { from: at, to: at, insert: children }
}

/** Alternatives stand where what they hold would stand: the controls of a worksheet are written so. */
function meantName(xml: string, child: MarkupElement): string {
  if (child.name !== 'mc:AlternateContent') return child.name
  const finder = new ElementFinder(xml.slice(child.from, child.to))
  const choice = finder.next('mc:Choice')
  const held = choice && finder.children(choice.contentFrom, choice.contentTo).next().value
  return held?.name ?? child.name
}
