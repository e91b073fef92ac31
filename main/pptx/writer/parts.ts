// New parts of a presentation, and what makes them count: relationships and content types.

import type { ReadonlyBytes } from '../../../common'
import type { PartsOfFile } from '../../charts/workbook'
import {
  CONTENT_TYPES_PATH,
  RELATIONSHIPS_TYPE,
  XML_DECLARATION,
  addContentTypes,
  addRelationships,
  maxRelationshipId,
  nextPartPath,
  relationshipsXml,
  relativeTarget,
  relsPathFor,
  removeRelationships,
  type ContentTypes,
  type NewRelationship,
} from '../../office-graphics/package'
import type { PackageArchive } from '../model'

/** Every part that this program begins anew starts with it, except charts and lists of table styles. */
export const PART_START = `${XML_DECLARATION}\r\n`

/** The content type of a presentation's own parts, such as "slide". */
export function presentationType(kind: string): string {
  return `application/vnd.openxmlformats-officedocument.presentationml.${kind}+xml`
}

/** Adds a part under the next free number between `before` and `after`, and answers its path. */
export function addNumberedPart(
  archive: PackageArchive,
  before: string,
  after: string,
  content: string | ReadonlyBytes,
  contentType: string,
): string {
  const path = nextPartPath(archive.entries.keys(), before, after)
  if (typeof content === 'string') archive.writeText(path, content)
  else archive.entries.set(path, content)
  declareTypes(archive, { [path]: contentType })
  return path
}

/** For parts that are made together. */
export function partsOfDeck(archive: PackageArchive): PartsOfFile {
  return {
    folder: 'ppt',
    freePath: (before, after) => nextPartPath(archive.entries.keys(), before, after),
    put: (path, content, type) => {
      if (typeof content === 'string') archive.writeText(path, content)
      else archive.entries.set(path, content)
      declareTypes(archive, type ? { [path]: type } : {}, type ? undefined : RELATIONSHIPS_TYPE)
    },
  }
}

/** Tells what parts are, by path or by extension. What is told already stays. */
export function declareTypes(archive: PackageArchive, parts: ContentTypes, extensions?: ContentTypes): void {
  const types = archive.readText(CONTENT_TYPES_PATH)
  if (types !== null) archive.writeText(CONTENT_TYPES_PATH, addContentTypes(types, parts, extensions, 'presentation'))
}

/** Relates a part to another and answers the id. `kind` is the last word of the relationship's type. */
export function relatePart(archive: PackageArchive, owner: string, kind: string, path: string): string {
  return addRelationship(archive, owner, { kind, target: relativeTarget(owner, path) })
}

/** For addresses outside of the package, and for ids that are known. */
export function addRelationship(archive: PackageArchive, owner: string, relationship: NewRelationship): string {
  const path = relsPathFor(owner)
  const old = archive.readText(path)
  if (old === null) declareTypes(archive, {}, RELATIONSHIPS_TYPE)
  const rels = old ?? PART_START + relationshipsXml([])
  const id = relationship.id ?? `rId${maxRelationshipId(rels) + 1}`
  archive.writeText(path, addRelationships(rels, [{ ...relationship, id }], 'presentation'))
  return id
}

export function dropRelationships(archive: PackageArchive, owner: string, ids: ReadonlySet<string>): void {
  const path = relsPathFor(owner)
  const rels = archive.readText(path)
  if (rels !== null)
    archive.writeText(
      path,
      removeRelationships(rels, ({ id }) => id !== undefined && ids.has(id)),
    )
}
