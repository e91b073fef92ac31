// Short ways through the parsed XML of drawings. A missing element is `{}`, so that lookups chain.

import { XmlError, xmlParser } from './parse'
import { attrsOf, childrenOf, findChild, flagOf, integerOf, nameOf, thousandthsOf, type XNode } from './tree'

/** The root element of a part; `{}` for what is no XML, where a reader can do without it. */
export function rootOf(xml: string): XNode {
  try {
    return xmlParser.parse(xml).findLast(node => !nameOf(node)?.startsWith('?')) ?? {}
  } catch (error) {
    if (error instanceof XmlError) return {}
    throw error
  }
}

/** The element at the end of these names, the first of each name counting. */
export function at(node: XNode, ...names: string[]): XNode {
  let found = node
  for (const name of names) found = findChild(found, name) ?? {}
  return found
}

/**
 * The same without elements that have neither attributes nor content: a line, an effect or a title written like that says
 * nothing. Where being there is all that an element says, ask `has`.
 */
export function stated(node: XNode, ...names: string[]): XNode | undefined {
  const found = at(node, ...names)
  return found[':@'] || childrenOf(found).length > 0 ? found : undefined
}

export function has(node: XNode, name: string): boolean {
  return findChild(node, name) !== undefined
}

export function attr(node: XNode, name: string): string | undefined {
  return attrsOf(node)[name]
}

/** The `val` of a child. */
export function valOf(node: XNode, name: string): string | undefined {
  return attrsOf(findChild(node, name) ?? {})['val']
}

/** The leading digits of an attribute. */
export function intAttr(node: XNode, name: string): number | undefined {
  return integerOf(attrsOf(node)[name])
}

/** Nothing where the attribute is missing. */
export function flagAttr(node: XNode, name: string): boolean | undefined {
  return flagOf(attrsOf(node)[name])
}

/** Whether the `val` of a child says yes, which it means without one, too. */
export function isSet(node: XNode, name: string): boolean {
  const child = findChild(node, name)
  return child !== undefined && (attr(child, 'val') === undefined || flagAttr(child, 'val') === true)
}

/** The value of a percentage. */
export function fraction(node: XNode, name: string): number | undefined {
  const thousandths = thousandthsOf(attrsOf(node)[name])
  return thousandths === undefined ? undefined : thousandths / 100_000
}
