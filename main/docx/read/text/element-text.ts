// Questions to XML that is kept as text.

import { findElements, rawAttr, startTags } from '../../../office-graphics/markup'

/** What stands between the tags of each outermost element of that name. */
export function elementContents(xml: string, name: string): string[] {
  return findElements(xml, name).map(({ contentFrom, contentTo }) => xml.slice(contentFrom, contentTo))
}

/** Where the paragraph around an offset begins; the offset itself when none does. */
export function paragraphStart(xml: string, from: number): number {
  for (let at = xml.lastIndexOf('<w:p', from); at >= 0; at = at > 0 ? xml.lastIndexOf('<w:p', at - 1) : -1) {
    if (/[\s>]/.test(xml[at + 4]!)) return at
  }
  return from
}

export function hasPageBreak(xml: string): boolean {
  return startTags(xml, 'w:br').some(tag => rawAttr(tag, 'w:type') === 'page')
}
