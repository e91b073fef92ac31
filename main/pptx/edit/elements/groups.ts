// Elements into a group, and out of it again.

import {
  element,
  firstElement,
  firstTag,
  flagAttr,
  hasTag,
  intAttr,
  rawAttr,
  readRoot,
  startTagOf,
  withoutElements,
} from '../../../office-graphics/markup'
import type { ElementTransform, GroupElement, Offset, OpenedDeck, SlideElement } from '../../model'
import {
  FILL_TAGS,
  buildGrpSpXml,
  calcBoundingBox,
  editShapeProperty,
  elementSpid,
  findInGroup,
  insertRawElements,
  patchElementXfrm,
  patchedElementXml,
  pruneTimingForSpids,
} from '../../writer'
import { sliceGroupChildren } from '../../reader'
import { rotToDeg, stretchedBox } from '../../../office-graphics/geometry'
import { withNamespaces } from './namespaces'

const FULL_TURN = 360 * 60_000
const GROUPABLE: readonly SlideElement['type'][] = ['text', 'shape', 'picture']
/** What a group says of itself. */
const OWN_PARTS = ['p:nvGrpSpPr', 'p:grpSpPr', 'p:extLst']

/** In a group, a text loses what it has from its layout: other programs show it in another size, elsewhere. */
export function canBeGrouped(elements: readonly SlideElement[]): boolean {
  const isPlaceholder = (element: SlideElement): boolean => 'placeholder' in element && element.placeholder !== undefined
  return elements.length >= 2 && elements.every(element => GROUPABLE.includes(element.type) && !isPlaceholder(element))
}

/** What covers what stays as it was: the group stands where the topmost of its elements stood. Answers the id of the group. */
export function groupElements(opened: OpenedDeck, slideIndex: number, elements: readonly SlideElement[]): string | undefined {
  const slide = opened.deck.slides[slideIndex]!
  const grouped = slide.elements.filter(element => elements.includes(element))
  const xml = buildGrpSpXml(slide, calcBoundingBox(grouped), grouped.map(onItsOwn).join(''))
  const at = slide.elements.indexOf(grouped.at(-1)!) + 1 - grouped.length
  slide.elements = slide.elements.filter(element => !elements.includes(element))
  return insertRawElements(opened, slideIndex, at, [xml])?.elements[at]?.id
}

/** A picture may have its place and its outline from the layout. */
function onItsOwn(el: SlideElement): string {
  const xml = patchedElementXml(el)
  if (!hasTag(xml, 'p:ph')) return xml
  const prst = (el.type === 'picture' && el.presetGeometry) || 'rect'
  const outline = element('a:prstGeom', { prst }, '<a:avLst/>')
  const placed = patchElementXfrm(el, withoutElements(xml, 'p:ph'))
  return editShapeProperty(placed, ['a:custGeom', 'a:prstGeom'], own => own ?? outline)
}

/** The children stay where they stood, also above and below other elements, and as they were turned and mirrored with the group. */
export function ungroupElement(opened: OpenedDeck, slideIndex: number, group: GroupElement): void {
  const slide = opened.deck.slides[slideIndex]!
  const groupXml = patchedElementXml(group)
  const parts = readRoot(groupXml)?.children.filter(({ name }) => !OWN_PARTS.includes(name)) ?? []
  const children = parts.map(({ from, to }) => xmlOutside(group, groupXml, groupXml.slice(from, to)))
  const at = slide.elements.indexOf(group)
  slide.elements = slide.elements.filter(element => element !== group)
  // The group's own animations go; those of its children stay.
  pruneTimingForSpids(slide, new Set([elementSpid(group) ?? 0]))
  insertRawElements(opened, slideIndex, at, children)
}

function xmlOutside(group: GroupElement, groupXml: string, childXml: string): string {
  const xml = withNamespaces(childXml, startTagOf(groupXml))
  const id = rawAttr(firstTag(xml, 'p:cNvPr'), 'id')
  // Hidden children have no record, and neither have those that come out of a group of this one.
  const transform = group.children.find(({ nvId }) => nvId === id)?.transform ?? transformIn(xml)
  const fill = fillOf(groupXml)
  const filled = editShapeProperty(xml, FILL_TAGS, own => (own?.startsWith('<a:grpFill') ? fill : own))
  return patchElementXfrm({ transform: outsideGroup(group, transform) }, filled)
}

