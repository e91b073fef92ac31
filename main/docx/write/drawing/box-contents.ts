// The text of boxes in their drawings. Most drawings come twice, the second time in an older form for readers that do not know the new
// one: both say the same.

import { elementsOf, findElements, type MarkupElement } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'

const CONTENT = 'w:txbxContent'

/** The paragraphs of each box, in the order of `txbxIndex`. */
export function boxParagraphs(xml: string): string[][] {
  return contentsOf(xml).map(([{ contentFrom, contentTo }]) => elementsOf(xml.slice(contentFrom, contentTo), 'w:p'))
}

/** By the same places. A box is never without a paragraph. */
export function withBoxContents(xml: string, contents: ReadonlyMap<number, string>): string {
  const splices = contentsOf(xml).flatMap((copies, index) => {
    const insert = contents.get(index)
    return insert === undefined ? [] : copies.map(({ contentFrom: from, contentTo: to }) => ({ from, to, insert: insert || '<w:p/>' }))
  })
  return applySplices(xml, splices)
}

/** For each box its content, and the copy for older readers. Those of drawings come first, as they are read. */
function contentsOf(xml: string): [MarkupElement, ...MarkupElement[]][] {
  const all = findElements(xml, CONTENT)
  const isIn = (elements: readonly MarkupElement[], { from }: MarkupElement): boolean =>
    elements.some(one => from > one.from && from < one.to)
  const older = findElements(xml, 'mc:Fallback')
  const drawings = findElements(xml, 'w:drawing')
  const choices = findElements(xml, 'mc:AlternateContent')
  const own = all.filter(content => !isIn(older, content))
  const sorted = [...own.filter(content => isIn(drawings, content)), ...own.filter(content => !isIn(drawings, content))]
  return sorted.map(content => {
    const around = choices.filter(choice => isIn([choice], content))
    const beside = (list: readonly MarkupElement[]): MarkupElement[] => list.filter(one => isIn(around, one))
    const copy = beside(all.filter(one => isIn(older, one)))[beside(own).indexOf(content)]
    return copy ? [content, copy] : [content]
  })
}
