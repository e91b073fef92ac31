// Tracked changes of paragraph marks: the `w:ins` or `w:del` in the `w:rPr` of a `w:pPr`, which says that the paragraph as such
// was inserted or deleted.

import type { DocRun, RevisionInfo, RevisionRecord } from '../model'
import { childEntries, element, listElements, openTag, type Attributes } from '../../office-graphics/markup'

/** Undefined leaves the mark alone, null takes every record off it, `drop` those of one kind; a record replaces its own kind. */
export type MarkChange = undefined | null | { drop: RevisionRecord['kind'] } | RevisionRecord

/** Moved text counts as deleted where it was and as inserted where it is. */
export const RECORDS_OF = { ins: ['w:ins', 'w:moveTo'], del: ['w:del', 'w:moveFrom'] }

const AFTER_MARK_RPR = ['w:sectPr', 'w:pPrChange']

/** Shared by all saves of the process. Ids below are left to other writers, so that ours can be told in a file. */
let nextRevisionId = 9601

/** Takes and gives a `w:pPr` as text, empty when there is none. All but the mark's records stays as written. */
export function withParagraphMarkRevision(pPr: string, change: MarkChange): string {
  if (change === undefined) return pPr
  if (change && 'kind' in change && change.insertion) return singleChanges(change).reduce(withParagraphMarkRevision, pPr)
  const text = pPr === '' ? '<w:pPr></w:pPr>' : pPr.endsWith('/>') && listElements(pPr).length === 1 ? `${openTag(pPr)}</w:pPr>` : pPr
  const entries = listElements(text)
  const root = entries[0]
  if (root?.name !== 'w:pPr') return pPr
  const children = childEntries(entries, root)
  const markRPr = children.find(child => child.name === 'w:rPr')
  const record = change && 'kind' in change ? change : undefined
  if (!markRPr) {
    if (!record) return pPr
    const at = children.find(child => AFTER_MARK_RPR.includes(child.name))?.from ?? root.contentTo
    return `${text.slice(0, at)}<w:rPr>${paragraphMarkRecordXml(record)}</w:rPr>${text.slice(at)}`
  }
  const replaced = change === null ? Object.values(RECORDS_OF).flat() : RECORDS_OF['drop' in change ? change.drop : change.kind]
  const staying = childEntries(entries, markRPr).filter(child => !replaced.includes(child.name))
  const pieces = staying.map(child => text.slice(child.from, child.to))
  if (record) {
    const at = staying.findIndex(child => record.kind === 'ins' || child.name !== 'w:ins')
    pieces.splice(at < 0 ? pieces.length : at, 0, paragraphMarkRecordXml(record))
  }
  const rPr = pieces.length > 0 ? `<w:rPr>${pieces.join('')}</w:rPr>` : ''
  const result = text.slice(0, markRPr.from) + rPr + text.slice(markRPr.to)
  return result === '<w:pPr></w:pPr>' ? '' : result
}

/** What every element of a tracked change says. Ids need only be there: duplicates are renumbered when the package is finished. */
export function changeAttributes(change: { author?: string; date?: string }, id: string | number): Attributes {
  return { 'w:id': id, 'w:author': change.author ?? '', 'w:date': change.date || undefined }
}

function paragraphMarkRecordXml(record: RevisionRecord): string {
  return element(`w:${record.kind}`, changeAttributes(record, record.id ?? nextRevisionId++))
}

/**
 * The record of a paragraph's mark, or of a row. The format has an element for each change, the model one record for both: what was
 * inserted may have been deleted since.
 */
export function cellMarkRecord(ins: RevisionInfo | undefined, del: RevisionInfo | undefined): RevisionRecord | undefined {
  if (!del) return ins && { kind: 'ins', ...ins }
  return { kind: 'del', ...del, ...(ins && { insertion: ins }) }
}

/** In the order of their elements. */
export function singleChanges({ insertion, ...change }: RevisionRecord): RevisionRecord[] {
  return insertion ? [{ kind: 'ins', ...insertion }, change] : [change]
}

/** The mark's change, when every run was inserted, or deleted, with it: by one author at one time. */
export function cellParagraphRevision(mark: RevisionRecord | undefined, runs: readonly DocRun[]): RevisionRecord | undefined {
  if (!mark) return undefined
  const { kind, author, date } = mark
  const isSame = ({ [kind]: change }: DocRun): boolean => change?.author === author && (!date || !change.date || change.date === date)
  return runs.every(isSame) ? mark : undefined
}

/** The mark of a cell's last paragraph can't be deleted: the cell would have no end. */
export function cellMarkRevision(revision: RevisionRecord | undefined, isLastOfCell: boolean): MarkChange {
  return isLastOfCell && revision?.kind === 'del' ? { drop: 'del' } : revision
}
