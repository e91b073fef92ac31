// Tracked changes of paragraph marks: the `w:ins` or `w:del` in the `w:rPr` of a `w:pPr`, which says that the paragraph as such
// was inserted or deleted.

import type { DocRun, RevisionInfo, RevisionRecord } from '../model'
import { childEntries, element, listElements, openTag, type Attributes } from '../../office-graphics/markup'

/** Undefined leaves the mark alone, null takes every record off it, `drop` those of one kind; a record replaces its own kind. */
export type MarkChange = undefined | null | { drop: RevisionRecord['kind'] } | RevisionRecord

/** The `w:ins` or `w:del` of a mark as read, with its attributes. */
export interface MarkRecord {
  kind: RevisionRecord['kind']
  attrs: Record<string, string>
}

const AFTER_MARK_RPR = ['w:sectPr', 'w:pPrChange']

/** Shared by all saves of the process. Ids below are left to other writers, so that ours can be told in a file. */
let nextRevisionId = 9601

/** Takes and gives a `w:pPr` as text, empty when there is none. All but the mark's records stays as written. */
export function withParagraphMarkRevision(pPr: string, change: MarkChange): string {
  if (change === undefined) return pPr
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
  const replaced = change === null ? ['w:ins', 'w:del'] : [`w:${'drop' in change ? change.drop : change.kind}`]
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

/** The record of a mark with one change; two changes on one mark do not make one change of the whole paragraph. */
export function cellMarkRecord(ins: Record<string, string> | undefined, del: Record<string, string> | undefined): MarkRecord | undefined {
  if (ins && del) return undefined
  if (del) return { kind: 'del', attrs: del }
  return ins && { kind: 'ins', attrs: ins }
}

/** The change, when the mark and every run were inserted, or deleted, by one author at one time. */
export function cellParagraphRevision(mark: MarkRecord | undefined, runs: readonly DocRun[]): RevisionRecord | undefined {
  if (!mark) return undefined
  const { 'w:author': author = '', 'w:date': date, 'w:id': id } = mark.attrs
  const isSame = (change: RevisionInfo | undefined): boolean => change?.author === author && (!date || !change.date || change.date === date)
  if (!runs.every(run => isSame(run[mark.kind]))) return undefined
  return { kind: mark.kind, author, ...(date && { date }), ...(id && { id }) }
}

/** The mark of a cell's last paragraph can't be deleted: the cell would have no end. */
export function cellMarkRevision(revision: RevisionRecord | undefined, isLastOfCell: boolean): MarkChange {
  return isLastOfCell && revision?.kind === 'del' ? { drop: 'del' } : revision
}
