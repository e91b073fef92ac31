// A tagged document tells in words of its own what its pages show: what letters mean, and what is on a picture. Readers speak and copy
// these words, so they go with what they tell of.

import { PDFArray, PDFDict, PDFName, PDFNumber, type PDFDocument, type PDFObject } from '@pdfme/pdf-lib'

/** `number`: of a piece of the page's drawing. What lies on the page has none. */
type IsChanged = (page: PDFObject, number: number | undefined) => boolean

interface Element {
  dict: PDFDict
  parent?: Element
  /** How many pieces of pages belong to it and to those below it. */
  changed: number
  left: number
}

const KIDS = PDFName.of('K')
const PAGE = PDFName.of('Pg')
const NUMBER = PDFName.of('MCID')
const OBJECT = PDFName.of('Obj')
const LETTERS = PDFName.of('ActualText')
/** A description, what an abbreviation means, and a title. */
const DESCRIPTIONS = ['Alt', 'E', 'T'].map(name => PDFName.of(name))

/** A table is still described when one of its cells has changed, but nobody may read what stood there. */
export function forgetWordsOf(doc: PDFDocument, isChanged: IsChanged): void {
  const root = doc.catalog.lookup(PDFName.of('StructTreeRoot'))
  if (!(root instanceof PDFDict)) return
  for (const { dict, parent, changed, left } of elementsBelow(root, isChanged).toReversed()) {
    if (parent) {
      parent.changed += changed
      parent.left += left
    }
    if (changed > 0) dict.delete(LETTERS)
    if (changed > 0 && left === 0) for (const name of DESCRIPTIONS) dict.delete(name)
  }
}

/** Each comes after the one that it belongs to. */
function elementsBelow(root: PDFDict, isChanged: IsChanged): Element[] {
  const elements: Element[] = [{ dict: root, changed: 0, left: 0 }]
  const seen = new Set([root])
  // More are added meanwhile.
  for (const element of elements) {
    for (const kid of kidsOf(element.dict)) {
      const piece = pieceOf(kid, element.dict)
      if (piece) element[isChanged(piece.page, piece.number) ? 'changed' : 'left']++
      else if (kid instanceof PDFDict && !seen.has(kid)) {
        seen.add(kid)
        elements.push({ dict: kid, parent: element, changed: 0, left: 0 })
      }
    }
  }
  return elements
}

function kidsOf(element: PDFDict): (PDFObject | undefined)[] {
  const kids = element.lookup(KIDS)
  return kids instanceof PDFArray ? kids.asArray().map(kid => element.context.lookup(kid)) : [kids]
}

/** A piece of a page's drawing, or something that lies on it, which has no number; nothing for another element. */
function pieceOf(kid: PDFObject | undefined, element: PDFDict): { page: PDFObject; number?: number } | undefined {
  const own = element.get(PAGE)
  if (!kid) return own && { page: own }
  if (kid instanceof PDFNumber) return own && { page: own, number: kid.asNumber() }
  if (!(kid instanceof PDFDict)) return undefined
  const number = kid.lookup(NUMBER)
  const page = kid.get(PAGE) ?? own
  if (!page || (!(number instanceof PDFNumber) && !kid.has(OBJECT))) return undefined
  return { page, ...(number instanceof PDFNumber && { number: number.asNumber() }) }
}
