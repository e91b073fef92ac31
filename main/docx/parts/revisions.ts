// Tracked changes of whole paragraphs and tables: recognised, so that the model carries the change once on the block, and
// taken out of the XML from which the block is read.

import { applySplices, type Splice } from '../../office-graphics/xml'
import { tableOf, type DocBlock, type DocRun, type ParagraphBlock, type RevisionInfo, type RevisionRecord } from '../model'
import { childEntries, listElements, readAttr, type ElementEntry } from '../../office-graphics/markup'
import { RECORDS_OF, cellMarkRecord, withParagraphMarkRevision } from './paragraph-mark'

/** The elements of a text, to ask about their kin. */
export interface ScannedXml {
  xml: string
  entries: ElementEntry[]
}

/** Deleted text has names of its own. */
const LIVE_NAMES = tableOf({ 'w:delText': 'w:t', 'w:delInstrText': 'w:instrText' })

const BLOCK_ELEMENTS = ['w:p', 'w:tbl', 'w:sdt', 'w:customXml']

/** Ids take no part: each element of one change has its own. */
function sameChange(one: RevisionRecord | undefined, other: RevisionRecord | undefined): boolean {
  if (!one || !other) return false
  return one.kind === other.kind && one.author === other.author && (one.date ?? '') === (other.date ?? '')
}

/**
 * A `w:ins` or `w:del` around whole paragraphs or tables. The schema has no such thing, but some writers do it; it is read as
 * blocks with that change, and written as records of these blocks.
 */
export function legacyWrapper(xml: string): { record: RevisionRecord; inner: string } | undefined {
  if (!/^<w:(?:ins|del)[\s>]/.test(xml)) return undefined
  const scanned = { xml, entries: listElements(xml) }
  const [wrapper] = scanned.entries
  if (!wrapper?.complete || wrapper.to !== xml.length) return undefined
  if (!childEntries(scanned.entries, wrapper).some(child => BLOCK_ELEMENTS.includes(child.name))) return undefined
  return { record: recordOf(scanned, wrapper)!, inner: xml.slice(wrapper.contentFrom, wrapper.contentTo) }
}

/** For blocks that are no text paragraphs: those learn of their change by `ownParagraphRevision`. */
export function withWholeParagraphRevision(block: DocBlock, elementXml: string): DocBlock {
  if (block.blockRevision || block.hidden || block.invisibleMarker) return block
  if (block.type !== 'image' && block.type !== 'passthrough') return block
  const blockRevision = paragraphRevisionFromXml(elementXml)
  return blockRevision ? { ...block, blockRevision } : block
}

export function paragraphRevisionFromXml(xml: string): RevisionRecord | undefined {
  if (!holdsRecords(xml)) return undefined
  const scanned = { xml, entries: listElements(xml) }
  const revision = isOneElement(scanned, 'w:p') ? paragraphMark(scanned, 0) : undefined
  return revision && wholeParagraph(scanned, 0, revision) ? revision : undefined
}

/** The change of a table whose rows and paragraphs all carry it and no other, and the table's text without it. */
export function ownTableRevision(xml: string): { blockRevision: RevisionRecord; xml: string } | undefined {
  if (!holdsRecords(xml)) return undefined
  const scanned = { xml, entries: listElements(xml) }
  if (!isOneElement(scanned, 'w:tbl')) return undefined
  const blocks = outsideParagraphs(scanned.entries)
  const rowRecords = blocks.filter(index => scanned.entries[index]!.name === 'w:tr').map(index => rowRecord(scanned, index))
  const revision = rowRecords[0]
  const isOnly = (record: RevisionRecord | undefined): boolean => !record?.insertion && sameChange(record, revision)
  if (!revision || !rowRecords.every(isOnly)) return undefined
  const paragraphs = blocks.filter(index => scanned.entries[index]!.name === 'w:p')
  if (!paragraphs.every(index => isOnly(paragraphMark(scanned, index)) && wholeParagraph(scanned, index, revision))) return undefined
  return { blockRevision: revision, xml: stripBlock(scanned, revision) }
}

/**
 * Fields of a text paragraph that is one change. The records then go from its runs and its mark; spread the result last, since
 * its fields replace those of the paragraph.
 */
