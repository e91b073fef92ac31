// XML text to a tree that keeps the order of elements and texts, in one pass over the text with a stack of its own.

import { CodedError } from '../../../common'
import { decodeXmlEntities } from './escape'
import type { XAttributes, XNode } from './tree'

export class XmlError extends CodedError<'malformed' | 'too-deep'> {}

export interface XmlParser {
  /** The top-level nodes: the root, with the declaration and processing instructions before it. */
  parse(xml: string): XNode[]
}

/** Names, values and texts stay as written, but for entities; comments go; names keep their prefixes. */
export const xmlParser: XmlParser = { parse: xml => parse(xml, 1_000) }

/** For whole tables, which may nest deeply. Whoever walks this tree must not call itself once for each level. */
export const deepXmlParser: XmlParser = { parse: xml => parse(xml, 100_000) }

const SPACE = /\s*/y
const NAME = /[^\s/>=<"']+/y
const ATTRIBUTE = /\s*([^\s/>=<"']+)\s*=\s*(?:"([^"]*)"|'([^']*)')/y

function parse(xml: string, maxDepth: number): XNode[] {
  const top: XNode[] = []
  const names: string[] = []
  const lists: XNode[][] = [top]
  let children = top
  let at = xml.charCodeAt(0) === 0xfeff ? 1 : 0

  while (at < xml.length) {
    const tag = xml.indexOf('<', at)
    const textEnd = tag < 0 ? xml.length : tag
    if (textEnd > at) {
      if (names.length > 0) addText(children, decodeXmlEntities(xml.slice(at, textEnd)))
      else if (xml.slice(at, textEnd).trim()) throw malformed('text outside the root', at)
    }
    if (tag < 0) break

    const next = xml.charCodeAt(tag + 1)
    if (next === 47 /* / */) {
      const end = endOf(xml, '>', tag)
      const name = names.pop()
      if (name === undefined || xml.slice(tag + 2, end).trimEnd() !== name) throw malformed('crossed tags', tag)
      lists.pop()
      children = lists.at(-1)!
      at = end + 1
    } else if (next === 33 /* ! */) {
      if (xml.startsWith('<!--', tag)) at = endOf(xml, '-->', tag + 4) + 3
      else if (xml.startsWith('<![CDATA[', tag)) {
        const end = endOf(xml, ']]>', tag + 9)
        addText(children, xml.slice(tag + 9, end))
        at = end + 3
      } else at = endOfDocumentType(xml, tag)
    } else if (next === 63 /* ? */) {
      const end = endOf(xml, '?>', tag)
      const { name, attributes } = readTag(xml.slice(0, end), tag + 1)
      children.push(element(name, [], attributes))
      at = end + 2
    } else {
      const { name, attributes, end, isEmpty } = readTag(xml, tag + 1)
      const own: XNode[] = []
      children.push(element(name, own, attributes))
      if (!isEmpty) {
        if (names.length >= maxDepth) throw new XmlError('too-deep', `more than ${maxDepth} nested elements`)
        names.push(name)
        lists.push(own)
        children = own
      }
      at = end
    }
  }
  if (names.length > 0) throw malformed(`unclosed ${names.at(-1)}`, xml.length)
  if (top.every(node => isInstruction(node))) throw malformed('no root element', 0)
  return top
}

function addText(siblings: XNode[], text: string): void {
  const last = siblings.at(-1)
  // A comment or a CDATA section in the middle does not cut a text in two.
  if (last?.['#text'] !== undefined) last['#text'] += text
  else if (text) siblings.push({ '#text': text })
}

interface Tag {
  name: string
  attributes: XAttributes | undefined
  end: number
  isEmpty: boolean
}

/** Reads from the name on. A processing instruction is read alike, from a text that ends before its "?>". */
function readTag(xml: string, from: number): Tag {
  NAME.lastIndex = from
  if (!NAME.test(xml)) throw malformed('a tag without a name', from)
  let at = NAME.lastIndex
  const name = xml.slice(from, at)
  let attributes: XAttributes | undefined
  for (;;) {
    const code = xml.charCodeAt(at)
    if (code === 62 /* > */) return { name, attributes, end: at + 1, isEmpty: false }
    if (code === 47 /* / */ && xml.charCodeAt(at + 1) === 62) return { name, attributes, end: at + 2, isEmpty: true }
    ATTRIBUTE.lastIndex = at
    const found = ATTRIBUTE.exec(xml)
    if (found) {
      attributes ??= {}
      attributes[found[1]!] = decodeXmlEntities(found[2] ?? found[3]!)
      at = ATTRIBUTE.lastIndex
      continue
    }
    SPACE.lastIndex = at
    SPACE.test(xml)
    const blankEnd = SPACE.lastIndex
    if (name.startsWith('?')) return { name, attributes, end: xml.length, isEmpty: true }
    if (blankEnd === at) throw malformed(`a broken tag ${name}`, at)
    at = blankEnd
  }
}

function element(name: string, children: XNode[], attributes: XAttributes | undefined): XNode {
  // A computed name in a literal is several times slower, but this one name can only be set there.
  if (name === '__proto__') return { [name]: children, ...(attributes && { ':@': attributes }) }
  const node: XNode = {}
  node[name] = children
  if (attributes) node[':@'] = attributes
  return node
}

function isInstruction(node: XNode): boolean {
  for (const name in node) return name.startsWith('?')
  return true
}

function endOf(xml: string, mark: string, from: number): number {
  const end = xml.indexOf(mark, from)
  if (end < 0) throw malformed(`no ${mark}`, from)
  return end
}

/** A document type may hold declarations in brackets; its entities are never expanded. */
function endOfDocumentType(xml: string, from: number): number {
  const bracket = xml.indexOf('[', from)
  const close = endOf(xml, '>', from)
  return bracket < 0 || bracket > close ? close + 1 : endOf(xml, '>', endOf(xml, ']', bracket)) + 1
}

function malformed(what: string, at: number): XmlError {
  return new XmlError('malformed', `${what} at ${at}`)
}
