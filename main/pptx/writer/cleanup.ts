// Parts that go with the last element or slide that showed them: pictures, charts, embedded files, notes and comments.

import { TagCursor, firstTagAttr, rawAttr, rawAttrs, startTags } from '../../office-graphics/markup'
import {
  CONTENT_TYPES_PATH,
  relationshipKind,
  relsPathFor,
  removeContentTypes,
  resolveRelTarget,
  type Relationship,
} from '../../office-graphics/package'
import type { OpenedDeck, PackageArchive, Slide } from '../model'
import { dropRelationships } from './parts'
import { packageRelationshipGraph } from './relationship-graph'
import { patchSlideXml, slideIsDirty } from './save-pptx'

export interface CleanupStats {
  relationshipsRemoved: number
  /** Without the lists of their relationships. */
  partsRemoved: number
  bytesRemoved: number
}

/** Nothing else goes by itself: layouts, themes and fonts serve new slides too. */
const OWNED_PARTS = [
  'activeX',
  'charts',
  'comments',
  'controls',
  'ctrlProps',
  'diagrams',
  'drawings',
  'embeddings',
  'ink',
  'media',
  'model3d',
  'models3d',
  'notesSlides',
  'oleObjects',
  'printerSettings',
  'tags',
  'threadedComments',
  'vmlDrawings',
]
  .map(folder => `ppt/${folder}/`)
  .concat('ppt/theme/themeOverride')

