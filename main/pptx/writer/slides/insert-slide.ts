import type { Deck, PackageArchive } from '../../model'
import { parseLayoutPlaceholders } from '../../reader'
import { relatePart } from '../parts'
import { nextSlidePath, registerSlide } from '../presentation'
import { buildSlideXmlWithPlaceholders } from './new-slides'

/**
 * Puts a slide with the empty placeholders of a layout behind another one, and answers its path. The presentation has to read it
 * from there. Nothing when that slide or the layout is missing; only the first slide of a presentation stands behind none.
 */
export function prepareInsertSlideWithLayout(archive: PackageArchive, deck: Deck, sourceIndex: number, layoutPath: string): string | null {
  const source = deck.slides[sourceIndex]
  if ((!source && deck.slides.length > 0) || !archive.has(layoutPath)) return null
  const path = nextSlidePath(archive)
  archive.writeText(path, buildSlideXmlWithPlaceholders(parseLayoutPlaceholders(archive, layoutPath)))
  relatePart(archive, path, 'slideLayout', layoutPath)
  registerSlide(archive, path, source?.path)
  return path
}
