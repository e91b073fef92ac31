// A header or footer part, written from its content into what the part holds already.

import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../../common'
import { OFFICE_NS, OFFICE_WORD_NS, R_NS, VML_NS, W_NS, XML_DECLARATION } from '../../../office-graphics/package'
import type { DocRun, HfParagraph } from '../../model'
import { hasTag, readRoot, rootStartTag, splitXmlChildren } from '../../../office-graphics/markup'
import { decodedTextOf } from '../../parts/item-text'
import { mergePPrFormat } from '../paragraph/merge-format'
import { PAGE_FIELDS, fieldXml } from '../paragraph/run'
import { runsXml } from '../paragraph/runs'
import { takeDrawings, takeWatermarks } from './drawing-runs'
import { watermarkParagraphXml } from './watermark'

export type HfKind = 'header' | 'footer'

/** The whole text of a header or footer. */
export interface HfEdit {
  /** May hold `PAGE_MARK` and `TOTAL_PAGES_MARK`. Counts when there are no `paras`. */
  text: string
  /** The part shows the page number: at the first "#", or after the text. */
  pageNumber?: boolean
  paras?: readonly HfParagraph[]
}

/** Undefined keeps the one that the part has; null or an empty text takes it away. */
export type WatermarkEdit = string | null | undefined

const WATERMARK_NS = { 'xmlns:v': VML_NS, 'xmlns:o': OFFICE_NS, 'xmlns:w10': OFFICE_WORD_NS }
const PART_NS = { 'xmlns:w': W_NS, 'xmlns:r': R_NS, ...WATERMARK_NS }
const MARKS = new RegExp(`([${PAGE_MARK}${TOTAL_PAGES_MARK}])`)

/**
 * Tables and drawings on their own stay where they are. The first paragraph of text gives way to the new text, which takes the
 * drawings that stood beside the old one, and others go.
 */
export function headerFooterPartXml(kind: HfKind, edit: HfEdit, watermark: WatermarkEdit, stored: string | undefined): string {
  const rootName = kind === 'header' ? 'w:hdr' : 'w:ftr'
  const inner = innerXml(stored, rootName)
  const children = splitXmlChildren(watermark === undefined ? inner : takeWatermarks(inner).xml)
  const drawings: string[] = []
  const isReplaced = children.map(({ name, xml }) => {
    const { xml: rest, runs } = takeDrawings(xml)
    if (!isText(name, xml) || (runs.length > 0 && !decodedTextOf(rest).trim())) return false
    drawings.push(...runs)
    return true
  })
  const text = newWatermarkXml(watermark) + contentXml(edit, drawings.join(''))
  const first = isReplaced.indexOf(true)
  const content = children.map(({ xml }, index) => (isReplaced[index] ? (index === first ? text : '') : xml))
  return partXml(rootName, stored, (first < 0 ? text : '') + content.join(''))
}

/** Exchanges the watermark of a header and nothing else. */
export function patchWatermarkInPart(stored: string, watermark: string | null): string {
  return partXml('w:hdr', stored, newWatermarkXml(watermark) + takeWatermarks(innerXml(stored, 'w:hdr')).xml)
}

function innerXml(stored: string | undefined, rootName: string): string {
  const root = stored === undefined ? undefined : readRoot(stored)
  return root?.name === rootName ? stored!.slice(root.contentFrom, root.contentTo) : ''
}

/** A header or footer with other content. Most readers take one without a paragraph for damaged. */
export function partXml(rootName: string, stored: string | undefined, content: string): string {
  const startTag = rootStartTag(stored, rootName, PART_NS, content.includes('<v:') ? WATERMARK_NS : {})
  return `${XML_DECLARATION}\n${startTag}${splitXmlChildren(content).length > 0 ? content : '<w:p/>'}</${rootName}>`
}

/** Text in a content control, such as a page number from a gallery, is part of the text that is given anew. */
function isText(name: string, xml: string): boolean {
  return name === 'w:p' || (name === 'w:sdt' && !hasTag(xml, 'w:tbl'))
}

export function newWatermarkXml(watermark: WatermarkEdit): string {
  return watermark ? watermarkParagraphXml(watermark) : ''
}

function contentXml(edit: HfEdit, drawings: string): string {
  const paragraphs = paragraphsOf(edit)
  if (drawings && paragraphs.length === 0) paragraphs.push({ runs: [] })
  return paragraphs
    .map(({ runs, ...format }, index) => {
      const leading = index === 0 ? drawings : ''
      return `<w:p>${mergePPrFormat('', format)}${leading}${runsXml(runs.flatMap(withFields))}</w:p>`
    })
    .join('')
}

/** Table rows are not written: the part's tables stay. A page number that no mark stands for gets one here. */
function paragraphsOf({ text, paras, pageNumber }: HfEdit): HfParagraph[] {
  if (!paras) {
    const isMarked = !pageNumber || text.includes(PAGE_MARK)
    return [{ align: 'center', runs: [{ text: isMarked ? text : withPageMark(text) }] }]
  }
  const written = paras.filter(paragraph => !paragraph.cells)
  const runs = paras.flatMap(paragraph => [...paragraph.runs, ...(paragraph.cells ?? []).flatMap(cell => cell.paras.flat())])
  if (!pageNumber || runs.some(run => run.text.includes(PAGE_MARK))) return written
  const place = written.flatMap(paragraph => paragraph.runs).find(run => run.text.includes('#'))
  if (!place) return [...written, { align: 'center', runs: [{ text: PAGE_MARK }] }]
  return written.map(paragraph => ({
    ...paragraph,
    runs: paragraph.runs.map(run => (run === place ? { ...run, text: withPageMark(run.text) } : run)),
  }))
}

function withPageMark(text: string): string {
  if (text.includes('#')) return text.replace('#', PAGE_MARK)
  return text ? `${text} ${PAGE_MARK}` : PAGE_MARK
}

/** The run, cut where its text holds a mark, with fields in between. */
function withFields(run: DocRun): DocRun[] {
  const pieces = run.text.split(MARKS)
  if (pieces.length === 1) return [run]
  const { link, ins, del, ...format } = run
  return pieces
    .filter(piece => piece !== '')
    .map(piece =>
      PAGE_FIELDS[piece] ? { text: '', link, ins, del, rangeMarkXml: fieldXml(PAGE_FIELDS[piece], '1', format) } : { ...run, text: piece },
    )
}
