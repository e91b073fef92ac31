// What word processors and web pages copy, as text of the note: its headings, paragraphs, lists and tables where they stand.

import { isPasted, textOfCell, writeOutLists } from '../../clipboard'
import { writeMarks } from './pasted-marks'
import { escapeSigns, tableLines, writeFormulas, writePictures } from './pasted-table'

const BLOCKS =
  'p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, table, blockquote, pre, dl, dt, dd, section, article, header, footer, figure, figcaption, hr'
const HEADING = /^H([1-6])$/
/** An inner list begins behind the number of the outer one, and four blanks are enough for each. */
const INDENT = '    '

/**
 * Those of "5*3*2", "\\server\cases", "<Client>" and "_Client_", which the note would not show. Others read well without a mark before them.
 */
const LOST_SIGNS = /(?<=[\p{L}\p{N}])\*(?=[\p{L}\p{N}])|\\(?=[!-/:-@[-`{-~])|<(?=[\p{L}/!?])|(?<![\p{L}\p{N}_])_(?=[\p{L}\p{N}])/gu

interface Piece {
  source: string
  isItem: boolean
}

interface Place {
  /** How many lists there are around it. */
  depth: number
  /** The marker of the next words, the first of an item. */
  marker?: string
}

/**
 * Undefined for a single text without a form, picture, formula or signs of the note, and for code, whose lines and blanks count: plain text says
 * all of these.
 */
export function blocksSource(html: string): string | undefined {
  if (!/<(?:p|h[1-6]|li|table)[\s>]/i.test(html)) return undefined
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  if (body.querySelector('pre')) return undefined
  writeOutLists(body.ownerDocument)
  const pieces: Piece[] = []
  read(body, { depth: 0 }, pieces)
  const isPlain = !html.includes('data-formula') && !/!\[\]\(|\\</.test(pieces[0]?.source ?? '')
  if (pieces.length < 2 && isPlain) return undefined
  return pieces.map(({ source, isItem }, at) => (at === 0 ? '' : isItem && pieces[at - 1]!.isItem ? '\n' : '\n\n') + source).join('')
}

function read(parent: Element, place: Place, pieces: Piece[]): void {
  let line = parent.ownerDocument.createElement('div')
  const endLine = (): void => {
    const level = HEADING.exec(parent.closest('h1, h2, h3, h4, h5, h6')?.nodeName ?? '')?.[1]
    escapeSigns(line, LOST_SIGNS)
    writeFormulas(line)
    writeMarks(line, { isHeading: level !== undefined })
    writePictures(line)
    const words = textOfCell(line)
    line = parent.ownerDocument.createElement('div')
    if (words === '') return
    const { marker, depth } = place
    const indent = INDENT.repeat(Math.max(0, marker === undefined ? depth : depth - 1))
    const source = level
      ? `${'#'.repeat(Number(level))} ${words.replaceAll('\n', ' ')}`
      : (marker ?? '') + words.replaceAll('\n', `  \n${indent}`)
    pieces.push({ source: indent + source, isItem: marker !== undefined })
    delete place.marker
  }
  for (const node of parent.childNodes) {
    const element = node instanceof Element ? (node as HTMLElement) : undefined
    if (element && !isPasted(element)) continue
    if (!element || !(element.matches(BLOCKS) || element.querySelector(BLOCKS))) {
      line.append(node.cloneNode(true))
      continue
    }
    endLine()
    readBlock(element, place, pieces)
  }
  endLine()
}

function readBlock(element: HTMLElement, place: Place, pieces: Piece[]): void {
  const table = element.matches('table') ? tableLines(element as HTMLTableElement) : undefined
  if (table) pieces.push({ source: table, isItem: false })
  // An item without words of its own is no item of the note, and its list begins where it would.
  else if (element.matches('ul, ol')) readList(element, place.marker === undefined ? place.depth + 1 : place.depth, pieces)
  // The marker goes to the first words in the item, however deep they are.
  else read(element, place, pieces)
}

function readList(list: HTMLElement, depth: number, pieces: Piece[]): void {
  let number = Number.parseInt(list.getAttribute('start') ?? '1', 10) || 1
  let isBegun = false
  for (const child of list.children) {
    if (!child.matches('li')) {
      readBlock(child as HTMLElement, { depth: isBegun ? depth : depth - 1 }, pieces)
      continue
    }
    isBegun = true
    number = Number.parseInt(child.getAttribute('value') ?? '', 10) || number
    read(child, { depth, marker: list.matches('ol') ? `${number++}. ` : '- ' }, pieces)
  }
}
