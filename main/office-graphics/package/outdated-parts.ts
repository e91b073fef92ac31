// What a file tells of itself as it was: the picture of its first page or slide, which file managers show, and digital signatures.

import type { ZipArchive } from '../../files/zip'
import { CONTENT_TYPES_PATH, removeContentTypes } from './content-types'
import { relsPathFor, resolveRelTarget } from './part-paths'
import { parseRelationships, relationshipKind, removeRelationships, type Relationship } from './relationships'

const ROOT_RELS = relsPathFor('')
const SIGNATURES = '_xmlsignatures/'

export function isSigned(zip: ZipArchive): boolean {
  return signaturePaths(zip).length > 0
}

/** After a change: a picture would go on showing what stood there, and nobody has signed the new text. Answers what is gone or written anew. */
export async function dropOutdatedParts(zip: ZipArchive): Promise<string[]> {
  const isOutdated = ({ type, target }: Relationship): boolean =>
    relationshipKind(type) === 'thumbnail' || resolveRelTarget('', target).startsWith(SIGNATURES)
  const relationships = (await zip.text(ROOT_RELS)) ?? ''
  const related = parseRelationships(relationships).filter(isOutdated)
  const parts = new Set([...related.flatMap(one => (one.external ? [] : resolveRelTarget('', one.target))), ...signaturePaths(zip)])
  if (parts.size === 0) return []
  for (const path of parts) zip.remove(path)
  if (related.length > 0) zip.set(ROOT_RELS, removeRelationships(relationships, isOutdated))
  const types = (await zip.text(CONTENT_TYPES_PATH)) ?? ''
  const left = removeContentTypes(types, parts)
  if (left !== types) zip.set(CONTENT_TYPES_PATH, left)
  return [...parts, ROOT_RELS, CONTENT_TYPES_PATH]
}

function signaturePaths(zip: ZipArchive): string[] {
  return zip.entries().flatMap(({ path }) => (path.startsWith(SIGNATURES) ? path : []))
}
