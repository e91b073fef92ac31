import { relationshipKind, resolveRelTarget } from '../../../office-graphics/package'
import type { OpenedDeck, PackageArchive } from '../../model'
import { rereadBackdrop, wasRead } from '../../reader'
import {
  dropRelationships,
  getSections,
  packageRelationshipGraph,
  patchSlideXml,
  removePartWithOwnedResources,
  setSections,
  unregisterSlide,
  withoutLinks,
  withoutSlideRefs,
} from '../../writer'
import { editElement } from '../elements/edit-element'

/** With everything that only the slide needed, and all that led to it. False for the only slide. */
export function deleteSlide(opened: OpenedDeck, index: number): boolean {
  const { deck, archive } = opened
  const slide = deck.slides[index]
  if (!slide || deck.slides.length === 1 || !unregisterSlide(archive, slide.path)) return false
  deck.slides.splice(index, 1)
  unlink(opened, slide.path)
  removePartWithOwnedResources(archive, slide.path)
  const sections = getSections(opened)
  if (sections.length > 0) setSections(opened, sections)
  return true
}

/** A later slide may get the same path, and links must not lead there. */
function unlink(opened: OpenedDeck, path: string): void {
  const { deck, archive } = opened
  for (const owner of packageRelationshipGraph(archive).incoming.get(path) ?? []) {
    const ids = idsLeadingTo(archive, owner, path)
    const slide = deck.slides.find(other => other.path === owner)
    for (const el of slide?.elements ?? []) {
      const xml = withoutLinks(el.anchor.originalXml, ids)
      if (xml !== el.anchor.originalXml) editElement(opened, { slide: slide!, el }, old => withoutLinks(old, ids))
    }
    const text = slide ? null : archive.readText(owner)
    if (text !== null) archive.writeText(owner, withoutSlideRefs(withoutLinks(text, ids), ids))
    dropRelationships(archive, owner, ids)
    for (const other of deck.slides) {
      const isBased = other.layoutPath === owner || other.masterPath === owner
      if (isBased && wasRead(other)) rereadBackdrop(archive, other, patchSlideXml(other))
    }
  }
}

function idsLeadingTo(archive: PackageArchive, owner: string, path: string): Set<string> {
  const rels = Array.from(archive.readRels(owner))
  return new Set(
    rels.flatMap(([id, { type, target }]) => (relationshipKind(type) === 'slide' && resolveRelTarget(owner, target) === path ? id : [])),
  )
}
