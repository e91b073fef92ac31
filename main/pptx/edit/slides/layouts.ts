// The layout of a slide that is there.

import { firstTag, intAttr, rawAttr, setAttrs, startTags } from '../../../office-graphics/markup'
import { EMU_PER_PX } from '../../../office-graphics/geometry'
import { relationshipKind, relativeTarget } from '../../../office-graphics/package'
import {
  LAYOUTS_FOLDER,
  type ElementTransform,
  type Offset,
  type OpenedDeck,
  type PackageArchive,
  type ShapeElement,
  type Slide,
  type SlideElement,
} from '../../model'
import { ownPlace, parseLayoutPlaceholders, type LayoutPlaceholder, type PlaceholderRef } from '../../reader'
import {
  addRelationship,
  appendRawElements,
  deleteElement,
  dropRelationships,
  editShapeProperty,
  hasOwnPlace,
  hasWords,
  materializeSlide,
  nextCNvPrId,
  patchElementXfrm,
  placeholderSpXml,
} from '../../writer'
import { editElement } from '../elements/edit-element'

/** These fill no place of a layout. */
const FURNITURE = ['ftr', 'sldNum', 'dt']
/** What text may stand in; all others hold pictures and the like. */
const TEXT_TYPES = ['title', 'ctrTitle', 'body', 'subTitle', 'obj', '']

export function isLayout(archive: PackageArchive, path: string): boolean {
  return path.startsWith(`${LAYOUTS_FOLDER}slideLayout`) && archive.has(path)
}

/**
 * Each text takes a place of its own on the new layout, and one that finds none stays where it stands. Empty places that the layout does
 * not know go, and those that the slide lacks come.
 */
export function setSlideLayout(opened: OpenedDeck, index: number, layoutPath: string): void {
  const { deck, archive } = opened
  const slide = deck.slides[index]!
  const { layoutPath: oldLayout = '' } = slide
  const oldSlots = parseLayoutPlaceholders(archive, oldLayout)
  /** What somebody has moved away from there stays. What had no place goes to the one that it has now. */
  const whereLayoutHas = slide.elements.filter(el => {
    const ref = placeholderOf(el)
    const place = ref && (slotByOrder(oldSlots, slide, el) ?? ownPlace(archive, oldLayout, ref)?.offset)
    return !place || isSamePlace(place, el.transform.offset)
  })
  const isWhereLayoutHas = (el: SlideElement): boolean => whereLayoutHas.some(({ id }) => id === el.id)
  const slots = parseLayoutPlaceholders(archive, layoutPath)
  const texts = slide.elements.filter(isPlacedText)
  const taken = assignSlots(texts, slots)
  const moved = thatMayMove(slide, texts, el => taken.get(el))
  const free = slots.filter(slot => ![...taken.values()].includes(slot))
  for (const el of slide.elements.filter(isEmptyPlace)) {
    const slot = free.find(candidate => isSameSlot(candidate, placeholderOf(el)!))
    if (!slot) {
      deleteElement(opened, slide, el.id)
      continue
    }
    free.splice(free.indexOf(slot), 1)
    editElement(opened, { slide, el }, xml => inSlot(isWhereLayoutHas(el) ? placedIn(xml, slots, slot) : xml, slot))
  }
  let number = highestNumber(archive, layoutPath, slide)
  for (const el of texts) {
    const ref = placeholderOf(el)!
    // The number of one that is left over may be that of another's place, from which other programs would take its look.
    const slot = taken.get(el) ?? { type: ref.type ?? '', idx: String(++number) }
    editElement(opened, { slide, el }, xml => {
      const named = inSlot(xml, slot)
      if (!moved.has(el)) return hasOwnPlace(xml) ? named : patchElementXfrm({ transform: el.transform }, named)
      return isWhereLayoutHas(el) ? placedIn(named, slots, taken.get(el)!) : named
    })
  }
  const old = Array.from(archive.readRels(slide.path)).find(([, { type }]) => relationshipKind(type) === 'slideLayout')
  if (old) dropRelationships(archive, slide.path, new Set([old[0]]))
  const target = relativeTarget(slide.path, layoutPath)
  addRelationship(archive, slide.path, { ...(old && { id: old[0] }), kind: 'slideLayout', target })

  // Several may have the same name.
  const filled = slide.elements.flatMap(el => placeholderOf(el) ?? [])
  const missing = slots.filter(slot => {
    const at = filled.findIndex(ref => isSameSlot(slot, ref))
    return at < 0 || filled.splice(at, 1).length === 0
  })
  const id = nextCNvPrId(slide)
  const added = missing.map((placeholder, at) => placeholderSpXml(placeholder, id + at))
  if (!appendRawElements(opened, index, added)) materializeSlide(opened, index)
}

