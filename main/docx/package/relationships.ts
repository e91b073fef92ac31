// Relationships of a part, and the way to the document.

import type { ZipArchive } from '../../files/zip'
import { attrsOf, findChildren, xmlParser } from '../../office-graphics/xml'
import { present, type Relationship, type RelationshipMap } from '../model'

/** Where the document lies in nearly every package. */
export const MAIN_DOCUMENT = 'word/document.xml'

/** Empty when the part is missing; a later record of one id replaces an earlier one. */
export async function parseRels(zip: ZipArchive, path: string): Promise<RelationshipMap> {
  const xml = await zip.text(path)
  const root = xml === undefined ? undefined : xmlParser.parse(xml).find(node => 'Relationships' in node)
  const rels: RelationshipMap = new Map()
  for (const node of findChildren(root ?? {}, 'Relationship')) {
    const { Id, Target = '', Type = '', TargetMode } = attrsOf(node)
    if (Id) rels.set(Id, present<Relationship>({ target: Target, type: Type, targetMode: TargetMode }))
  }
  return rels
}

/** Nothing when the package holds no document. */
export async function resolveMainDocumentPath(zip: ZipArchive): Promise<string | undefined> {
  if (zip.has(MAIN_DOCUMENT)) return MAIN_DOCUMENT
  for (const { target, type, targetMode } of (await parseRels(zip, '_rels/.rels')).values()) {
    const path = target.replace(/^\//, '')
    if (type.endsWith('/officeDocument') && targetMode !== 'External' && zip.has(path)) return path
  }
  return undefined
}
