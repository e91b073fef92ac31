// Where another program begins new pages because one is full, as it tells in flat OpenDocument markup.

import { collectNodes, nameOf, childrenOf, xmlParser, type XNode } from '../../main/office-graphics/xml'

/** Texts that stand beside the paragraph they belong to, or nowhere. */
const APART = [
  'draw:frame',
  'draw:custom-shape',
  'draw:g',
  'draw:line',
  'office:annotation',
  'text:note',
  'text:ruby-text',
  'text:tracked-changes',
]

export interface PageStarts {
  /** The letters of the text, without space. */
  letters: string
  /** How many of them stand before each page. */
  starts: number[]
}

export function readPageStarts(content: string): PageStarts {
  const pieces: string[] = []
  const starts: number[] = []
  let length = 0
  const visit = (node: XNode): void => {
    const name = nameOf(node)
    if (node['#text'] !== undefined) {
      const letters = node['#text'].replaceAll(/[\s\u00ad]/g, '')
      pieces.push(letters)
      length += letters.length
    } else if (name === 'text:soft-page-break') starts.push(length)
    else if (!APART.includes(name ?? '')) childrenOf(node).forEach(visit)
  }
  collectNodes(xmlParser.parse(content), 'office:text').forEach(visit)
  return { letters: pieces.join(''), starts }
}
