// Pictures of a package as data URLs, found by the relationships that drawings name.

import type { ReadonlyBytes } from '../../../../common'
import type { ZipArchive } from '../../../files/zip'
import { toBase64 } from '../../../office-graphics/base64'
import { resolveRelTarget } from '../../../office-graphics/package'
import { firstTagAttr, readAttr, startTags } from '../../../office-graphics/markup'
import type { BodyElement, BuildContext, PictureSource, RelationshipMap } from '../../model'
import { MAIN_DOCUMENT, imagePartMime } from '../../package'

const METAFILE_MIME = /^image\/(?:x-)?(?:emf|wmf|emz|wmz)$/
const TIFF_MIME = /^image\/(?:x-)?tiff?$/
const READ_AT_ONCE = 32

/** A logo may stand in every header and on every page: its text is made once for each package. */
const known = new WeakMap<ZipArchive, Map<string, Promise<string | undefined>>>()

/** Nothing for a missing, outside or unreadable picture. `sourcePath` is the part that the relationships belong to. */
export async function mediaDataUrl(
  source: PictureSource,
  rels: RelationshipMap,
  id: string | undefined,
  sourcePath?: string,
): Promise<string | undefined> {
  const path = relPartPath(rels, id, sourcePath)
  return path === undefined ? undefined : partDataUrl(source, path)
}

function partDataUrl(source: PictureSource, path: string): Promise<string | undefined> {
  const urls = known.get(source.zip) ?? new Map<string, Promise<string | undefined>>()
  known.set(source.zip, urls)
  const url = urls.get(path) ?? readDataUrl(source, path)
  urls.set(path, url)
  return url
}

/** The part that a relationship names, unless that lies outside the package. */
export function relPartPath(rels: RelationshipMap, id: string | undefined, sourcePath = MAIN_DOCUMENT): string | undefined {
  const relationship = rels.get(id ?? '')
  return relationship && relationship.targetMode !== 'External' ? resolveRelTarget(sourcePath, relationship.target) : undefined
}

/** The first picture that a drawing names; for one on the web its address. */
export async function extractImage(xml: string, context: BuildContext): Promise<string | undefined> {
  return pictureUrl(context, context.rels, blipIdOf(xml))
}

/** The first picture inside the package, else the first that is linked. */
export function blipIdOf(xml: string): string | undefined {
  return firstTagAttr(xml, 'a:blip', 'r:embed') ?? firstTagAttr(xml, 'a:blip', 'r:link')
}

/**
 * Begins with all pictures that the text names. One after the other, each when its paragraph is read, thousands of them would take seconds,
 * most of which is waiting.
 */
export async function readPicturesAhead(xml: string, source: PictureSource, rels: RelationshipMap): Promise<void> {
  const ids = [...pictureIdsOf(xml)]
  for (let at = 0; at < ids.length; at += READ_AT_ONCE) {
    // What cannot be read is told where it is needed.
    await Promise.allSettled(ids.slice(at, at + READ_AT_ONCE).map(id => pictureUrl(source, rels, id)))
  }
}

/** Adds the pictures that the text names to the context's media. */
export async function resolveBlipMedia(xml: string, context: BuildContext): Promise<void> {
  await addMedia(context.mediaByRid, pictureIdsOf(xml), context, context.rels)
}

/** Pictures in tables are read before the body, since tables are read without waiting. */
export async function tableBlipMedia(
  elements: readonly BodyElement[],
  documentXml: string,
  source: PictureSource,
  rels: RelationshipMap,
): Promise<Map<string, string>> {
  const media = new Map<string, string>()
  for (const { name, start, end } of elements) {
    if (name !== 'w:tbl' && name !== 'w:sdt') continue
    const xml = documentXml.slice(start, end)
    if (xml.includes('<w:tbl')) await addMedia(media, pictureIdsOf(xml), source, rels)
  }
  return media
}

export function pictureIdsOf(xml: string): Set<string> {
  const ids = new Set<string>()
  for (const [element, attribute] of [
    ['a:blip', 'r:embed'],
    ['a:blip', 'r:link'],
    ['v:imagedata', 'r:id'],
  ] as const)
    for (const tag of startTags(xml, element)) ids.add(readAttr(tag, attribute) ?? '')
  ids.delete('')
  return ids
}

/** Entries that are there already stay. */
export async function addMedia(
  media: Map<string, string>,
  ids: Iterable<string>,
  source: PictureSource,
  rels: RelationshipMap,
  sourcePath?: string,
): Promise<void> {
  for (const id of ids) {
    if (media.has(id)) continue
    const url = await pictureUrl(source, rels, id, sourcePath)
    if (url) media.set(id, url)
  }
}

/** Contents of text boxes that lie in parts of their own, by relationship id. */
export async function externalTxbxParts(documentXml: string, zip: ZipArchive, rels: RelationshipMap): Promise<Map<string, string>> {
  const parts = new Map<string, string>()
  for (const tag of startTags(documentXml, 'wps:txbx')) {
    const id = readAttr(tag, 'r:txbx')
    const path = relPartPath(rels, id)
    if (id === undefined || path === undefined || parts.has(id)) continue
    const xml = await zip.text(path)
    if (xml !== undefined) parts.set(id, xml)
  }
  return parts
}

async function pictureUrl(source: PictureSource, rels: RelationshipMap, id = '', sourcePath?: string): Promise<string | undefined> {
  const relationship = rels.get(id)
  if (!relationship) return undefined
  const isOutside = relationship.targetMode === 'External' || /^https?:\/\//i.test(relationship.target)
  return isOutside ? relationship.target : mediaDataUrl(source, rels, id, sourcePath)
}

async function readDataUrl(source: PictureSource, path: string): Promise<string | undefined> {
  if (!source.zip.has(path)) return undefined
  const mime = await imagePartMime(source.zip, path)
  const bytes = mime ? await whatIsLeft(source.zip, path) : undefined
  if (!mime || !bytes?.length) return undefined
  if (METAFILE_MIME.test(mime)) return source.metafileToDataUrl?.(new Uint8Array(bytes), mime)
  if (TIFF_MIME.test(mime)) return source.tiffToDataUrl?.(new Uint8Array(bytes))
  return `data:${mime};base64,${toBase64(bytes)}`
}

/** A damaged picture costs nobody the text. */
async function whatIsLeft(zip: ZipArchive, path: string): Promise<ReadonlyBytes | undefined> {
  try {
    return await zip.bytes(path)
  } catch {
    await zip.mend(path)
    return zip.bytes(path)
  }
}

const MAC_PICTURE =
  /<mc:AlternateContent[^<>]*>\s*<mc:Choice\s(?:[^<>]*\s)?Requires="ma"[^<>]*>(?:(?!<\/mc:Choice>).)*<\/mc:Choice>\s*<mc:Fallback[^<>]*>((?:(?!<\/mc:Fallback>).)*)<\/mc:Fallback>\s*<\/mc:AlternateContent>/gs

/** Programs on a Mac keep a picture as a PDF, and once more as one that others can draw. */
export function withDrawablePictures(xml: string): string {
  return xml.includes('Requires="ma"') ? xml.replace(MAC_PICTURE, '$1') : xml
}
