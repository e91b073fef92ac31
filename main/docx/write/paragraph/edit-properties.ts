// The properties of a paragraph that is there already, with another style, list or format.

import type { ListReference, ParagraphFormat, RevisionInfo, RevisionRecord } from '../../model'
import { editChild, element, rawAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { toggleXml } from '../../markup/on-off'
import { valued } from '../../markup/valued-elements'
import { changeAttributes, withParagraphMarkRevision } from '../../parts/paragraph-mark'
import { mergePPrFormat } from './merge-format'
import { PPR_CHILD_ORDER, clampListLevel, listReferenceXml } from './paragraph-format'

export const PARAGRAPH_TOGGLES = [
  'keepNext',
  'keepLines',
  'pageBreakBefore',
  'widowControl',
  'suppressLineNumbers',
  'contextualSpacing',
] as const
export type ParagraphToggle = (typeof PARAGRAPH_TOGGLES)[number]

/** What is absent stays as it is; null takes it away. */
export interface ParagraphLookEdit {
  styleId?: string | null
  /** List "0" takes the paragraph out of the list that its style puts it in. */
  list?: ListReference | null
  format?: ParagraphFormat
  /** What the format does not govern. */
  toggles?: Partial<Record<ParagraphToggle, boolean | null>>
}

export interface ParagraphEdit extends ParagraphLookEdit {
  /** That the paragraph as such was inserted or deleted. */
  mark?: RevisionRecord | null
  /** The edit is a tracked change of a paragraph that would otherwise have `old`; null when one that was is none any more. */
  formatChange?: (RevisionInfo & { old: ParagraphLookEdit }) | null
}

/** What says nothing of the paragraph's look, or is changed by itself. */
const NOT_FORMAT = ['w:rPr', 'w:sectPr', 'w:pPrChange']

/** Takes and gives a `w:pPr` as text, empty when it says nothing. */
export function editParagraphProperties(pPr: string, { styleId, list, format, toggles = {}, mark, formatChange }: ParagraphEdit): string {
  let xml = (format ? mergePPrFormat(pPr, format) : pPr) || '<w:pPr/>'
  const put = (name: string, child: string | null): void => {
    xml = editChild(xml, PPR_CHILD_ORDER, name, () => child ?? undefined)
  }
  // Else a space before of 0 is left to the style.
  if (format?.spaceBefore === 0) {
    xml = editChild(xml, PPR_CHILD_ORDER, 'w:spacing', (old = '<w:spacing/>') =>
      rawAttr(old, 'w:before') ? old : setAttrs(old, { 'w:before': 0 }),
    )
  }
  for (const [name, isOn] of Object.entries(toggles)) put(`w:${name}`, isOn === null ? null : toggleXml(`w:${name}`, isOn))
  if (styleId !== undefined) put('w:pStyle', styleId && valued('w:pStyle', styleId))
  if (list !== undefined) put('w:numPr', list && listReferenceXml(list.numId, clampListLevel(list.ilvl)))
  if (mark !== undefined) xml = withParagraphMarkRevision(withParagraphMarkRevision(xml, null), mark ?? undefined) || '<w:pPr/>'
  if (formatChange !== undefined)
    put('w:pPrChange', formatChange && formatChangeXml(editParagraphProperties(pPr, formatChange.old), formatChange))
  return readRoot(xml)?.children.length === 0 ? '' : xml
}

/** Ids of changes are made unique when the package is finished. */
function formatChangeXml(old: string, change: RevisionInfo): string {
  const root = readRoot(old)
  const children = root?.children.filter(({ name }) => !NOT_FORMAT.includes(name)).map(({ from, to }) => old.slice(from, to)) ?? []
  return element('w:pPrChange', changeAttributes(change, change.id ?? 0), `<w:pPr>${children.join('')}</w:pPr>`)
}

/** The paragraph ends a section with these properties. */
export function withSectionEnd(pPr: string, sectPr: string): string {
  return editChild(pPr || '<w:pPr/>', PPR_CHILD_ORDER, 'w:sectPr', () => sectPr)
}

/** Only one paragraph can end a section; its copies say nothing of it. */
export function withoutSectionEnd(pPr: string): string {
  const xml = pPr && editChild(pPr, PPR_CHILD_ORDER, 'w:sectPr', () => undefined)
  return readRoot(xml)?.children.length === 0 ? '' : xml
}
