// The header and footer parts of a package.

import { relsPathFor } from '../../../office-graphics/package'
import { serializeXNode } from '../../../office-graphics/xml'
import { elementsOf, firstTagAttr, rawAttr, readAttr, startTags, withoutElements } from '../../../office-graphics/markup'
import type { BuildContext, HfPartInfo, RunContext } from '../../model'
import { parseRels } from '../../package'
import { addMedia, pictureIdsOf, relPartPath, withDrawablePictures } from '../pictures/media'
import { parseFragment } from '../text/parse-fragment'
import { plainText } from '../text/visible-text'
import { hfParagraphs } from './header-paragraphs'
import { hfImages } from './header-pictures'
import { withPageMarks } from './page-marks'

type HeaderContext = Pick<BuildContext, 'zip' | 'rels' | 'styles' | 'themeColors' | 'metafileToDataUrl' | 'tiffToDataUrl'>

/** Most parts are asked for twice: as those of the first section, and among all. */
const known = new WeakMap<HeaderContext, Map<string, Promise<HfPartInfo | undefined>>>()

/** The first part of that kind and type that a section names; nothing when none does, or the part is missing. */
export async function readHeaderFooterPart(
  documentXml: string,
  context: HeaderContext,
  kind: 'header' | 'footer',
  type: 'default' | 'first' | 'even' = 'default',
): Promise<HfPartInfo | undefined> {
  return readPart(context, headerReferenceId(documentXml, kind, type), kind)
}

/** The relationship that a section names. A reference without a type, or of the type "odd", which some writers use, is the default one. */
export function headerReferenceId(sectionsXml: string, kind: 'header' | 'footer', type: 'default' | 'first' | 'even'): string | undefined {
  const references = startTags(sectionsXml, `w:${kind}Reference`)
  const ofType = (wanted: string | undefined): string | undefined => references.find(tag => rawAttr(tag, 'w:type') === wanted)
  return readAttr(type === 'default' ? (ofType('default') ?? ofType('odd') ?? ofType(undefined)) : ofType(type), 'r:id')
}

/** All parts by their relationship ids, also those that no section names. */
export async function parseAllHfParts(context: HeaderContext): Promise<Map<string, HfPartInfo>> {
  const parts = new Map<string, HfPartInfo>()
  for (const [id, { type }] of context.rels) {
    const kind = (['header', 'footer'] as const).find(known => type.endsWith(`/${known}`))
    const info = kind && (await readPart(context, id, kind))
    if (info) parts.set(id, info)
  }
  return parts
}

/** The letters of the first watermark. */
function readWatermarkText(headerXml: string): string | undefined {
  return firstTagAttr(headerXml, 'v:textpath', 'string') || undefined
}

function readPart(context: HeaderContext, id = '', kind: 'header' | 'footer'): Promise<HfPartInfo | undefined> {
  const parts = known.get(context) ?? new Map<string, Promise<HfPartInfo | undefined>>()
  known.set(context, parts)
  const key = `${kind} ${id}`
  const part = parts.get(key) ?? parsePart(context, id, kind)
  parts.set(key, part)
  return part
}

async function parsePart(context: HeaderContext, id: string, kind: 'header' | 'footer'): Promise<HfPartInfo | undefined> {
  const path = relPartPath(context.rels, id)
  const stored = path === undefined ? undefined : await context.zip.text(path)
  if (path === undefined || stored === undefined) return undefined
  const partXml = withDrawablePictures(stored)
  const rels = await parseRels(context.zip, relsPathFor(path))
  const shownXml = withoutElements(partXml, 'mc:Fallback')
  const media = new Map<string, string>()
  for (const table of elementsOf(shownXml, 'w:tbl')) await addMedia(media, pictureIdsOf(table), context, rels, path)
  const images = await hfImages(shownXml, path, context, rels)

  const root = parseFragment(partXml).find(node => 'w:hdr' in node || 'w:ftr' in node)
  const { nodes, hasPageNumber } = withPageMarks(root ? [root] : [])
  return {
    text: plainText(nodes.length > 0 ? serializeXNode(nodes[0]!) : shownXml),
    hasPageNumber,
    watermark: kind === 'header' ? (readWatermarkText(partXml) ?? null) : null,
    paras: nodes.length > 0 ? hfParagraphs(nodes[0]!, runContextOf(context, partXml, media)) : [],
    ...(images.length > 0 && { images }),
  }
}

/** Links and notes of the document have nothing to do with those of the part. */
function runContextOf({ styles, themeColors }: HeaderContext, partXml: string, mediaByRid: Map<string, string>): RunContext {
  const root = startTags(partXml, 'w:hdr')[0] ?? startTags(partXml, 'w:ftr')[0]
  return {
    styles,
    themeColors,
    mediaByRid,
    rels: new Map(),
    noteNumbers: new Map(),
    xmlSpacePreserve: rawAttr(root, 'xml:space') === 'preserve',
  }
}