/** What a group holds as an element of its own, where and as it is seen. */
export function standingAlone(group: GroupElement, child: SlideElement): SlideElement {
  const xmlOf = (around: GroupElement, xml: string): string | undefined => {
    for (const slice of sliceGroupChildren(xml)) {
      const id = rawAttr(firstTag(slice.xml, 'p:cNvPr'), 'id')
      const found = around.children.find(({ nvId }) => nvId !== undefined && nvId === id)
      const own = found === child ? slice.xml : found?.type === 'group' ? xmlOf(found, slice.xml) : undefined
      if (own !== undefined) return xmlOutside(around, xml, own)
    }
    return undefined
  }
  const originalXml = xmlOf(group, patchedElementXml(group)) ?? ''
  return { ...child, anchor: { originalXml }, transform: transformIn(originalXml) }
}

/** What its children may have in place of a fill of their own. */
function fillOf(groupXml: string): string | undefined {
  const properties = firstElement(groupXml, 'p:grpSpPr') ?? ''
  const fill = readRoot(properties)?.children.find(({ name }) => FILL_TAGS.includes(name))
  return fill && properties.slice(fill.from, fill.to)
}

/** A box on the slide in the space in which the child stands, which may be that of a group of the group. `rot` is how it is turned. */
export function insideGroup(group: GroupElement, child: SlideElement, box: Offset, rot: number): Offset {
  const own = inSpaceOf(group, box, rot)
  const holds = (other: SlideElement): other is GroupElement =>
    other.type === 'group' && findInGroup(other, el => el === child) !== undefined
  const inner = group.children.includes(child) ? undefined : group.children.find(holds)
  return inner ? insideGroup(inner, child, own, rot) : own
}

function inSpaceOf(group: GroupElement, box: Offset, rot: number): Offset {
  const { outer, inner, scaleX, scaleY } = spaceOf(group)
  const fromGroup = { ...box, x: box.x - outer.x, y: box.y - outer.y }
  const { x, y, cx, cy } = stretchedBox(fromGroup, rotToDeg(rot), { x: 1 / scaleX, y: 1 / scaleY })
  return { x: Math.round(x) + inner.x, y: Math.round(y) + inner.y, cx: Math.round(cx), cy: Math.round(cy) }
}

/** Where a child stands that is turned, mirrored and stretched with its group. */
export function outsideGroup(group: GroupElement, transform: ElementTransform): ElementTransform {
  return turnedWith(group, { ...transform, offset: stretchedWith(group, transform) })
}

function stretchedWith(group: GroupElement, { offset: box, rot }: ElementTransform): Offset {
  const { outer, inner, scaleX, scaleY } = spaceOf(group)
  const fromGroup = { ...box, x: box.x - inner.x, y: box.y - inner.y }
  const stretched = stretchedBox(fromGroup, rotToDeg(rot), { x: scaleX, y: scaleY })
  return { ...stretched, x: stretched.x + outer.x, y: stretched.y + outer.y }
}

/** What stands on the slide as if the group were upright, as the group shows it. A group is mirrored before it is turned. */
function turnedWith({ transform: { offset: outer, rot, flipH, flipV } }: GroupElement, child: ElementTransform): ElementTransform {
  const { x, y, cx, cy } = child.offset
  const right = (x + cx / 2 - outer.x - outer.cx / 2) * (flipH ? -1 : 1)
  const down = (y + cy / 2 - outer.y - outer.cy / 2) * (flipV ? -1 : 1)
  const angle = (rotToDeg(rot) * Math.PI) / 180
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)]
  const offset = {
    x: Math.round(outer.x + outer.cx / 2 + right * cos - down * sin - cx / 2),
    y: Math.round(outer.y + outer.cy / 2 + right * sin + down * cos - cy / 2),
    cx,
    cy,
  }
  const own = flipH === flipV ? child.rot : -child.rot
  return { offset, rot: (own + rot + FULL_TURN) % FULL_TURN, flipH: child.flipH !== flipH, flipV: child.flipV !== flipV }
}

/** Without a space of its own, a group has that of the slide. */
function spaceOf({ transform: { offset: outer }, childOffset: inner = outer }: GroupElement) {
  return { outer, inner, scaleX: (inner.cx && outer.cx / inner.cx) || 1, scaleY: (inner.cy && outer.cy / inner.cy) || 1 }
}

function transformIn(xml: string): ElementTransform {
  const xfrm = firstElement(xml, 'a:xfrm') ?? firstElement(xml, 'p:xfrm') ?? ''
  const length = (tag: string, name: string): number => intAttr(firstTag(xfrm, tag), name) ?? 0
  return {
    offset: { x: length('a:off', 'x'), y: length('a:off', 'y'), cx: length('a:ext', 'cx'), cy: length('a:ext', 'cy') },
    rot: intAttr(startTagOf(xfrm), 'rot') ?? 0,
    flipH: flagAttr(startTagOf(xfrm), 'flipH'),
    flipV: flagAttr(startTagOf(xfrm), 'flipV'),
  }
}
