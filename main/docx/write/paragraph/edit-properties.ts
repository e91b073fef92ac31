// The properties of a paragraph that is there already, with another style, list or format.

import type { ListReference, ParagraphFormat, RevisionRecord } from '../../model'
import { editChild, readRoot } from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'
import { withParagraphMarkRevision } from '../../parts/paragraph-mark'
import { mergePPrFormat } from './merge-format'
import { PPR_CHILD_ORDER, clampListLevel, listReferenceXml } from './paragraph-format'

/** What is absent stays as it is; null takes it away. */
export interface ParagraphEdit {
  styleId?: string | null
  /** List "0" takes the paragraph out of the list that its style puts it in. */
  list?: ListReference | null
  format?: ParagraphFormat
  /** That the paragraph as such was inserted or deleted. */
  mark?: RevisionRecord | null
}

/** Takes and gives a `w:pPr` as text, empty when it says nothing. */
export function editParagraphProperties(pPr: string, { styleId, list, format, mark }: ParagraphEdit): string {
  let xml = (format ? mergePPrFormat(pPr, format) : pPr) || '<w:pPr/>'
  const put = (name: string, child: string | null): void => {
    xml = editChild(xml, PPR_CHILD_ORDER, name, () => child ?? undefined)
  }
  if (styleId !== undefined) put('w:pStyle', styleId && valued('w:pStyle', styleId))
  if (list !== undefined) put('w:numPr', list && listReferenceXml(list.numId, clampListLevel(list.ilvl)))
  if (mark !== undefined) xml = withParagraphMarkRevision(withParagraphMarkRevision(xml, null), mark ?? undefined) || '<w:pPr/>'
  return readRoot(xml)?.children.length === 0 ? '' : xml
}

/** Only one paragraph can end a section; its copies say nothing of it. */
export function withoutSectionEnd(pPr: string): string {
  const xml = pPr && editChild(pPr, PPR_CHILD_ORDER, 'w:sectPr', () => undefined)
  return readRoot(xml)?.children.length === 0 ? '' : xml
}
