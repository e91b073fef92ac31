// What a document says, as the program that printed it knows: the truth against which its PDF is read.

import {
  attrsOf,
  childrenOf,
  collectNodes,
  collectTopNodes,
  findChild,
  nameOf,
  xmlParser,
  type XNode,
} from '../../main/office-graphics/xml'

export interface PrintedText {
  /** In reading order, without those in tables, notes and boxes. */
  paragraphs: PrintedParagraph[]
  /** The texts of cells, table by table. */
  tables: string[][]
  notes: string[]
  /** The words of headers and footers. */
  running: string[]
}

export interface PrintedParagraph {
  text: string
  /** The level of a list item, from 0. */
  level?: number
}

/** Texts that stand beside the paragraph they belong to. */
const APART = ['draw:frame', 'draw:custom-shape', 'draw:g', 'office:annotation', 'text:note', 'text:ruby-text', 'text:tracked-changes']
/** Groups whose paragraphs follow each other like others. */
const GROUPS = [
  'text:section',
  'text:table-of-content',
  'text:index-body',
  'text:index-title',
  'text:alphabetical-index',
  'text:bibliography',
]
const HIDDEN = ['draw:object', 'draw:object-ole', 'presentation:notes', 'office:annotation', 'svg:title', 'svg:desc']
const LISTS = ['text:list', 'text:list-item', 'text:list-header']

/** Nor with the marks that only turn the direction of text: a PDF tells neither for certain. */
export function withoutSpace(text: string): string {
  return text.replaceAll(/[\s\u200B-\u200F\u202A-\u202E\u2060-\u2069]/g, '')
}

/** Takes flat OpenDocument markup. */
export function readPrintedText(content: string): PrintedText {
  const root = xmlParser.parse(content)
  const body = withoutObjects(childrenOf(collectNodes(root, 'office:body')[0] ?? {}))
  const slides = collectNodes(body, 'draw:page')
  const tables = collectTopNodes(body, 'table:table')
  return {
    paragraphs: slides.length > 0 ? slides.flatMap(paragraphsOfSlide) : paragraphsIn(body.flatMap(childrenOf)),
    tables: tables.map(table => collectNodes([table], 'table:table-cell').map(cellText).filter(Boolean)),
    notes: collectNodes(body, 'text:note')
      .filter(note => attrsOf(note)['text:note-class'] === 'footnote')
      .map(note => ownText(findChild(note, 'text:note-body') ?? {})),
    running: runningTexts(root),
  }
}

/** Charts hold tables, and slides notes, that no page shows. */
function withoutObjects(nodes: readonly XNode[]): XNode[] {
  return nodes
    .filter(node => !HIDDEN.includes(nameOf(node) ?? ''))
    .map(node => {
      const name = nameOf(node)
      return name === undefined ? node : { ...node, [name]: withoutObjects(childrenOf(node)) }
    })
}

/** The paragraphs of all its boxes, but for tables. */
function paragraphsOfSlide(slide: XNode): PrintedParagraph[] {
  return childrenOf(slide).flatMap(function texts(node): PrintedParagraph[] {
    const name = nameOf(node)
    if (name === 'table:table') return []
    return name === 'text:p' ? paragraphsIn([node]) : childrenOf(node).flatMap(texts)
  })
}

function paragraphsIn(nodes: readonly XNode[], level?: number): PrintedParagraph[] {
  return nodes.flatMap(node => {
    const name = nameOf(node)
    if (name === 'text:p' || name === 'text:h') {
      const text = ownText(node)
      return text === '' ? [] : [{ text, ...(level !== undefined && { level }) }]
    }
    if (name === 'text:list') return paragraphsIn(childrenOf(node), level === undefined ? 0 : level + 1)
    return GROUPS.includes(name ?? '') || LISTS.includes(name ?? '') ? paragraphsIn(childrenOf(node), level) : []
  })
}

function cellText(cell: XNode): string {
  return childrenOf(cell)
    .filter(child => nameOf(child) !== 'table:table')
    .map(ownText)
    .join('')
}

function runningTexts(root: XNode[]): string[] {
  return collectNodes(root, 'style:master-page').flatMap(style =>
    childrenOf(style)
      .filter(child => /^style:(?:header|footer)/.test(nameOf(child) ?? '') && attrsOf(child)['style:display'] !== 'false')
      .flatMap(child => paragraphsIn(childrenOf(child)).map(paragraph => paragraph.text)),
  )
}

/** Without white space, which a PDF does not tell for certain. */
function ownText(node: XNode): string {
  const name = nameOf(node)
  if (node['#text'] !== undefined) return withoutSpace(node['#text'])
  if (APART.includes(name ?? '')) return ''
  return childrenOf(node).map(ownText).join('')
}
