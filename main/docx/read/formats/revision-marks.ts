// Who changed something under change tracking, and when, as the elements of a tracked change say it.

import { attrsOf, childrenOf, findChild, nameOf, type XNode } from '../../../office-graphics/xml'
import { present, type RevisionRecord } from '../../model'
import { RECORDS_OF, cellMarkRecord } from '../../parts/paragraph-mark'
import { filled } from './property-values'

export function rowRevisionOf(trPr: XNode): RevisionRecord | null {
  return changeAmong(trPr) ?? null
}

/** The change of a row, or of a paragraph's mark. */
export function changeAmong(properties: XNode): RevisionRecord | undefined {
  const [ins, del] = [RECORDS_OF.ins, RECORDS_OF.del].map(names =>
    childrenOf(properties).find(child => names.includes(nameOf(child) ?? '')),
  )
  return cellMarkRecord(ins && revisionInfoOf(ins), del && revisionInfoOf(del))
}

/** The first child that stands for a tracked change, by the kinds given for their names. */
export function revisionAmong(properties: XNode, kinds: Record<string, RevisionRecord['kind']>): RevisionRecord | undefined {
  for (const name in kinds) {
    const mark = findChild(properties, name)
    if (mark) return { kind: kinds[name]!, ...revisionInfoOf(mark) }
  }
  return undefined
}

export function revisionInfoOf(mark: XNode): Omit<RevisionRecord, 'kind'> {
  const attributes = attrsOf(mark)
  return present({ author: attributes['w:author'] ?? '', date: filled(attributes['w:date']), id: filled(attributes['w:id']) })
}
