// What a parsed document tells of its headers and footers. The plain fields are those of the first default parts.

import { readAttr, startTags } from '../../../office-graphics/markup'
import type { BuildContext, HfParagraph, ParsedDocx } from '../../model'
import { parseAllHfParts, readHeaderFooterPart } from './header-parts'

export type HeaderFields = Pick<
  ParsedDocx,
  | 'watermarkText'
  | 'headerText'
  | 'headerParas'
  | 'headerImages'
  | 'headerHasPageNumber'
  | 'footerText'
  | 'footerParas'
  | 'footerImages'
  | 'footerHasPageNumber'
  | 'headerFirst'
  | 'footerFirst'
  | 'headerEven'
  | 'footerEven'
  | 'hfParts'
>

/** Headers are found by the references of the sections' properties. Any of them may have the watermark. */
export async function readHeaderFields(sectionsXml: string, context: BuildContext): Promise<HeaderFields> {
  // The parts are read one after the other. Reads with the same context share their results, so
  // the call for all parts below does not parse these two again.
  const header = await readHeaderFooterPart(sectionsXml, context, 'header')
  const footer = await readHeaderFooterPart(sectionsXml, context, 'footer')
  const hfParts = await parseAllHfParts(context)
  // Keeps the order of the references and takes in those of every type, so a watermark that only a
  // first-page header has is found too. A reference without a known part leaves undefined in the
  // list.
  const shown = startTags(sectionsXml, 'w:headerReference').map(tag => hfParts.get(readAttr(tag, 'r:id') ?? ''))
  return {
    watermarkText: shown.find(part => part?.watermark)?.watermark ?? null,
    headerText: header?.text ?? null,
    headerParas: header?.paras ?? null,
    headerImages: header?.images ?? null,
    headerHasPageNumber: header?.hasPageNumber ?? false,
    footerText: footer?.text ?? null,
    footerParas: footer?.paras ?? null,
    footerImages: footer?.images ?? null,
    footerHasPageNumber: footer?.hasPageNumber ?? false,
    headerFirst: (await readHeaderFooterPart(sectionsXml, context, 'header', 'first')) ?? null,
    footerFirst: (await readHeaderFooterPart(sectionsXml, context, 'footer', 'first')) ?? null,
    headerEven: (await readHeaderFooterPart(sectionsXml, context, 'header', 'even')) ?? null,
    footerEven: (await readHeaderFooterPart(sectionsXml, context, 'footer', 'even')) ?? null,
    hfParts,
  }
}

/**
 * The paragraphs of one part can come up more than once, because a default, first or even part is
 * usually among hfParts as well. Callers that count or collect must allow for that. The order is
 * default header, default footer, first, even, then all parts.
 */
export function headerParagraphs({ headerParas, footerParas, hfParts, ...parts }: HeaderFields): HfParagraph[] {
  const infos = [parts.headerFirst, parts.footerFirst, parts.headerEven, parts.footerEven, ...hfParts.values()]
  return [...(headerParas ?? []), ...(footerParas ?? []), ...infos.flatMap(info => info?.paras ?? [])]
}
