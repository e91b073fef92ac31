// Relationships of a part, and the way from a target to the part that it means.

import type { ZipArchive } from '../../files/zip'
import { attrsOf, findChildren, xmlParser } from '../../office-graphics/xml'
import { present, type Relationship, type RelationshipMap } from '../model'

const MAIN_DOCUMENT = 'word/document.xml'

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

/** "word/document.xml" has its relationships in "word/_rels/document.xml.rels". */
export function relsPathOf(partPath: string): string {
  const slash = partPath.lastIndexOf('/') + 1
  return `${partPath.slice(0, slash)}_rels/${partPath.slice(slash)}.rels`
}

/** The part that a target names, seen from the part whose relationship it is. */
export function partPathOf(target: string, sourcePath = MAIN_DOCUMENT): string {
  const steps = target.startsWith('/') ? [] : sourcePath.split('/').slice(0, -1)
  for (const step of target.split('/')) {
    if (step === '..') steps.pop()
    else if (step !== '' && step !== '.') steps.push(step)
  }
  return steps.join('/')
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
