// What an edit has left to be read anew, while the rest of the slide keeps its records.

import type { PackageArchive, Slide, SlideElement } from '../model'
import { buildDecorations } from './decorations'
import { parseShapeFragment, parseSlide, slideFrame } from './parse-slide'
import { scanSlide } from './scan-slide'
import { slideContext } from './slide-context'

/** The element with another text. It keeps its ids, so whoever shows the slide still finds it. */
export function rereadElement(archive: PackageArchive, slide: Slide, element: SlideElement, originalXml: string): SlideElement {
  const name = /^<([^\s/>]+)/.exec(originalXml)?.[1] ?? ''
  const ctx = slideContext(archive, slide.path, slide.originalXml)
  return withIdsOf(element, parseShapeFragment({ name }, originalXml, { ...element.anchor, originalXml }, ctx))
}

/** What is drawn under the elements. `slideXml` is the slide as it stands. */
export function rereadBackdrop(archive: PackageArchive, slide: Slide, slideXml: string): void {
  const scan = scanSlide(slideXml)
  const ctx = slideContext(archive, slide.path, slideXml)
  const { bgOwn, masterSpHidden } = slideFrame(slideXml, scan, slide)
  const { background } = parseSlide(slideXml, { ...scan, elements: [] }, ctx)
  const decorations = buildDecorations(archive, { path: slide.path, originalXml: slideXml }, ctx)
  const backdrop = { bgOwn, masterSpHidden, background, decorations: decorations.length > 0 ? decorations : undefined }
  for (const [field, value] of Object.entries(backdrop)) {
    if (value === undefined) delete slide[field as keyof typeof backdrop]
    else Object.assign(slide, { [field]: value })
  }
}

/** Children of groups go by their ids in the drawing. */
function withIdsOf(old: SlideElement, fresh: SlideElement): SlideElement {
  if (old.type !== 'group' || fresh.type !== 'group') return { ...fresh, id: old.id }
  // Two may bear the same id: the first one has it.
  const known = new Map(old.children.toReversed().map(child => [child.nvId, child]))
  const children = fresh.children.map(child => {
    const before = child.nvId === undefined ? undefined : known.get(child.nvId)
    return before ? withIdsOf(before, child) : child
  })
  return { ...fresh, id: old.id, children }
}
