// How tables and pages looked before somebody changed that while changes were tracked.

import { childEntries, listElements } from '../../office-graphics/markup'
import { applySplices, type Splice } from '../../office-graphics/xml'
import { tableOf } from '../model'

const CHANGED = /<w:(?:tbl\w+|tr|tc|sect)(?:Pr|Grid|PrEx)?Change[\s>]/

/** Properties of which a change tells, with the children that it says nothing of. */
const LOOKS = tableOf<readonly string[]>({
  'w:tblPr': [],
  'w:tblPrEx': [],
  'w:tblGrid': [],
  'w:trPr': ['w:ins', 'w:del'],
  'w:tcPr': ['w:cellIns', 'w:cellDel', 'w:cellMerge'],
  'w:sectPr': ['w:headerReference', 'w:footerReference'],
})

/** The same text, rows and cells with their old looks; nothing where no look was changed. */
export function withOldLooks(xml: string): string | undefined {
  if (!CHANGED.test(xml)) return undefined
  const entries = listElements(xml, true)
  const splices = entries.flatMap((entry): Splice[] => {
    const kept = LOOKS[entry.name]
    const children = childEntries(entries, entry)
    const change = kept && entry.complete && children.find(({ name }) => name === `${entry.name}Change`)
    if (!change) return []
    const [old] = childEntries(entries, change)
    const rest = children.filter(({ name }) => kept.includes(name)).map(({ from, to }) => xml.slice(from, to))
    return [
      { from: entry.contentFrom, to: entry.contentTo, insert: rest.join('') + (old ? xml.slice(old.contentFrom, old.contentTo) : '') },
    ]
  })
  return splices.length > 0 ? applySplices(xml, splices) : undefined
}
