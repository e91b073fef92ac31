// Parts on their way from one package to another, as plain data: a clipboard may hold them after their presentation was closed.

import { fromBase64, toBase64 } from '../../../office-graphics/base64'
import { readAttr, startTags } from '../../../office-graphics/markup'
import {
  CONTENT_TYPES_PATH,
  newRelationshipsPart,
  parseRelationships,
  relationshipKind,
  relativeTarget,
  relsPathFor,
  resolveRelTarget,
  type NewRelationship,
  type Relationship,
} from '../../../office-graphics/package'
import type { PackageArchive } from '../../model'
import { declareTypes } from '../parts'

export interface PartBundle {
  /** Bytes in base64 by path, with the lists of their relationships. */
  parts: Record<string, string>
  /** By path, or by extension. */
  contentTypes: Record<string, string>
}

/** Adds a part and everything that it leads to, except slides and the one master of all notes. */
export function collectPart(archive: PackageArchive, partPath: string, { parts, contentTypes }: PartBundle): void {
  const waiting = [partPath]
  for (let path = waiting.pop(); path !== undefined; path = waiting.pop()) {
    const bytes = archive.readBytes(path)
    if (!bytes || path in parts) continue
    parts[path] = toBase64(bytes)
    const type = contentTypeOf(archive, path)
    if (type) contentTypes[type.key] = type.type
    const rels = archive.readBytes(relsPathFor(path))
    if (rels) parts[relsPathFor(path)] = toBase64(rels)
    for (const { type: relType, target, external } of archive.readRels(path).values()) {
      if (!external && !['slide', 'notesMaster'].includes(relationshipKind(relType))) waiting.push(resolveRelTarget(path, target))
    }
  }
}

/** Writes the parts under free names, except those in `reusable`. Answers their new paths by the old ones. */
export function writeParts(
  archive: PackageArchive,
  { parts, contentTypes }: PartBundle,
  reusable: ReadonlySet<string> = new Set(),
): Map<string, string> {
  const paths = Object.keys(parts).filter(path => !isRels(path))
  const written = new Map<string, string>()
  const taken = new Set<string>()
  for (const path of paths) {
    const isFree = !archive.has(path) && !taken.has(path)
    const target = reusable.has(path) || isFree ? path : freePath(archive, path, taken)
    taken.add(target)
    written.set(path, target)
  }
  for (const path of paths.filter(one => !reusable.has(one))) {
    const target = written.get(path)!
    archive.entries.set(target, fromBase64(parts[path]!))
    const type = contentTypes[path]
    const extension = extensionOf(path)
    const general = contentTypes[extension]
    declareTypes(archive, type ? { [target]: type } : {}, general ? { [extension]: general } : {})
    // Here the extension may stand for something else: "bin" for macros, and there for embedded objects.
    if (!type && general && contentTypeOf(archive, target)?.type !== general) declareTypes(archive, { [target]: general })
    const rels = textIn(parts, relsPathFor(path))
    if (rels === undefined) continue
    const relationships = parseRelationships(rels).map(relationship => retargeted(relationship, path, target, written))
    archive.writeText(relsPathFor(target), newRelationshipsPart(relationships))
  }
  return written
}

/** For the clipboard of elements: a picture that the package has already is not written again. */
export function importClipboardParts(archive: PackageArchive, bundle: PartBundle): Map<string, string> {
  return writeParts(archive, bundle, reusableParts(archive, bundle))
}

/** As a new list of relationships writes it. Ids stay, so the text that names them needs no change. */
export function retargeted(
  { id, type, target, external }: Relationship,
  oldOwner: string,
  owner: string,
  written: ReadonlyMap<string, string>,
): NewRelationship {
  const path = external ? undefined : resolveRelTarget(oldOwner, target)
  return {
    ...(id !== undefined && { id }),
    kind: type,
    target: path === undefined ? target : relativeTarget(owner, written.get(path) ?? path),
    isExternal: external,
  }
}

export function textIn(parts: PartBundle['parts'], path: string | undefined): string | undefined {
  const part = path === undefined ? undefined : parts[path]
  return part === undefined ? undefined : new TextDecoder().decode(fromBase64(part))
}

/** Those that the package has under the same path, with the same bytes, relationships and everything behind them. */
function reusableParts(archive: PackageArchive, { parts }: PartBundle): Set<string> {
  const isSame = (path: string): boolean => {
    const bytes = archive.readBytes(path)
    return (bytes ? toBase64(bytes) : undefined) === parts[path]
  }
  const paths = Object.keys(parts).filter(path => !isRels(path))
  const reusable = new Set(paths.filter(path => isSame(path) && isSame(relsPathFor(path))))
  const targetsOf = (path: string): string[] =>
    Array.from(archive.readRels(path).values()).flatMap(({ target, external }) => (external ? [] : resolveRelTarget(path, target)))
  // What leads to a part that is written anew has to lead to its new place.
  for (let before = -1; before !== reusable.size;) {
    before = reusable.size
    for (const path of reusable) if (targetsOf(path).some(target => target in parts && !reusable.has(target))) reusable.delete(path)
  }
  return reusable
}

/** The lowest free number instead of its own. */
function freePath(archive: PackageArchive, path: string, taken: ReadonlySet<string>): string {
  const [, stem, extension] = /^(.*?)\d*(\.[^./]*)?$/.exec(path)!
  for (let number = 1; ; number++) {
    const free = `${stem}${number}${extension ?? ''}`
    if (!archive.has(free) && !taken.has(free)) return free
  }
}

/** The type of the part itself, else that of its extension. */
function contentTypeOf(archive: PackageArchive, path: string): { key: string; type: string } | undefined {
  const types = archive.derive(CONTENT_TYPES_PATH, contentTypesIn)
  const own = types?.get(`/${path}`)
  if (own) return { key: path, type: own }
  const general = types?.get(extensionOf(path))
  return general ? { key: extensionOf(path), type: general } : undefined
}

/** By part name, or by extension in lower case. */
function contentTypesIn(xml: string): Map<string, string> {
  return new Map(
    ['Default', 'Override'].flatMap(name =>
      startTags(xml, name).map(tag => {
        const key = name === 'Default' ? readAttr(tag, 'Extension')?.toLowerCase() : readAttr(tag, 'PartName')
        return [key ?? '', readAttr(tag, 'ContentType') ?? ''] as const
      }),
    ),
  )
}

function extensionOf(path: string): string {
  return /\.([^./]*)$/.exec(path)?.[1]?.toLowerCase() ?? ''
}

function isRels(path: string): boolean {
  return path.includes('_rels/')
}
