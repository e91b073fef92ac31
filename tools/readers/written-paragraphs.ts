// The paragraphs of a text as its next editor finds them: what they are, and not only what they say. Takes flat OpenDocument markup.
// Lines that somebody broke by hand count as paragraphs, since nobody sees a difference.

import { attrsOf, childrenOf, collectNodes, findChild, nameOf, xmlParser, type XNode } from '../../main/office-graphics/xml'

export interface WrittenParagraph {
  text: string
  isHeading: boolean
  /** Of the document, which some programs call a heading and others don't. */
  isTitle: boolean
  /** All of it, as headings are that somebody made without a style. */
  isBold: boolean
  isJustified: boolean
  /** Begins a page by itself. */
  hasBreak: boolean
  /** The numbering by which it is counted, with its fellows. */
  numbering?: string
  isInTable: boolean
}

interface Style {
  parent?: string
  align?: string
  weight?: string
  break?: string
  hasPage: boolean
  class?: string
}

/**
 * In JavaScript `\s` matches this character too, so a text has to be split at it before its blanks
 * are drawn together.
 */
const LINE_BREAK = '\u2028'
/**
 * Content that is no part of the paragraph around it: `visit` skips it, `textOf` gives nothing for
 * it, and `isBold` lets it pass, so that a note doesn't spoil a bold line.
 */
const APART = ['office:annotation', 'text:note', 'text:tracked-changes', 'draw:frame', 'draw:custom-shape']

export function readWrittenParagraphs(content: string): WrittenParagraph[] {
  const root = xmlParser.parse(content)
  const styles = new Map(collectNodes(root, 'style:style').map(style => [attrsOf(style)['style:name']!, styleOf(style)]))
  // A style with bullets at some levels and numbers at others counts as numbered.
  const bullets = new Set(
    collectNodes(root, 'text:list-style')
      .filter(style => findChild(style, 'text:list-level-style-bullet') && !findChild(style, 'text:list-level-style-number'))
      .map(style => attrsOf(style)['style:name']!),
  )
  const found: WrittenParagraph[] = []
  let [lists, lastStyle] = [0, '']
  // The nearest style up the chain that sets an alignment decides; a name without a style gives
  // undefined.
  const alignOf = (name = ''): string | undefined => {
    const style = styles.get(name)
    return style?.align ?? (style?.parent === undefined ? undefined : alignOf(style.parent))
  }
  const weightOf = (name = ''): string | undefined => {
    const style = styles.get(name)
    return style?.weight ?? (style?.parent === undefined ? undefined : weightOf(style.parent))
  }
  // Text is judged by the nearest style around it that sets a weight, and blank text passes. A
  // bold paragraph with words in a span of weight normal fails, while a paragraph without any text
  // counts as bold.
  const isBold = (node: XNode, weight?: string): boolean => {
    const own = weightOf(attrsOf(node)['text:style-name']) ?? weight
    if (node['#text'] !== undefined) return weight === 'bold' || node['#text'].trim() === ''
    return APART.includes(nameOf(node) ?? '') || childrenOf(node).every(child => isBold(child, own))
  }
  const isTitle = (name = ''): boolean => {
    const style = styles.get(name)
    return style?.class === 'chapter' || (style?.parent !== undefined && isTitle(style.parent))
  }
  const visit = (nodes: readonly XNode[], place: { numbering?: string; isInTable: boolean }): void => {
    for (const node of nodes) {
      const name = nameOf(node) ?? ''
      if (APART.includes(name)) continue
      const attributes = attrsOf(node)
      if (name === 'text:p' || name === 'text:h') {
        const [text = '', ...others] = textOf(node)
          .split(LINE_BREAK)
          .map(line => line.replaceAll(/\s+/g, ' ').trim())
        const own = styles.get(attributes['text:style-name'] ?? '')
        const { numbering, isInTable } = place
        const look = {
          isHeading: name === 'text:h',
          isTitle: isTitle(attributes['text:style-name']),
          isBold: isBold(node),
          isJustified: alignOf(attributes['text:style-name']) === 'justify',
          isInTable,
        }
        // Unlike alignment and weight, a break is taken from the paragraph's own style and not
        // from its parents.
        const hasBreak = own?.break === 'page' || own?.hasPage === true
        found.push({ text, ...look, hasBreak, ...(numbering !== undefined && { numbering }) })
        // Only the first line keeps the break and the numbering, so an item that is broken by hand
        // is still counted once.
        found.push(...others.map(other => ({ text: other, ...look, hasBreak: false })))
      } else if (name === 'text:list') {
        const style = attributes['text:style-name'] ?? ''
        const isGoingOn =
          place.numbering !== undefined || attributes['text:continue-numbering'] === 'true' || attributes['text:continue-list']
        // Two separate lists of style L1 become "L1 1" and "L1 2", while a second one that
        // continues the numbering in the same style stays "L1 1". A change of style raises the
        // count even then, unless the list has `text:continue-list`.
        if (!isGoingOn || (style !== '' && style !== lastStyle && !attributes['text:continue-list'])) lists++
        if (style !== '') lastStyle = style
        // Inner lists keep the numbering of the outermost numbered one, and a bullet list passes
        // on what it was given. A list without a style goes by the last style read.
        visit(childrenOf(node), bullets.has(lastStyle) ? place : { ...place, numbering: place.numbering ?? `${lastStyle} ${lists}` })
      } else visit(childrenOf(node), { ...place, isInTable: place.isInTable || name === 'table:table' })
    }
  }
  visit(childrenOf(collectNodes(root, 'office:text')[0] ?? {}), { isInTable: false })
  // An empty paragraph stays if it begins a page, or that break would be lost.
  return found.filter(({ text, hasBreak }) => text !== '' || hasBreak)
}

/** With text boxes, notes, headers and footers. */
export function readWholeText(content: string): string {
  // Each `text:p` comes before the first `text:h`, so this is not the order of the document.
  // `textOf` leaves out what stands apart, whose paragraphs are collected by themselves and would
  // otherwise be doubled.
  const root = xmlParser.parse(content)
  return ['text:p', 'text:h'].flatMap(name => collectNodes(root, name).map(textOf)).join(' ')
}

function styleOf(style: XNode): Style {
  const [attributes, own] = [attrsOf(style), attrsOf(findChild(style, 'style:paragraph-properties') ?? {})]
  return {
    parent: attributes['style:parent-style-name'],
    align: own['fo:text-align'],
    weight: attrsOf(findChild(style, 'style:text-properties') ?? {})['fo:font-weight'],
    break: own['fo:break-before'],
    hasPage: Boolean(attributes['style:master-page-name']),
    class: attributes['style:class'],
  }
}

function textOf(node: XNode): string {
  const name = nameOf(node) ?? ''
  if (node['#text'] !== undefined) return node['#text']
  if (APART.includes(name)) return ''
  if (name === 'text:line-break') return LINE_BREAK
  return name === 'text:s' || name === 'text:tab' ? ' ' : childrenOf(node).map(textOf).join('')
}
