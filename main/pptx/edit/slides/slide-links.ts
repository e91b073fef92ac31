// The links that lead to a slide, which go with it and come back with it.

import { relationshipKind, resolveRelTarget } from '../../../office-graphics/package'
import type { OpenedDeck, PackageArchive } from '../../model'
import { rereadBackdrop, wasRead } from '../../reader'
import {
  dropRelationships,
  goneSlides,
  packageRelationshipGraph,
  patchSlideXml,
  relatePart,
  rememberLinks,
  withLinks,
  withoutLinks,
  withoutSlideRefs,
} from '../../writer'
import { editElement } from '../elements/edit-element'

/** Nothing may lead to a part that is gone. The links are remembered, should the slide come back. */
export function dropLinks(opened: OpenedDeck, path: string): void {
  const { archive } = opened
  for (const owner of packageRelationshipGraph(archive).incoming.get(path) ?? []) {
    const ids = idsLeadingTo(archive, owner, path)
    rememberLinks(archive, path, owner, textOf(opened, owner), ids)
    editShapes(opened, owner, xml => withoutSlideRefs(withoutLinks(xml, ids), ids))
    dropRelationships(archive, owner, ids)
  }
}

/** Those that led to a slide that is gone: to this one, or to that in its place. */
export function returnLinks(opened: OpenedDeck, gone: string, path = gone): void {
  const links = goneSlides(opened.archive).get(gone)?.links ?? []
  for (const owner of new Set(links.map(link => link.owner))) {
    const own = links.filter(link => link.owner === owner)
    const text = textOf(opened, owner)
    if (withLinks(text, own, '') === text) continue
    const id = relatePart(opened.archive, owner, 'slide', path)
    editShapes(opened, owner, xml => withLinks(xml, own, id))
  }
}

/** Edits the shapes of a slide, or of a layout or master, which others show. */
function editShapes(opened: OpenedDeck, owner: string, edit: (xml: string) => string): void {
  const { deck, archive } = opened
  const slide = deck.slides.find(({ path }) => path === owner)
  for (const el of slide?.elements ?? []) {
    const isEdited = edit(el.anchor.originalXml) !== el.anchor.originalXml
    if (isEdited) editElement(opened, { slide: slide!, el }, edit)
  }
  const text = slide ? null : archive.readText(owner)
  if (text !== null) archive.writeText(owner, edit(text))
  for (const other of deck.slides) {
    const isBased = other.layoutPath === owner || other.masterPath === owner
    if (isBased && wasRead(other)) rereadBackdrop(archive, other, patchSlideXml(other))
  }
}

function textOf({ deck, archive }: OpenedDeck, owner: string): string {
  const slide = deck.slides.find(({ path }) => path === owner)
  return (slide ? patchSlideXml(slide) : archive.readText(owner)) ?? ''
}

function idsLeadingTo(archive: PackageArchive, owner: string, path: string): Set<string> {
  const rels = Array.from(archive.readRels(owner))
  return new Set(
    rels.flatMap(([id, { type, target }]) => (relationshipKind(type) === 'slide' && resolveRelTarget(owner, target) === path ? id : [])),
  )
}
