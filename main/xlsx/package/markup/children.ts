// The children of a part's root element, and where a new one belongs. The schemas fix the order of children, and a reader
// refuses a part that breaks it.

import { SpliceError, type Splice } from '../../../office-graphics/xml'
import { openTag } from './attributes'
import { ElementFinder, type MarkupElement } from './elements'

export interface MarkupRoot extends MarkupElement {
  children: readonly MarkupElement[]
}

const words = (text: string): string[] => text.trim().split(/\s+/)

export const WORKSHEET_ORDER = words(`
  sheetPr dimension sheetViews sheetFormatPr cols sheetData sheetCalcPr sheetProtection protectedRanges scenarios autoFilter
  sortState dataConsolidate customSheetViews mergeCells phoneticPr conditionalFormatting dataValidations hyperlinks printOptions
  pageMargins pageSetup headerFooter rowBreaks colBreaks customProperties cellWatches ignoredErrors smartTags drawing
  legacyDrawing legacyDrawingHF drawingHF picture oleObjects controls webPublishItems tableParts extLst
`)

export const WORKBOOK_ORDER = words(`
  fileVersion fileSharing workbookPr workbookProtection bookViews sheets functionGroups externalReferences definedNames calcPr
  oleSize customWorkbookViews pivotCaches smartTagPr smartTagTypes webPublishing fileRecoveryPr webPublishObjects extLst
`)

export const STYLESHEET_ORDER = words(`
  numFmts fonts fills borders cellStyleXfs cellXfs cellStyles dxfs tableStyles colors extLst
`)

/** The root of a part with its children, or undefined when the text has none. */
export function readRoot(xml: string): MarkupRoot | undefined {
  const finder = new ElementFinder(xml)
  const [root] = finder.children(0, xml.length)
  return root && { ...root, children: [...finder.children(root.contentFrom, root.contentTo)] }
}

/** Puts an element where the first child of its name stands, or where the order wants it. An empty text removes the child. */
export function putChild(root: MarkupRoot, order: readonly string[], name: string, element: string): Splice {
  const old = root.children.find(child => child.name === name)
  if (old) return { from: old.from, to: old.to, insert: element }
  const rank = order.indexOf(name)
  if (rank < 0) throw new SpliceError('unknown-child', name)
  // After the last child that comes earlier: a child that the order does not know, an extension, stays where it is.
  const earlier = root.children.findLast(child => order.indexOf(child.name) < rank && order.includes(child.name))
  const at = earlier?.to ?? root.contentFrom
  return { from: at, to: at, insert: element }
}

/** Puts text at the end of what an element holds. An empty element opens for it. */
export function appendContent(xml: string, element: MarkupElement, text: string): Splice {
  if (element.contentTo < element.to) return { from: element.contentTo, to: element.contentTo, insert: text }
  return { from: element.from, to: element.to, insert: `${openTag(xml.slice(element.from, element.to))}${text}</${element.name}>` }
}
