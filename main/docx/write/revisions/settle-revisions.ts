// Tracked changes accepted or rejected in XML as the file has it. Paragraphs, cells and rows stay, so that the places of others still
// count: whoever shows the document takes out those that are gone.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { childEntries, editChild, listElements, rawAttr, type ElementEntry } from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'
import { tableOf } from '../../model'
import { RECORDS_OF } from '../../parts/paragraph-mark'
import { reviveText } from '../../parts/revisions'
import { TCPR_ORDER } from '../table/table'

const RECORDS = Object.values(RECORDS_OF).flat()
const MARKS = /^w:(?:(?:move(?:From|To)|customXml(?:Ins|Del|MoveFrom|MoveTo))Range(?:Start|End)|cellIns|cellDel)$/
/** An element with the properties that its parent had before. */
const OLD_PROPERTIES = /^w:\w+Change$/
/** What the old properties do not tell of. */
const WITHOUT_HISTORY = tableOf({
  'w:pPr': ['w:rPr', 'w:sectPr'],
  'w:sectPr': ['w:headerReference', 'w:footerReference'],
  'w:trPr': RECORDS,
})

export function settleRevisions(xml: string, isAccepted: boolean): string {
  if (!/<w:(?:ins|del|move|customXml(?:Ins|Del|Move)|cellIns|cellDel|cellMerge|\w+Change)/.test(xml)) return xml
  const gone = RECORDS_OF[isAccepted ? 'del' : 'ins']
  const entries = listElements(xml, true)
  const splices: Splice[] = []
  let done = 0
  const replace = (from: number, to: number, insert = ''): void => {
    splices.push({ from, to, insert })
    done = to
  }
  entries.forEach((entry, index) => {
    const { name, from, contentFrom, contentTo, to } = entry
    if (from < done || !entry.complete) return
    const children = childEntries(entries, entry)
    const old = isAccepted ? undefined : children.find(child => OLD_PROPERTIES.test(child.name) && child.name === `${name}Change`)
    const merge = children.find(child => child.name === 'w:cellMerge')
    if (merge) {
      const tcPr = withPlainMerge(xml.slice(from, to), xml.slice(merge.from, merge.to), isAccepted)
      replace(from, to, settleRevisions(tcPr, isAccepted))
    } else if (MARKS.test(name) || OLD_PROPERTIES.test(name)) replace(from, to)
    else if (old) replace(contentFrom, contentTo, oldProperties(xml, entries, entry, old))
    else if (RECORDS.includes(name)) {
      // Without content it is the mark of a paragraph or a row.
      if (contentTo === to || (gone.includes(name) && !holdsParagraphs(entries, index))) replace(from, to)
      else splices.push({ from, to: contentFrom, insert: '' }, { from: contentTo, to, insert: '' })
    } else splices.push(...reviveText(entry))
  })
  return applySplices(xml, splices)
}

/** What was deleted is text again; all other changes stay. */
export function rejectDeletions(xml: string): string {
  const entries = listElements(xml, true)
  const splices = entries.flatMap(entry => {
    const { name, from, contentFrom, contentTo, to } = entry
    if (!RECORDS_OF.del.includes(name)) return reviveText(entry)
    const startTag = { from, to: contentFrom, insert: '' }
    return contentTo === to ? [startTag] : [startTag, { from: contentTo, to, insert: '' }]
  })
  return applySplices(xml, splices)
}

/** How a cell is merged with those around it stands in the record of the change while that is not decided. */
function withPlainMerge(tcPr: string, record: string, isAccepted: boolean): string {
  const merge = rawAttr(record, isAccepted ? 'w:vMerge' : 'w:vMergeOrig')
  const plain = editChild(tcPr, TCPR_ORDER, 'w:cellMerge', () => undefined)
  return editChild(plain, TCPR_ORDER, 'w:vMerge', () => merge && valued('w:vMerge', merge === 'rest' ? 'restart' : 'continue'))
}

function oldProperties(xml: string, entries: readonly ElementEntry[], parent: ElementEntry, change: ElementEntry): string {
  const textOf = ({ from, to }: ElementEntry): string => xml.slice(from, to)
  const kept = childEntries(entries, parent).filter(child => WITHOUT_HISTORY[parent.name]?.includes(child.name))
  const [old] = childEntries(entries, change)
  const before = old ? xml.slice(old.contentFrom, old.contentTo) : ''
  const rest = kept.map(textOf).join('')
  return settleRevisions(parent.name === 'w:sectPr' ? rest + before : before + rest, false)
}

function holdsParagraphs(entries: readonly ElementEntry[], index: number): boolean {
  const { to } = entries[index]!
  for (let at = index + 1; at < entries.length && entries[at]!.from < to; at++) if (entries[at]!.name === 'w:p') return true
  return false
}
