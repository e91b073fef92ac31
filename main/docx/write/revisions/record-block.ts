// A whole block recorded as one tracked insertion or deletion: on its paragraph marks, its runs and its table rows.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import type { DocRun, RevisionRecord } from '../../model'
import { childEntries, element, listElements, openTag, rawAttr, type ElementEntry } from '../../../office-graphics/markup'
import { RECORDS_OF, changeAttributes, singleChanges, withParagraphMarkRevision } from '../../parts/paragraph-mark'
import { legacyWrapper, outsideParagraphs, propertiesOf, renameElement, type ScannedXml } from '../../parts/revisions'

const RECORDED_UNITS = ['w:r', 'm:oMath', 'm:oMathPara']

/** Their content is recorded inside them. */
const INLINE_CONTAINERS = ['w:hyperlink', 'w:smartTag', 'w:fldSimple', 'w:customXml', 'w:dir', 'w:bdo', 'w:sdtContent', 'w:sdt']

/** A new insertion encloses earlier deletions; a new deletion goes inside earlier insertions. */
const ENCLOSED_BY: Record<RevisionRecord['kind'], string[]> = { ins: RECORDS_OF.del, del: [] }
const REACHED_INTO_BY: Record<RevisionRecord['kind'], string[]> = { ins: [], del: RECORDS_OF.ins }

/** A wrapper around whole paragraphs, as some writers leave it, becomes records where the format wants them. */
export function blockRevisionXml(xml: string, revision: RevisionRecord | undefined): string {
  const wrapper = legacyWrapper(xml)
  const inner = wrapper && wrapper.record.kind !== revision?.kind ? recordBlock(wrapper.inner, wrapper.record) : (wrapper?.inner ?? xml)
  return revision ? singleChanges(revision).reduce(recordBlock, inner) : inner
}

/** Content of a paragraph recorded: links stand outside the change, their content inside. */
export function recordInline(xml: string, { ins, del }: Pick<DocRun, 'ins' | 'del'>): string {
  const record = (given: string, revision: RevisionRecord): string => {
    const content = withFieldMarks(given, revision)
    const entries = listElements(content, true)
    const outer = entries.filter(entry => entry.parent < 0)
    return applySplices(content, recordContent(entries, outer, revision))
  }
  const deleted = del ? record(xml, { kind: 'del', ...del }) : xml
  return ins ? record(deleted, { kind: 'ins', ...ins }) : deleted
}

/**
 * The marks of a field can be part of a change. Of a simple field only the content could: once that is gone, other programs fill the field
 * again. What the file says of earlier changes stays.
 */
function withFieldMarks(xml: string, { id }: RevisionRecord): string {
  if (id !== undefined || !xml.includes('<w:fldSimple')) return xml
  const mark = (type: string, attributes: Record<string, string | undefined> = {}): string =>
    element('w:r', {}, element('w:fldChar', { 'w:fldCharType': type, ...attributes }))
  const splices = listElements(xml, true).flatMap(({ name, from, contentFrom, contentTo, to }): Splice[] => {
    if (name !== 'w:fldSimple') return []
    const tag = xml.slice(from, contentFrom)
    const isLocked = rawAttr(tag, 'w:fldLock')
    const instruction = `<w:r><w:instrText xml:space="preserve">${rawAttr(tag, 'w:instr') ?? ''}</w:instrText></w:r>`
    const start = mark('begin', { 'w:fldLock': isLocked }) + instruction + mark('separate')
    if (contentTo === to) return [{ from, to, insert: start + mark('end') }]
    return [
      { from, to: contentFrom, insert: start },
      { from: contentTo, to, insert: mark('end') },
    ]
  })
  return applySplices(xml, splices)
}

