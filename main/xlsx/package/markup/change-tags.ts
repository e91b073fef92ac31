// The start tags of all elements of one name, changed in one pass.

import { ElementFinder } from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'

export function changeTags(xml: string, name: string, change: (tag: string) => string): string {
  const splices = Array.from(new ElementFinder(xml).all(name)).flatMap(({ from, contentFrom }): Splice[] => {
    const tag = xml.slice(from, contentFrom)
    const changed = change(tag)
    return changed === tag ? [] : [{ from, to: contentFrom, insert: changed }]
  })
  return applySplices(xml, splices)
}