/** A model's file is named by the alternative text of its picture. */
export const MODEL_3D_MARK = 'veltrane-3d:'
const MODEL_3D_REF = /veltrane-3d:(ppt\/media\/[^"'&<\s]+)/g

/** `before` is what the change superseded: the whole slide, or an element that is gone. The slide holds the change already. */
export function cleanupSupersededSlideResources({ deck, archive }: OpenedDeck, slide: Slide, before: string): CleanupStats {
  const current = patchSlideXml(slide)
  const [old, kept] = [attributeValues(before), attributeValues(current)]
  const rels = archive.readRels(slide.path)
  const named = [...rels.keys()].filter(id => old.has(id) && !kept.has(id))
  const isOldDrawing = ({ type, target }: Relationship): boolean => {
    if (relationshipKind(type) !== 'vmlDrawing') return false
    const drawing = archive.readText(resolveRelTarget(slide.path, target)) ?? ''
    const shapes = startTags(drawing, 'v:shape').map(tag => rawAttr(tag, 'id') ?? '')
    return shapes.some(shape => old.has(shape)) && !shapes.some(shape => kept.has(shape))
  }
  // Some programs would go on showing the pictures of objects that are gone.
  const drawings = [...rels.keys()].filter(id => isOldDrawing(rels.get(id)!))
  const ids = [...named.flatMap(id => [id, ...diagramDrawings(archive, slide.path, rels.get(id)!)]), ...drawings]
  const models = model3dRefs(before)
  // Other slides may hold changes that are not in the package yet.
  const live = new Map(deck.slides.filter(slideIsDirty).map(other => [other.path, patchSlideXml(other)]))
  return removeRelationshipsAndCollectOwnedTargets(archive, slide.path, ids, models, live.set(slide.path, current))
}

/** Takes these relationships from a part, and the parts that nobody needs without them. */
export function removeRelationshipsAndCollectOwnedTargets(
  archive: PackageArchive,
  owner: string,
  ids: readonly string[],
  others: Iterable<string> = [],
  live?: ReadonlyMap<string, string>,
): CleanupStats {
  const rels = archive.readRels(owner)
  const known = ids.filter(id => rels.has(id))
  const targets = known.map(id => rels.get(id)!).flatMap(({ target, external }) => (external ? [] : resolveRelTarget(owner, target)))
  if (known.length > 0) dropRelationships(archive, owner, new Set(known))
  return { ...removeUnreferencedOwnedParts(archive, [...targets, ...others], live), relationshipsRemoved: known.length }
}

/** Whoever refers to the part has to let go of it first. */
export function removePartWithOwnedResources(archive: PackageArchive, path: string): CleanupStats {
  const models = model3dRefs(archive.readText(path) ?? '')
  const targets = Array.from(archive.readRels(path).values()).flatMap(({ target, external }) =>
    external ? [] : resolveRelTarget(path, target),
  )
  const bytes = removeParts(archive, [path])
  const rest = removeUnreferencedOwnedParts(archive, [...targets, ...models])
  return { relationshipsRemoved: 0, partsRemoved: rest.partsRemoved + 1, bytesRemoved: rest.bytesRemoved + bytes }
}

/** Removes candidates to which nothing leads, and what only they lead to. `live` holds newer texts of parts. */
function removeUnreferencedOwnedParts(
  archive: PackageArchive,
  candidates: Iterable<string>,
  live: ReadonlyMap<string, string> = new Map(),
): CleanupStats {
  const { outgoing, incoming } = packageRelationshipGraph(archive)
  const reach = (from: Iterable<string>, isFollowed: (path: string) => boolean): Set<string> => {
    const reached = new Set<string>()
    const waiting = [...from]
    for (let path = waiting.pop(); path !== undefined; path = waiting.pop()) {
      if (reached.has(path) || !isFollowed(path)) continue
      reached.add(path)
      waiting.push(...(outgoing.get(path) ?? []))
    }
    return reached
  }
  const owned = reach(candidates, path => archive.has(path) && OWNED_PARTS.some(start => path.startsWith(start)))
  if (owned.size === 0) return { relationshipsRemoved: 0, partsRemoved: 0, bytesRemoved: 0 }
  // Only models can be named without a relationship, and the search for their names reads every part.
  const others = [...owned].some(isModel) ? [...archive.entries.keys()].filter(path => path.endsWith('.xml') && !owned.has(path)) : []
  const models = new Set(others.flatMap(path => [...model3dRefs(live.get(path) ?? archive.readText(path) ?? '')]))
  const needed = [...owned].filter(path => models.has(path) || [...(incoming.get(path) ?? [])].some(source => !owned.has(source)))
  const kept = reach(needed, path => owned.has(path))
  const unused = [...owned].filter(path => !kept.has(path))
  return { relationshipsRemoved: 0, partsRemoved: unused.length, bytesRemoved: removeParts(archive, unused) }
}

/** The picture of a diagram is related to the slide, but named only in the diagram's data. */
function diagramDrawings(archive: PackageArchive, slidePath: string, { type, target }: Relationship): string[] {
  const data = relationshipKind(type) === 'diagramData' ? archive.readText(resolveRelTarget(slidePath, target)) : null
  const drawing = data === null ? undefined : firstTagAttr(data, 'dsp:dataModelExt', 'relId')
  return drawing === undefined ? [] : [drawing]
}

function isModel(path: string): boolean {
  return path.startsWith('ppt/media/media')
}

function removeParts(archive: PackageArchive, paths: Iterable<string>): number {
  let bytes = 0
  const gone = new Set(paths)
  for (const path of gone) {
    bytes += archive.readBytes(path)?.length ?? 0
    archive.entries.delete(path)
    archive.entries.delete(relsPathFor(path))
  }
  const types = archive.readText(CONTENT_TYPES_PATH)
  if (types !== null && gone.size > 0) archive.writeText(CONTENT_TYPES_PATH, removeContentTypes(types, gone))
  return bytes
}

function model3dRefs(xml: string): Set<string> {
  return new Set(Array.from(xml.matchAll(MODEL_3D_REF), ([, path]) => path!))
}

function attributeValues(xml: string): Set<string> {
  const values = new Set<string>()
  const tags = new TagCursor(xml)
  while (tags.next()) if (tags.kind !== 'close') for (const value of rawAttrs(tags.text).values()) values.add(value)
  return values
}
