// A slide that takes the place of another one: it looks different, and is still the one that people have notes and comments on.

import { relationshipKind, relativeTarget, resolveRelTarget } from '../../../office-graphics/package'
import type { OpenedDeck, PackageArchive, Slide } from '../../model'
import {
  addRelationship,
  copySlideNotes,
  followSlide,
  getSlideTransition,
  isSlideHidden,
  readSlideAdvanceTimeXml,
  setSlideAdvanceTime,
  setSlideHidden,
  setSlideTransition,
} from '../../writer'
import { deleteSlide } from './delete-slide'
import { returnLinks } from './slide-links'

/** Removes the slide at `index`. Its notes, its comments, the links to it and its part in a show go to `heir`. */
export function replaceSlide(opened: OpenedDeck, index: number, heir: Slide): boolean {
  const { deck, archive } = opened
  const old = deck.slides[index]
  if (!old) return false
  copySlideNotes(archive, old.path, heir.path)
  shareComments(archive, old.path, heir.path)
  if (isSlideHidden(old)) setSlideHidden(heir, true)
  const [transition, advanceTime] = [getSlideTransition(old), readSlideAdvanceTimeXml(old.bodySuffix)]
  if (transition !== 'none') setSlideTransition(heir, transition)
  if (advanceTime !== null) setSlideAdvanceTime(heir, advanceTime)
  if (!deleteSlide(opened, index)) return false
  returnLinks(opened, old.path, heir.path)
  followSlide(archive, heir.path)
  return true
}

function shareComments(archive: PackageArchive, from: string, to: string): void {
  for (const { type, target } of archive.readRels(from).values()) {
    // Those of the newer kind stand in a part whose relationship has a type of its own.
    if (relationshipKind(type) === 'comments')
      addRelationship(archive, to, { kind: type, target: relativeTarget(to, resolveRelTarget(from, target)) })
  }
}
