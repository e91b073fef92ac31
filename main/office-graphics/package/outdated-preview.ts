// Many files hold a picture of their first page or slide, which file managers show.

import type { ZipArchive } from '../../files/zip'
import { CONTENT_TYPES_PATH, removeContentTypes } from './content-types'
import { relsPathFor, resolveRelTarget } from './part-paths'
import { parseRelationships, relationshipKind, removeRelationships, type Relationship } from './relationships'

const ROOT_RELS = relsPathFor('')

/** After a change: it would go on telling what stood there. Answers the parts that are gone or written anew. */
export async function dropOutdatedPreview(zip: ZipArchive): Promise<string[]> {
  const isPreview = ({ type }: Relationship): boolean => relationshipKind(type) === 'thumbnail'
  const relationships = (await zip.text(ROOT_RELS)) ?? ''
  const pictures = parseRelationships(relationships).flatMap(one =>
    isPreview(one) && !one.external ? resolveRelTarget('', one.target) : [],
  )
  if (pictures.length === 0) return []
  for (const path of pictures) zip.remove(path)
  zip.set(ROOT_RELS, removeRelationships(relationships, isPreview))
  const types = (await zip.text(CONTENT_TYPES_PATH)) ?? ''
  const left = removeContentTypes(types, new Set(pictures))
  if (left !== types) zip.set(CONTENT_TYPES_PATH, left)
  return [...pictures, ROOT_RELS, CONTENT_TYPES_PATH]
}
