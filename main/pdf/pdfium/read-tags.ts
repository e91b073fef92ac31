// What a tagged document itself says of its text: which letters are one paragraph, a heading, an item of a list or a cell of a table.

import { FPDF_PAGEOBJ_TEXT } from './constants'
import { readUtf16 } from './memory'
import type { Pdfium } from './module'
import { topObjects } from './objects'

/** A paragraph each. Of other elements, such as a division, nobody knows how many paragraphs they hold. */
const PARAGRAPHS = /^(?:P|H[1-6]?|Title|LI|LBody|Caption|TOCI|BlockQuote|Note|FENote|T[DH])$/
const CELL = /^T[DH]$/
const HEADING = /^H([1-6])$/
/** Parts of a paragraph. */
const INLINE = /^(?:Span|Link|Quote|Reference|BibEntry|Code|Annot|NonStruct|Em|Strong|Sub)$/
/** For each page PDFium looks at all elements of the document. */
const MOST_PAGES = 1000
/** Spans within spans. */
const MOST_DEPTH = 8

/** What a tagged document says of a text. Letters with the same record are one paragraph. */
export interface TextTag {
  /** From 1, of a heading. */
  headingLevel?: number
  /** The text is an item of a list, with or without fellows. */
  isItem?: true
  /** The text begins on a page before. */
  isContinued?: true
}

/** Where a tagged document says that a text stands in a table. Letters with the same record are one cell. */
export interface CellTag {
  table: TableTag
  row: number
  column: number
}

/** Tables of the page, each with a record of its own. */
export interface TableTag {
  /** How many cells each row has, with or without text. */
  cellCounts: number[]
  /** Such tables arrange pages. */
  holdsTables?: true
}

export interface Tags {
  tag?: TextTag
  cell?: CellTag
}

/** What holds an element. */
interface Around extends Tags {
  isInItem?: boolean
  table?: TableTag
  /** The element's place among its siblings. */
  at: number
}

/** By PDFium's handles of the page's text objects. Nothing of a document without tags. */
export function readTags(pdfium: Pdfium, doc: number, page: number): ReadonlyMap<number, Tags> {
  const tree = pdfium.FPDF_GetPageCount(doc) > MOST_PAGES ? 0 : pdfium.FPDF_StructTree_GetForPage(page)
  if (tree === 0) return new Map()
  try {
    const tags = tagsByContent(pdfium, tree)
    if (tags.size === 0) return new Map()
    return new Map(
      topObjects(pdfium, page).flatMap(object => {
        const isText = pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_TEXT
        const tag = isText && tags.get(pdfium.FPDFPageObj_GetMarkedContentID(object))
        return tag ? [[object, tag] as const] : []
      }),
    )
  } finally {
    pdfium.FPDF_StructTree_Close(tree)
  }
}

/** By the numbers that the page gives to pieces of its content. */
function tagsByContent(pdfium: Pdfium, tree: number): Map<number, Tags> {
  const tags = new Map<number, Tags>()
  // In a damaged file elements may hold each other.
  const seen = new Set<number>()
  const visit = (element: number, around: Around): void => {
    if (element === 0 || seen.has(element)) return
    seen.add(element)
    const type = typeOf(pdfium, element)
    const isInItem = around.isInItem || type === 'LI'
    const tag = INLINE.test(type) ? around.tag : tagOf(pdfium, element, type, isInItem)
    const { table, cell } = placeOf(pdfium, element, type, around)
    for (let at = 0; at < pdfium.FPDF_StructElement_CountChildren(element); at++) {
      const child = pdfium.FPDF_StructElement_GetChildAtIndex(element, at)
      const content = child === 0 && (tag || cell) ? pdfium.FPDF_StructElement_GetChildMarkedContentID(element, at) : -1
      if (content >= 0) tags.set(content, { tag, cell })
      visit(child, { tag, isInItem, table, cell, at })
    }
  }
  for (let at = 0; at < pdfium.FPDF_StructTree_CountChildren(tree); at++) visit(pdfium.FPDF_StructTree_GetChildAtIndex(tree, at), { at })
  return tags
}

/** PDFium gives nothing for cells without text, so they are told by the places of the others. */
function placeOf(pdfium: Pdfium, element: number, type: string, { table, cell, at }: Around): Pick<Around, 'table' | 'cell'> {
  if (type === 'Table') {
    if (table) table.holdsTables = true
    return { table: { cellCounts: [] } }
  }
  if (type === 'TR') table?.cellCounts.push(pdfium.FPDF_StructElement_CountChildren(element))
  const isCell = table !== undefined && table.cellCounts.length > 0 && CELL.test(type)
  return isCell ? { table, cell: { table, row: table.cellCounts.length - 1, column: at } } : { table, cell }
}

function typeOf(pdfium: Pdfium, element: number): string {
  return readUtf16(pdfium, (buffer, size) => pdfium.FPDF_StructElement_GetType(element, buffer, size))
}

function tagOf(pdfium: Pdfium, element: number, type: string, isItem: boolean): TextTag | undefined {
  if (!PARAGRAPHS.test(type)) return undefined
  const level = HEADING.exec(type)?.[1]
  return {
    ...(isItem && { isItem }),
    ...(level && { headingLevel: Number(level) }),
    ...(isContinued(pdfium, element) && { isContinued: true }),
  }
}

/** PDFium gives nothing for what stands on another page, nor for the area of a link. */
function isContinued(pdfium: Pdfium, element: number, depth = 0): boolean {
  if (pdfium.FPDF_StructElement_CountChildren(element) <= 0) return false
  const first = pdfium.FPDF_StructElement_GetChildAtIndex(element, 0)
  if (first === 0) return pdfium.FPDF_StructElement_GetChildMarkedContentID(element, 0) < 0
  return depth < MOST_DEPTH && typeOf(pdfium, first) !== 'Link' && isContinued(pdfium, first, depth + 1)
}
