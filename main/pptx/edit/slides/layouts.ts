// The layout of a slide that is there.

import { firstTag, rawAttr } from '../../../office-graphics/markup'
import { relationshipKind, relativeTarget } from '../../../office-graphics/package'
import { LAYOUTS_FOLDER, type OpenedDeck, type PackageArchive } from '../../model'
import { hasPlace, parseLayoutPlaceholders } from '../../reader'
import {
  addRelationship,
  appendRawElements,
  dropRelationships,
  editShapeProperty,
  materializeSlide,
  nextCNvPrId,
  placeholderSpXml,
} from '../../writer'
import { editElement } from '../elements/edit-element'

/** These fill no place of a layout. */
const FUNCTION_TYPES = ['ftr', 'sldNum', 'dt']

export function isLayout(archive: PackageArchive, path: string): boolean {
  return path.startsWith(`${LAYOUTS_FOLDER}slideLayout`) && archive.has(path)
}

/** The slide keeps what it has, and gets the placeholders that it lacks. */
export function setSlideLayout(opened: OpenedDeck, index: number, layoutPath: string): void {
  const { deck, archive } = opened
  const slide = deck.slides[index]!
  const old = Array.from(archive.readRels(slide.path)).find(([, { type }]) => relationshipKind(type) === 'slideLayout')
  if (old) dropRelationships(archive, slide.path, new Set([old[0]]))
  const target = relativeTarget(slide.path, layoutPath)
  addRelationship(archive, slide.path, { ...(old && { id: old[0] }), kind: 'slideLayout', target })

  const placeholders = slide.elements.flatMap(({ anchor }) => firstTag(anchor.originalXml, 'p:ph') ?? [])
  const filled = placeholders
    .map(tag => ({ type: rawAttr(tag, 'type') ?? '', idx: rawAttr(tag, 'idx') ?? '' }))
    .filter(({ type }) => !FUNCTION_TYPES.includes(type))
    .map(slotOf)
  const missing = parseLayoutPlaceholders(archive, layoutPath).filter(placeholder => !filled.includes(slotOf(placeholder)))
  const id = nextCNvPrId(slide)
  const added = missing.map((placeholder, at) => placeholderSpXml(placeholder, id + at))
  if (!appendRawElements(opened, index, added)) materializeSlide(opened, index)
}

/** Placeholders stand where their layout has them again. One that it lacks stays where it is. */
export function resetSlideLayout(opened: OpenedDeck, index: number): void {
  const slide = opened.deck.slides[index]!
  const { layoutPath = '' } = slide
  for (const el of slide.elements) {
    if ((el.type !== 'text' && el.type !== 'shape') || !el.placeholder) continue
    const tag = firstTag(el.anchor.originalXml, 'p:ph')
    if (!hasPlace(opened.archive, layoutPath, { type: rawAttr(tag, 'type'), idx: rawAttr(tag, 'idx') })) continue
    editElement(opened, { slide, el }, xml => {
      const placed = editShapeProperty(xml, 'a:xfrm', () => undefined)
      return placed === xml ? undefined : placed
    })
  }
}

/** What text stands in goes by its number, but there is one title. */
function slotOf({ type, idx }: { type: string; idx: string }): string {
  return type === 'title' || type === 'ctrTitle' ? 'title' : idx
}
