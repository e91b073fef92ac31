// One node shape for every part that is read as a tree, and the ways to look into it.

import { escapeXmlAttr, escapeXmlText } from './escape'

export type XAttributes = Record<string, string>

/**
 * An element is `{ 'w:p': children, ':@': attributes }`, a text is `{ '#text': text }`, and `{}` stands for a node that was
 * not found, so that lookups chain without checks.
 */
export interface XNode {
  ':@'?: XAttributes
  '#text'?: string
  [name: string]: XNode[] | XAttributes | string | undefined
}

const NO_CHILDREN: XNode[] = Object.freeze<XNode[]>([]) as XNode[]
const NO_ATTRIBUTES: XAttributes = Object.freeze({})

export function nameOf(node: XNode): string | undefined {
  for (const key in node) if (key !== ':@' && key !== '#text') return key
  return undefined
}

/** Without the prefix, which every program chooses for itself. */
export function localName(name: string): string {
  return name.slice(name.indexOf(':') + 1)
}

export function childrenOf(node: XNode): XNode[] {
  const name = nameOf(node)
  const children = name === undefined ? undefined : node[name]
  return Array.isArray(children) ? children : NO_CHILDREN
}

export function attrsOf(node: XNode): XAttributes {
  return node[':@'] ?? NO_ATTRIBUTES
}

/** The text below the node, in document order. Tables nest deeper than the call stack, so nothing here calls itself. */
export function textOf(node: XNode): string {
  let text = ''
  const waiting = childrenOf(node).toReversed()
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (next['#text'] !== undefined) text += next['#text']
    else pushReversed(waiting, childrenOf(next))
  }
  return text
}

export function findChild(node: XNode, name: string): XNode | undefined {
  return childrenOf(node).find(child => nameOf(child) === name)
}

export function findChildren(node: XNode, name: string): XNode[] {
  return childrenOf(node).filter(child => nameOf(child) === name)
}

/** Every element of that name among these nodes and below them, in document order; a match is searched too. */
export function collectNodes(nodes: readonly XNode[], name: string): XNode[] {
  const found: XNode[] = []
  const waiting = nodes.toReversed()
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (nameOf(next) === name) found.push(next)
    pushReversed(waiting, childrenOf(next))
  }
  return found
}

/** The same without those that stand inside another match. */
export function collectTopNodes(nodes: readonly XNode[], name: string): XNode[] {
  const found: XNode[] = []
  const waiting = nodes.toReversed()
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (nameOf(next) === name) found.push(next)
    else pushReversed(waiting, childrenOf(next))
  }
  return found
}

/** The children of these names, also those inside content controls, in document order. */
export function childrenThroughSdt(node: XNode, names: string | readonly string[]): XNode[] {
  const wanted = typeof names === 'string' ? [names] : names
  const found: XNode[] = []
  const waiting = childrenOf(node).toReversed()
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const name = nameOf(next)
    if (name === undefined) continue
    if (wanted.includes(name)) found.push(next)
    else if (name === 'w:sdt') pushReversed(waiting, childrenOf(findChild(next, 'w:sdtContent') ?? {}))
  }
  return found
}

/** The leading digits count, as in "12.5"; without any there is no number. */
export function integerOf(text: string | undefined): number | undefined {
  const value = Number.parseInt(text ?? '', 10)
  return Number.isNaN(value) ? undefined : value
}

/** Percentages are written in thousandths of a percent, but as "75%" in the strict form of the format. */
export function thousandthsOf(text: string | undefined): number | undefined {
  const percent = text?.endsWith('%') ? Number.parseFloat(text) : Number.NaN
  return Number.isNaN(percent) ? integerOf(text) : Math.round(percent * 1000)
}

/** Nothing for a text that says neither yes nor no. */
export function flagOf(text: string | undefined): boolean | undefined {
  if (text === '1' || text === 'true') return true
  return text === '0' || text === 'false' ? false : undefined
}

export function serializeXNode(node: XNode): string {
  const pieces: string[] = []
  // A number on the stack is the piece that opened an element whose children are all written by now.
  const waiting: (XNode | number)[] = [node]
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    if (typeof next === 'number') {
      const opening = pieces[next]!
      const isEmpty = pieces.length === next + 1
      pieces[next] = isEmpty ? `${opening}/>` : `${opening}>`
      if (!isEmpty) pieces.push(`</${/^<([^ ]+)/.exec(opening)![1]}>`)
      continue
    }
    if (next['#text'] !== undefined) {
      const text = escapeXmlText(String(next['#text']))
      if (text) pieces.push(text)
      continue
    }
    const name = nameOf(next)
    if (name === undefined) continue
    waiting.push(pieces.length)
    pieces.push(`<${name}${attributesXml(attrsOf(next))}`)
    pushReversed(waiting, childrenOf(next))
  }
  return pieces.join('')
}

function attributesXml(attributes: XAttributes): string {
  let xml = ''
  for (const name in attributes) xml += ` ${name}="${escapeXmlAttr(String(attributes[name]))}"`
  return xml
}

function pushReversed(stack: (XNode | number)[], items: readonly XNode[]): void {
  for (let index = items.length - 1; index >= 0; index--) stack.push(items[index]!)
}