export function ownParagraphRevision(
  rawPPr: string | undefined,
  runs: readonly DocRun[],
): Pick<ParagraphBlock, 'blockRevision' | 'rawPPr' | 'paraMarkDel'> {
  const blockRevision = markRevisionOf(rawPPr)
  if (!rawPPr || !blockRevision) return {}
  const { kind } = blockRevision
  if (!runs.every(run => run[kind] && sameChange({ kind, ...run[kind] }, blockRevision))) return {}
  for (const run of runs) delete run[kind]
  return { blockRevision, rawPPr: withParagraphMarkRevision(rawPPr, null) || undefined, paraMarkDel: undefined }
}

/** Whether some text is deleted, blanks aside. */
export function holdsStruckText(xml: string): boolean {
  return /<w:delText(?:\s[^>]*)?>[^<]*[^<\s]/.test(xml)
}

/** The elements, by index, that lie in no paragraph: text boxes belong to the paragraph that holds them. */
export function outsideParagraphs(entries: readonly ElementEntry[]): number[] {
  const isInside: boolean[] = []
  return entries.flatMap((entry, index) => {
    const parent = entries[entry.parent]
    isInside.push(parent !== undefined && (isInside[entry.parent]! || parent.name === 'w:p'))
    return entry.complete && !isInside[index] ? [index] : []
  })
}

/** Splices that give an element another name. */
export function renameElement(entry: ElementEntry, name: string): Splice[] {
  const from = entry.from + 1
  const startTag = { from, to: from + entry.name.length, insert: name }
  return entry.contentTo === entry.to ? [startTag] : [startTag, { from: entry.contentTo + 2, to: entry.to - 1, insert: name }]
}

/** Makes deleted text live; nothing for all else. */
export function reviveText(entry: ElementEntry): Splice[] {
  const name = LIVE_NAMES[entry.name]
  return name ? renameElement(entry, name) : []
}

function stripBlock(scanned: ScannedXml, revision: RevisionRecord): string {
  const splices = outsideParagraphs(scanned.entries).flatMap(index => {
    const { name } = scanned.entries[index]!
    if (name === 'w:p') return paragraphWithoutRevision(scanned, index, revision)
    return name === 'w:tr' ? rowWithoutRevision(scanned, index, revision) : []
  })
  return applySplices(scanned.xml, splices)
}

function paragraphWithoutRevision(scanned: ScannedXml, index: number, revision: RevisionRecord): Splice[] {
  const { xml, entries } = scanned
  const paragraph = entries[index]!
  const wrapperName = `w:${revision.kind}`
  const splices: Splice[] = []
  const pPr = propertiesOf(entries, paragraph, 'w:pPr')
  if (pPr && sameChange(paragraphMark(scanned, index), revision)) {
    splices.push({ from: pPr.from, to: pPr.to, insert: withParagraphMarkRevision(xml.slice(pPr.from, pPr.to), null) })
  }
  for (const at of descendants(entries, index)) {
    const wrapper = entries[at]!
    if (wrapper.name !== wrapperName || wrapper.contentTo === wrapper.to || wrapper.from < (pPr?.to ?? 0)) continue
    if (!sameChange(recordOf(scanned, wrapper), revision)) continue
    if (hasAncestor(entries, at, index, ancestor => ancestor.name === 'w:p' || ancestor.name === wrapperName)) continue
    splices.push({ from: wrapper.from, to: wrapper.contentFrom, insert: '' }, { from: wrapper.contentTo, to: wrapper.to, insert: '' })
    if (revision.kind === 'del') splices.push(...childEntries(entries, wrapper).flatMap(child => liveRun(entries, child)))
  }
  return splices
}

function liveRun(entries: readonly ElementEntry[], run: ElementEntry): Splice[] {
  return run.name === 'w:r' ? childEntries(entries, run).flatMap(reviveText) : []
}

function rowWithoutRevision(scanned: ScannedXml, index: number, revision: RevisionRecord): Splice[] {
  const trPr = propertiesOf(scanned.entries, scanned.entries[index]!, 'w:trPr')
  const record = trPr && childEntries(scanned.entries, trPr).find(child => sameChange(recordOf(scanned, child), revision))
  if (!record) return []
  const isAlone = trPr.children.length === 1
  return [{ from: isAlone ? trPr.from : record.from, to: isAlone ? trPr.to : record.to, insert: '' }]
}