/** Placeholders stand where their layout has them again. One that it lacks stays where it is, and nothing comes to lie on its text. */
export function resetSlideLayout(opened: OpenedDeck, index: number): void {
  const slide = opened.deck.slides[index]!
  const { layoutPath = '' } = slide
  const texts = slide.elements.filter(isPlacedText)
  const slots = parseLayoutPlaceholders(opened.archive, layoutPath)
  const placeOf = (el: SlideElement): Offset | undefined => ownPlace(opened.archive, layoutPath, placeholderOf(el)!)?.offset
  const moved = thatMayMove(slide, texts, el => {
    const slot = slotByOrder(slots, slide, el)
    if (slot) return slot
    const isFirst = texts.find(other => isSameSlot(asSlot(placeholderOf(other)!), placeholderOf(el)!)) === el
    return isFirst ? placeOf(el) : undefined
  })
  for (const el of slide.elements) {
    const isMeant = isPlacedText(el) ? moved.has(el) : isEmptyPlace(el) && placeOf(el) !== undefined
    const slot = slotByOrder(slots, slide, el)
    if (isMeant && hasOwnPlace(el.anchor.originalXml)) {
      editElement(opened, { slide, el }, xml => (slot ? placedIn(xml, slots, slot) : withoutPlace(xml)))
    }
  }
}

/** What is filled, and finds no place of its own on the layout, stands where `placeOf` says. */
export function keepPlaces(
  opened: OpenedDeck,
  slide: Slide,
  layoutPath: string,
  placeOf: (el: SlideElement, ref: PlaceholderRef) => ElementTransform | undefined,
): void {
  for (const el of slide.elements) {
    const ref = placeholderOf(el)
    if (!ref || isEmptyPlace(el) || hasOwnPlace(el.anchor.originalXml) || ownPlace(opened.archive, layoutPath, ref)) continue
    const transform = placeOf(el, ref)
    if (transform) editElement(opened, { slide, el }, xml => patchElementXfrm({ transform }, xml))
  }
}

/** The highest number of all placeholders that the slide has, or gets from its layout and master. */
function highestNumber(archive: PackageArchive, layoutPath: string, slide: Slide): number {
  const { masterPath = '' } = archive.resolveSlideChain(layoutPath)
  const texts = [...[layoutPath, masterPath].map(path => archive.readText(path) ?? ''), ...slide.elements.map(el => el.anchor.originalXml)]
  return texts.flatMap(xml => startTags(xml, 'p:ph')).reduce((highest, tag) => Math.max(highest, intAttr(tag, 'idx') ?? 0), 0)
}

/** Texts of one kind stay in their order; those that are left over take what is free. */
function assignSlots(texts: readonly ShapeElement[], slots: readonly LayoutPlaceholder[]): Map<SlideElement, LayoutPlaceholder> {
  const taken = new Map<SlideElement, LayoutPlaceholder>()
  const free = slots.filter(({ type }) => TEXT_TYPES.includes(type))
  const take = (el: SlideElement, slot: LayoutPlaceholder | undefined): void => {
    if (!slot) return
    taken.set(el, slot)
    free.splice(free.indexOf(slot), 1)
  }
  for (const kind of new Set(texts.map(el => kindOf(placeholderOf(el)!)))) {
    const alike = texts.filter(el => kindOf(placeholderOf(el)!) === kind)
    const offered = free.filter(slot => kindOf(slot) === kind)
    const own = alike.map(el => offered.find(slot => isSameSlot(slot, placeholderOf(el)!)))
    const areOwn = own.every((slot, at) => slot && own.indexOf(slot) === at)
    alike.forEach((el, at) => take(el, (areOwn ? own : offered)[at]))
  }
  for (const el of texts) {
    const isTitle = kindOf(placeholderOf(el)!) === 'title'
    if (!taken.has(el) && !isTitle) {
      take(
        el,
        free.find(slot => kindOf(slot) !== 'title'),
      )
    }
  }
  return taken
}

