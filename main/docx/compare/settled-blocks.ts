// Blocks as they are once all their tracked changes are accepted, or rejected: with the paragraphs, rows and cells that then go.

import { joinXml, openTag, splitElement, splitXmlChildren, type XmlChild } from '../../office-graphics/markup'
import type { RevisionRecord } from '../model'
import { markRevisionOf, legacyWrapper } from '../parts/revisions'
import { settleRevisions } from '../write'
import { contentOf } from './properties'

/**
 * The character after the name matters: without it, `w:insideH` or `w:delText` would count as a
 * change.
 */
const CHANGE = /<w:(?:ins|del|moveFrom|moveTo|cellIns|cellDel|cellMerge|\w+Change)[\s/>]/

/**
 * XML without a change comes back as the very same string, after one test and without being split.
 */
export function settledBlocks(xml: string, isAccepted: boolean): string {
  return CHANGE.test(xml) ? joinXml(settledChildren(splitXmlChildren(xml), isAccepted)) : xml
}

/**
 * Settles siblings in their order. A paragraph whose mark goes loses its end, so its content waits
 * in `begun` until a paragraph with a lasting mark completes it: if the marks of A and B go and
 * that of C stays, the result is one paragraph ABC with the properties of A.
 */
function settledChildren(blocks: readonly XmlChild[], isAccepted: boolean): XmlChild[] {
  const settled: XmlChild[] = []
  /** What begins the next paragraph, as long as the ends of those before are gone. */
  let begun: { pPr: string; content: string } | undefined
  const end = (): void => {
    if (begun) settled.push({ name: 'w:p', xml: `<w:p>${begun.pPr}${begun.content}</w:p>` })
    begun = undefined
  }
  for (const { name, xml } of blocks) {
    const wrapper = legacyWrapper(xml)
    if (wrapper) {
      if (!goes(wrapper.record, isAccepted)) settled.push(...settledChildren(splitXmlChildren(wrapper.inner), isAccepted))
    } else if (name === 'w:p') {
      // The mark is read from the stored paragraph, before `settleRevisions` runs, because the
      // settled one need no longer tell of its change.
      const stored = splitElement(xml, name)?.children[0]
      const isGone = stored?.name === 'w:pPr' && goes(markRevisionOf(stored.xml), isAccepted)
      const plain = CHANGE.test(xml) ? settleRevisions(xml, isAccepted) : xml
      const children = splitElement(plain, name)?.children ?? []
      const pPr = children[0]?.name === 'w:pPr' ? children.shift()!.xml : ''
      const content = joinXml(children)
      // Where no run or formula is left, nothing is held back: the paragraph vanishes, and the
      // next one keeps its own properties.
      if (isGone) {
        if (begun) begun.content += content
        else if (/<w:r[\s>]|<m:/.test(content)) begun = { pPr, content }
      } else if (begun) {
        begun.content += content
        end()
      } else settled.push({ name, xml: plain })
    } else {
      // Text cannot run on across a table or another block, so what waits is written first, which
      // also keeps the order.
      end()
      const inner = name === 'w:tbl' ? settledTable(xml, isAccepted) : settledHolder(name, xml, isAccepted)
      if (inner) settled.push({ name, xml: inner })
    }
  }
  // The last paragraph may have lost its mark with none after it to join; its text must still be
  // written.
  end()
  return settled
}

/**
 * Undefined means that neither a row nor a control that may hold rows is left; the caller then
 * drops the table.
 */
function settledTable(xml: string, isAccepted: boolean): string | undefined {
  if (!CHANGE.test(xml)) return xml
  const table = splitElement(xml, 'w:tbl')
  if (!table) return xml
  const children = table.children.flatMap(child => {
    if (child.name !== 'w:tr') return { ...child, xml: settleRevisions(child.xml, isAccepted) }
    const row = splitElement(child.xml, 'w:tr')
    if (!row || row.children.some(({ name, xml: trPr }) => name === 'w:trPr' && goes(markRevisionOf(asMark(trPr)), isAccepted))) return []
    const cells = row.children.flatMap(cell => settledCell(cell, isAccepted))
    // Properties alone do not keep a row: once its last cell has gone, it goes too.
    return cells.some(({ name }) => name !== 'w:trPr' && name !== 'w:tblPrEx')
      ? { name: 'w:tr', xml: `${row.startTag}${joinXml(cells)}</w:tr>` }
      : []
  })
  return children.some(({ name }) => name === 'w:tr' || name === 'w:sdt') ? `${table.startTag}${joinXml(children)}</w:tbl>` : undefined
}

function settledCell(cell: XmlChild, isAccepted: boolean): XmlChild[] {
  if (cell.name !== 'w:tc') return [{ ...cell, xml: settleRevisions(cell.xml, isAccepted) }]
  const read = splitElement(cell.xml, 'w:tc')
  if (!read) return [cell]
  const [first] = read.children
  const tcPr = first?.name === 'w:tcPr' ? read.children.shift()!.xml : ''
  // Accepting removes cells marked as deleted, rejecting those marked as inserted.
  if (new RegExp(`<w:cell${isAccepted ? 'Del' : 'Ins'}[\\s/>]`).test(tcPr)) return []
  const blocks = settledChildren(read.children, isAccepted)
  // A cell must hold a paragraph, so one that lost all its blocks gets an empty one.
  return [{ name: 'w:tc', xml: `${read.startTag}${settleRevisions(tcPr, isAccepted)}${joinXml(blocks) || '<w:p/>'}</w:tc>` }]
}

/** A control around blocks, or what holds no text. */
function settledHolder(name: string, xml: string, isAccepted: boolean): string {
  const control = name === 'w:sdt' ? splitElement(xml, name) : undefined
  if (!control) return settleRevisions(xml, isAccepted)
  const children = control.children.map(child =>
    child.name === 'w:sdtContent' ? `<w:sdtContent>${settledBlocks(contentOf(child.xml), isAccepted)}</w:sdtContent>` : child.xml,
  )
  return `${openTag(control.startTag)}${children.join('')}</w:sdt>`
}

/** A row tells of its change as a paragraph's mark does. */
function asMark(trPr: string): string {
  // In `w:trPr` the change is a direct child, so its content is put where a paragraph keeps the
  // change of its mark, and `markRevisionOf` can read both.
  return `<w:pPr><w:rPr>${contentOf(trPr)}</w:rPr></w:pPr>`
}

/** What one person inserted and another deleted goes whatever is decided. */
function goes(record: RevisionRecord | undefined, isAccepted: boolean): boolean {
  // Without a record nothing goes; otherwise `del` goes on accepting and `ins` on rejecting.
  return record !== undefined && (record.insertion !== undefined || record.kind === (isAccepted ? 'del' : 'ins'))
}
