// Tracked changes accepted or rejected in XML as the file has it. Paragraphs, cells and rows stay, so that the places of others still
// count: whoever shows the document takes out those that are gone.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { childEntries, scan, type ElementEntry } from '../../markup/elements'
import { renameElement } from '../../parts/revisions'

const RECORDS = ['w:ins', 'w:del', 'w:moveFrom', 'w:moveTo']
const GONE = { accepted: ['w:del', 'w:moveFrom'], rejected: ['w:ins', 'w:moveTo'] }
const MARKS = /^w:(?:move(?:From|To)Range(?:Start|End)|cellIns|cellDel|cellMerge)$/
/** An element with the properties that its parent had before. */
const OLD_PROPERTIES = /^w:\w+Change$/
/** Of these the old properties do not tell. */
const WITHOUT_HISTORY: Record<string, string[]> = {
  'w:pPr': ['w:rPr', 'w:sectPr'],
  'w:sectPr': ['w:headerReference', 'w:footerReference'],
  'w:trPr': RECORDS,
}
const LIVE_NAMES: Record<string, string> = { 'w:delText': 'w:t', 'w:delInstrText': 'w:instrText' }

export function settleRevisions(xml: string, isAccepted: boolean): string {
  if (!/<w:(?:ins|del|move|cellIns|cellDel|cellMerge|\w+Change)/.test(xml)) return xml
  const gone = GONE[isAccepted ? 'accepted' : 'rejected']
  const entries = scan(xml, true)
  const splices: Splice[] = []
  let done = 0
  const replace = (from: number, to: number, insert = ''): void => {
    splices.push({ from, to, insert })
    done = to
  }
  entries.forEach((entry, index) => {
    const { name, start, openEnd, closeStart, end } = entry
    if (start < done || !entry.complete) return
    const children = childEntries(entries, entry)
    const old = isAccepted ? undefined : children.find(child => OLD_PROPERTIES.test(child.name) && child.name === `${name}Change`)
    if (MARKS.test(name) || OLD_PROPERTIES.test(name)) replace(start, end)
    else if (old) replace(openEnd, closeStart, oldProperties(xml, entries, entry, old))
    else if (RECORDS.includes(name)) {
      // Without content it is the mark of a paragraph or a row.
      if (closeStart === end || (gone.includes(name) && !holdsParagraphs(entries, index))) replace(start, end)
      else splices.push({ from: start, to: openEnd, insert: '' }, { from: closeStart, to: end, insert: '' })
    } else if (LIVE_NAMES[name]) splices.push(...renameElement(entry, LIVE_NAMES[name]))
  })
  return applySplices(xml, splices)
}

function oldProperties(xml: string, entries: readonly ElementEntry[], parent: ElementEntry, change: ElementEntry): string {
  const textOf = ({ start, end }: ElementEntry): string => xml.slice(start, end)
  const kept = childEntries(entries, parent).filter(child => WITHOUT_HISTORY[parent.name]?.includes(child.name))
  const [old] = childEntries(entries, change)
  const before = old ? xml.slice(old.openEnd, old.closeStart) : ''
  const rest = kept.map(textOf).join('')
  return settleRevisions(parent.name === 'w:sectPr' ? rest + before : before + rest, false)
}

function holdsParagraphs(entries: readonly ElementEntry[], index: number): boolean {
  const { end } = entries[index]!
  for (let at = index + 1; at < entries.length && entries[at]!.start < end; at++) if (entries[at]!.name === 'w:p') return true
  return false
}
