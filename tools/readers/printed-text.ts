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
  /** Of headers and footers. */
  running: string[]
}

export interface PrintedParagraph {
  text: string
  /** Of a list item, from 0. */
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
const LISTS = ['text:list', 'text:list-item', 'text:list-header']

/** Takes flat OpenDocument markup. */
export function readPrintedText(content: string): PrintedText {
  const root = xmlParser.parse(content)
  const body = collectNodes(root, 'office:body')[0] ?? {}
  const text = findChild(body, 'office:text') ?? findChild(body, 'office:presentation') ?? findChild(body, 'office:spreadsheet') ?? {}
  const tables = collectTopNodes([text], 'table:table')
  return {
    paragraphs: paragraphsIn(childrenOf(text)),
    tables: tables.map(table => collectNodes([table], 'table:table-cell').map(cellText).filter(Boolean)),
    notes: collectNodes([text], 'text:note')
      .filter(note => attrsOf(note)['text:note-class'] === 'footnote')
      .map(note => ownText(findChild(note, 'text:note-body') ?? {})),
    running: runningTexts(root),
  }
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
  if (node['#text'] !== undefined) return node['#text'].replaceAll(/\s/g, '')
  if (APART.includes(name ?? '')) return ''
  return childrenOf(node).map(ownText).join('')
}