/** The mark and every run of the paragraph carry the change. Runs of nested paragraphs, in text boxes, speak for themselves. */
function wholeParagraph(scanned: ScannedXml, index: number, revision: RevisionRecord): boolean {
  const { entries } = scanned
  if (!sameChange(paragraphMark(scanned, index), revision)) return false
  return descendants(entries, index).every(at => {
    if (entries[at]!.name !== 'w:r' && entries[at]!.name !== 'm:r') return true
    return hasAncestor(entries, at, index, ancestor => {
      if (ancestor.name === 'w:p') return true
      return RECORDS_OF[revision.kind].includes(ancestor.name) && sameChange(changeOf(scanned, ancestor, revision.kind), revision)
    })
  })
}

function paragraphMark(scanned: ScannedXml, index: number): RevisionRecord | undefined {
  return markRevision(scanned, propertiesOf(scanned.entries, scanned.entries[index]!, 'w:pPr'))
}

/** The change that a `w:pPr` says its paragraph's mark has. */
export function markRevisionOf(pPr: string | undefined): RevisionRecord | undefined {
  if (!pPr || !holdsRecords(pPr)) return undefined
  const scanned = { xml: pPr, entries: listElements(pPr) }
  return markRevision(scanned, scanned.entries[0])
}

function markRevision(scanned: ScannedXml, pPr: ElementEntry | undefined): RevisionRecord | undefined {
  const mark = pPr && childEntries(scanned.entries, pPr).find(child => child.name === 'w:rPr')
  return mark && soleRecord(scanned, mark)
}

function rowRecord(scanned: ScannedXml, index: number): RevisionRecord | undefined {
  const trPr = propertiesOf(scanned.entries, scanned.entries[index]!, 'w:trPr')
  return trPr && soleRecord(scanned, trPr)
}

/** The change that the children tell, when there is one of a kind at most. */
function soleRecord(scanned: ScannedXml, parent: ElementEntry): RevisionRecord | undefined {
  const children = childEntries(scanned.entries, parent)
  const [ins, del] = (['ins', 'del'] as const).map(kind =>
    children.filter(({ name }) => RECORDS_OF[kind].includes(name)).map(child => infoOf(scanned, child)),
  )
  return ins!.length > 1 || del!.length > 1 ? undefined : cellMarkRecord(ins![0], del![0])
}

function recordOf(scanned: ScannedXml, entry: ElementEntry): RevisionRecord | undefined {
  if (entry.name !== 'w:ins' && entry.name !== 'w:del') return undefined
  return changeOf(scanned, entry, entry.name === 'w:ins' ? 'ins' : 'del')
}

function changeOf(scanned: ScannedXml, entry: ElementEntry, kind: RevisionRecord['kind']): RevisionRecord {
  return { kind, ...infoOf(scanned, entry) }
}

function infoOf({ xml }: ScannedXml, entry: ElementEntry): RevisionInfo {
  const tag = xml.slice(entry.from, entry.contentFrom)
  const date = readAttr(tag, 'w:date')
  return { author: readAttr(tag, 'w:author') ?? '', ...(date && { date }) }
}

/** Paragraph properties count only as the first child; row properties may follow `w:tblPrEx`. */
export function propertiesOf(entries: readonly ElementEntry[], parent: ElementEntry, name: 'w:pPr' | 'w:trPr'): ElementEntry | undefined {
  const children = childEntries(entries, parent)
  return name === 'w:pPr' ? (children[0]?.name === name ? children[0] : undefined) : children.find(child => child.name === name)
}

function isOneElement({ xml, entries }: ScannedXml, name: string): boolean {
  const root = entries[0]
  return root !== undefined && root.name === name && root.complete && root.from === 0 && root.to === xml.length
}

/** Spares the scan of most blocks: without a record there is nothing to find. */
function holdsRecords(xml: string): boolean {
  return /<w:(?:ins|del|moveFrom|moveTo)[\s/]/.test(xml)
}

function descendants(entries: readonly ElementEntry[], index: number): number[] {
  const found: number[] = []
  for (let at = index + 1; at < entries.length && entries[at]!.from < entries[index]!.to; at++) found.push(at)
  return found
}

/** Looks at the elements between the two. */
function hasAncestor(entries: readonly ElementEntry[], index: number, top: number, isWanted: (ancestor: ElementEntry) => boolean): boolean {
  for (let at = entries[index]!.parent; at > top; at = entries[at]!.parent) if (isWanted(entries[at]!)) return true
  return false
}