/** Those whose new place covers no words that stay where they are, unless they stood over them before. */
function thatMayMove(
  { elements }: Slide,
  texts: readonly ShapeElement[],
  newPlace: (el: SlideElement) => Offset | undefined,
): ReadonlySet<SlideElement> {
  const moved = new Set<SlideElement>(texts.filter(el => newPlace(el)))
  const others = elements.filter(el => placeholderOf(el) === undefined && (el.type === 'table' || ('text' in el && hasWords(el.text))))
  for (let isSettled = false; !isSettled;) {
    const staying = texts.filter(el => !moved.has(el))
    const covers = (el: SlideElement, { transform: { offset } }: SlideElement): boolean => areOver(newPlace(el)!, offset)
    const covering = [...moved].filter(
      el =>
        staying.some(other => covers(el, other)) ||
        others.some(other => covers(el, other) && !areOver(el.transform.offset, other.transform.offset)),
    )
    for (const el of covering) moved.delete(el)
    isSettled = covering.length === 0
  }
  return moved
}

function isSamePlace(a: Offset, b: Offset): boolean {
  return (['x', 'y', 'cx', 'cy'] as const).every(name => Math.abs(a[name] - b[name]) <= EMU_PER_PX)
}

/** More than their edges. */
function areOver(a: Offset, b: Offset): boolean {
  const [width, height] = [Math.min(a.x + a.cx, b.x + b.cx) - Math.max(a.x, b.x), Math.min(a.y + a.cy, b.y + b.cy) - Math.max(a.y, b.y)]
  return width > Math.min(a.cx, b.cx) / 10 && height > Math.min(a.cy, b.cy) / 10
}

/** Written as the layout has it: other programs find the place by its kind as well as by its number. */
function inSlot(xml: string, { type, idx, sz, orient }: Pick<LayoutPlaceholder, 'type' | 'idx' | 'sz' | 'orient'>): string {
  const tag = firstTag(xml, 'p:ph')!
  return xml.replace(tag, () => setAttrs(tag, { type: type || null, orient: orient ?? null, sz: sz ?? null, idx: idx || null }))
}

/** Some programs number no place of a layout. What stands in one of several with the same name has to tell its place itself. */
function placedIn(xml: string, slots: readonly LayoutPlaceholder[], slot: LayoutPlaceholder): string {
  const { x, y, cx, cy } = slot
  const isOnlyOne = slots.every(other => other === slot || !isSameSlot(other, slot))
  return isOnlyOne
    ? withoutPlace(xml)
    : patchElementXfrm({ transform: { offset: { x, y, cx, cy }, rot: 0, flipH: false, flipV: false } }, xml)
}

/** The one of several with the same name. */
function slotByOrder(slots: readonly LayoutPlaceholder[], { elements }: Slide, el: SlideElement): LayoutPlaceholder | undefined {
  const ref = placeholderOf(el)
  const alike = ref ? slots.filter(slot => isSameSlot(slot, ref)) : []
  if (alike.length < 2) return undefined
  const others = elements.filter(other => {
    const own = placeholderOf(other)
    return own && isSameSlot(alike[0]!, own)
  })
  return alike[others.findIndex(({ id }) => id === el.id)]
}

function withoutPlace(xml: string): string {
  return editShapeProperty(xml, 'a:xfrm', () => undefined)
}

function isEmptyPlace(el: SlideElement): boolean {
  return placeholderOf(el) !== undefined && (el.type === 'text' || el.type === 'shape') && !hasWords(el.text)
}

function isPlacedText(el: SlideElement): el is ShapeElement {
  return placeholderOf(el) !== undefined && (el.type === 'text' || el.type === 'shape') && hasWords(el.text)
}

/** The placeholder of what stands in a place of the layout. */
function placeholderOf({ anchor }: SlideElement): PlaceholderRef | undefined {
  const tag = firstTag(anchor.originalXml, 'p:ph')
  const type = rawAttr(tag, 'type')
  return tag === undefined || FURNITURE.includes(type ?? '') ? undefined : { type, idx: rawAttr(tag, 'idx') }
}

function asSlot({ type = '', idx = '' }: PlaceholderRef): Pick<LayoutPlaceholder, 'type' | 'idx'> {
  return { type, idx }
}

/** What text stands in goes by its number, but there is one title. */
function isSameSlot(slot: Pick<LayoutPlaceholder, 'type' | 'idx'>, ref: PlaceholderRef): boolean {
  const areTitles = [slot, ref].map(({ type }) => kindOf({ type }) === 'title')
  return areTitles[0] || areTitles[1] ? areTitles[0] === areTitles[1] : (slot.idx || '0') === (ref.idx || '0')
}

function kindOf({ type = '' }: PlaceholderRef): string {
  if (type === 'title' || type === 'ctrTitle') return 'title'
  return type === '' ? 'obj' : type
}