function recordBlock(given: string, revision: RevisionRecord): string {
  const xml = withFieldMarks(given, revision)
  const scanned = { xml, entries: listElements(xml, true) }
  const splices = outsideParagraphs(scanned.entries).flatMap(index => {
    const entry = scanned.entries[index]!
    if (entry.name === 'w:p') return recordParagraph(scanned, entry, revision)
    return entry.name === 'w:tr' ? recordRow(scanned, entry, revision) : []
  })
  return applySplices(xml, splices)
}

function recordParagraph(scanned: ScannedXml, paragraph: ElementEntry, revision: RevisionRecord): Splice[] {
  const { xml, entries } = scanned
  const { from, contentFrom, contentTo, to } = paragraph
  if (contentTo === to) {
    const tag = openTag(xml.slice(from, to))
    return [{ from, to, insert: `${tag}${withParagraphMarkRevision('', revision)}</w:p>` }]
  }
  const pPr = propertiesOf(entries, paragraph, 'w:pPr')
  const mark = withParagraphMarkRevision(pPr ? xml.slice(pPr.from, pPr.to) : '', revision)
  return [
    { from: pPr?.from ?? contentFrom, to: pPr?.to ?? contentFrom, insert: mark },
    ...recordContent(
      entries,
      childEntries(entries, paragraph).filter(child => child !== pPr),
      revision,
    ),
  ]
}

/** Neighbouring units share one wrapper; bookmarks, comment ranges and the like end it and stay outside. */
function recordContent(entries: readonly ElementEntry[], children: readonly ElementEntry[], revision: RevisionRecord): Splice[] {
  const { kind } = revision
  const isUnit = (child: ElementEntry | undefined): boolean =>
    child !== undefined && (RECORDED_UNITS.includes(child.name) || ENCLOSED_BY[kind].includes(child.name))
  return children.flatMap((child, index) => {
    if (!isUnit(child)) {
      const isReached = INLINE_CONTAINERS.includes(child.name) || REACHED_INTO_BY[kind].includes(child.name)
      return isReached ? recordContent(entries, childEntries(entries, child), revision) : []
    }
    const splices = kind === 'del' && child.name === 'w:r' ? deletedRun(entries, child) : []
    if (!isUnit(children[index - 1])) {
      const tag = openTag(element(`w:${kind}`, changeAttributes(revision, '0')))
      splices.unshift({ from: child.from, to: child.from, insert: tag })
    }
    if (!isUnit(children[index + 1])) splices.push({ from: child.to, to: child.to, insert: `</w:${kind}>` })
    return splices
  })
}

function deletedRun(entries: readonly ElementEntry[], run: ElementEntry): Splice[] {
  return childEntries(entries, run).flatMap(child => {
    if (child.name === 'w:t') return renameElement(child, 'w:delText')
    return child.name === 'w:instrText' ? renameElement(child, 'w:delInstrText') : []
  })
}

/** The record comes before a tracked change of the row's properties; an insertion also before a deletion. */
function recordRow({ entries }: ScannedXml, row: ElementEntry, revision: RevisionRecord): Splice[] {
  const record = element(`w:${revision.kind}`, changeAttributes(revision, '0'))
  const trPr = propertiesOf(entries, row, 'w:trPr')
  const wrapped = `<w:trPr>${record}</w:trPr>`
  if (!trPr) {
    const exceptions = childEntries(entries, row).find(child => child.name === 'w:tblPrEx')
    const at = exceptions?.to ?? row.contentFrom
    return [{ from: at, to: at, insert: wrapped }]
  }
  if (trPr.contentTo === trPr.to) return [{ from: trPr.from, to: trPr.to, insert: wrapped }]
  const children = childEntries(entries, trPr)
  const old = children.filter(child => child.name === `w:${revision.kind}`)
  const later = children.find(child => child.name === 'w:trPrChange' || (revision.kind === 'ins' && child.name === 'w:del'))
  const at = later?.from ?? trPr.contentTo
  return [...old.map(({ from, to }) => ({ from, to, insert: '' })), { from: at, to: at, insert: record }]
}
