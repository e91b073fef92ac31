// The small parts of a package as trees. Programs choose their own prefixes, and the strict form of the format has other namespaces,
// so names are read without prefix.

import { attrsOf, childrenOf, localName, nameOf, xmlParser, type XNode } from '../../../main/office-graphics/xml'

export interface Element {
  name: string
  /** By name; what was prefixed has a ":" in front, such as ":id" for a relationship. */
  attributes: Readonly<Record<string, string>>
  children: readonly Element[]
  /** The element's own text, without that of its children. */
  text: string
  source: XNode
}

const NOTHING: readonly Element[] = []

/** The root element. */
export function readElement(xml: string): Element | undefined {
  const root = xmlParser.parse(xml).find(node => nameOf(node)?.startsWith('?') === false)
  return root && elementOf(root)
}

/**
 * Every element with one of these names, in document order, not those inside of another. Alternatives of the same thing are all
 * there: `isFallback` marks those that are not shown.
 */
export function readElements(xml: string, names: readonly string[]): { element: Element; isFallback: boolean }[] {
  const found: { element: Element; isFallback: boolean }[] = []
  const collect = (nodes: readonly XNode[], isFallback: boolean): void => {
    for (const node of nodes) {
      const name = nameOf(node)
      if (name === undefined) continue
      if (names.includes(localName(name))) found.push({ element: elementOf(node), isFallback })
      else collect(childrenOf(node), isFallback || name === 'mc:Fallback')
    }
  }
  collect(xmlParser.parse(xml), false)
  return found
}

/** Goes down along first children of these names. */
export function child(parent: Element | undefined, ...path: string[]): Element | undefined {
  let found = parent
  for (const name of path) found = found?.children.find(one => one.name === name)
  return found
}

export function children(parent: Element | undefined, name: string): readonly Element[] {
  return parent?.children.filter(one => one.name === name) ?? NOTHING
}

/** All of that name below the element, in document order, not those inside of another. */
export function descendants(parent: Element | undefined, name: string): Element[] {
  return parent?.children.flatMap(one => (one.name === name ? [one] : descendants(one, name))) ?? []
}

/** The `val` of a child, as in `<legendPos val="r"/>`. */
export function valueOf(parent: Element | undefined, ...path: string[]): string | undefined {
  return child(parent, ...path)?.attributes['val']
}

export function numberAttribute(element: Element | undefined, name: string): number | undefined {
  return numberOf(element?.attributes[name])
}

/** Undefined for anything but a finite number. */
export function numberOf(text: string | undefined): number | undefined {
  const number = text === undefined || text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(number) ? number : undefined
}

/** A whole number from 0 to `last`. */
export function indexOf(text: string | undefined, last = Number.MAX_SAFE_INTEGER): number | undefined {
  const number = numberOf(text)
  return number !== undefined && Number.isInteger(number) && number >= 0 && number <= last ? number : undefined
}

export function flagAttribute(element: Element | undefined, name: string, otherwise = false): boolean {
  return flagOf(element?.attributes[name], otherwise)
}

export function flagOf(text: string | undefined, otherwise = false): boolean {
  return text === undefined ? otherwise : ['1', 'true', 'on'].includes(text.trim().toLowerCase())
}

/** An element that is there switches something on, unless its `val` says otherwise. */
export function isOn(parent: Element | undefined, name: string): boolean {
  const element = child(parent, name)
  return element !== undefined && flagAttribute(element, 'val', true)
}

/** The text below the element, in document order. */
export function allText(element: Element | undefined): string {
  return element ? element.text + element.children.map(allText).join('') : ''
}

function elementOf(node: XNode): Element {
  const attributes: Record<string, string> = {}
  for (const [name, value] of Object.entries(attrsOf(node))) attributes[name.slice(Math.max(0, name.indexOf(':')))] = value
  const elements: Element[] = []
  let text = ''
  for (const one of childrenOf(node)) {
    if (one['#text'] !== undefined) text += one['#text']
    else if ('mc:AlternateContent' in one) elements.push(...chosenContent(one))
    else elements.push(elementOf(one))
  }
  return { name: localName(nameOf(node)!), attributes, children: elements, text, source: node }
}

/** The first choice is what the program that wrote the part shows. */
function chosenContent(alternatives: XNode): readonly Element[] {
  const [choice] = childrenOf(alternatives).filter(node => nameOf(node) !== undefined)
  return choice ? elementOf(choice).children : NOTHING
}
