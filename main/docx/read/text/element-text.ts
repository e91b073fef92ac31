// Questions to XML that is kept as text.

import { findElements, rawAttr, startTags } from '../../../office-graphics/markup'

/** What stands between the tags of each outermost element of that name. */
export function elementContents(xml: string, name: string): string[] {
  return findElements(xml, name).map(({ contentFrom, contentTo }) => xml.slice(contentFrom, contentTo))
}

/** Takes out the outermost elements of that name, or those of them that `isUnwanted` picks. */
export function withoutElements(xml: string, name: string, isUnwanted: (element: string) => boolean = () => true): string {
  const found = findElements(xml, name).filter(({ from, to }) => isUnwanted(xml.slice(from, to)))
  if (found.length === 0) return xml
  let rest = ''
  let at = 0
  for (const { from, to } of found) {
    rest += xml.slice(at, from)
    at = to
  }
  return rest + xml.slice(at)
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
