// The shapes of a diagram on their own: from then on it is none, and every shape can be edited as any other.

import {
  editChild,
  editFirst,
  element,
  elementsOf,
  firstElement,
  firstTag,
  hasTag,
  intAttr,
  rawAttr,
  setAttrs,
  startTagOf,
  withoutElements,
} from '../../../office-graphics/markup'
import type { GroupElement, OpenedDeck, PassthroughElement, Slide } from '../../model'
import { addRelationship, buildGrpSpXml, deleteElement, insertRawElements, nextCNvPrId } from '../../writer'
import { diagramTexts, partsOf } from './diagrams'
import { ungroupElement } from './groups'
import { withNamespaces } from './namespaces'

const SHAPE_ORDER = ['p:nvSpPr', 'p:spPr', 'p:style', 'p:txBody']
/** How far the middles of a text and its shape lie apart, in sizes of the shape. */
const ASIDE = 0.05
const TEXT_BOX = '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/><a:ln><a:noFill/></a:ln>'

/** False for a diagram without a drawing, which has no shapes to free. */
export function freeDiagramShapes(opened: OpenedDeck, slideIndex: number, diagram: PassthroughElement): boolean {
  const slide = opened.deck.slides[slideIndex]!
  const first = nextCNvPrId(slide) + 1
  const shapes = shapesOf(opened, slide, diagram).map((xml, index) => withNonVisual(xml, first + index))
  if (shapes.length === 0) return false
  const group = buildGrpSpXml(slide, diagram.transform.offset, shapes.join(''))
  const at = slide.elements.indexOf(diagram)
  deleteElement(opened, slide, diagram.id)
  const fresh = insertRawElements(opened, slideIndex, at, [editFirst(group, 'a:chOff', tag => setAttrs(tag, { x: 0, y: 0 }))])
  ungroupElement(opened, slideIndex, fresh!.elements[at] as GroupElement)
  return true
}

/** As a slide would hold them, still in the space of the diagram. */
function shapesOf({ archive }: OpenedDeck, slide: Slide, diagram: PassthroughElement): string[] {
  const path = partsOf(archive, slide, diagram)?.drawing
  if (path === undefined) return []
  const ids = new Map(
    Array.from(archive.readRels(path), ([id, { type: kind, target, external }]) => [
      id,
      addRelationship(archive, slide.path, external ? { kind, target, isExternal: true } : { kind, target }),
    ]),
  )
  const drawing = archive.readText(path)!
  return elementsOf(drawing, 'dsp:sp').flatMap(shape => {
    const modelId = rawAttr(startTagOf(shape), 'modelId') ?? ''
    const named = withNamespaces(shape, firstTag(drawing, 'dsp:drawing') ?? '').replaceAll(/(<\/?)dsp:/g, '$1p:')
    const related = named.replaceAll(/(\sr:\w+=")([^"]+)/g, (whole, name: string, id: string) => (ids.has(id) ? name + ids.get(id) : whole))
    const color = diagramTexts(diagram).find(({ nvId }) => nvId?.endsWith(`-${modelId}`))?.text?.paragraphs[0]?.runs[0]?.color
    return shapeAndText(setAttrs(color ? withTextColor(related, color) : related, { modelId: null, 'xmlns:dsp': null }))
  })
}

/** A text that is turned against its shape, or stands aside in it, becomes a text box over it. */
function shapeAndText(xml: string): string[] {
  const place = firstElement(xml, 'p:txXfrm')
  const shape = withoutElements(xml, 'p:txXfrm')
  if (!place || !hasTag(shape, 'a:t')) return [shape]
  const own = firstElement(shape, 'a:xfrm') ?? ''
  const rot = intAttr(startTagOf(place), 'rot') ?? 0
  const isAside = (['x', 'y'] as const).some(axis => Math.abs(middleOf(place, axis) - middleOf(own, axis)) > ASIDE * lengthOf(own, axis))
  if (rot === 0 && !isAside) return [shape]
  const turned = rot + (intAttr(startTagOf(own), 'rot') ?? 0)
  const xfrm = setAttrs(place.replaceAll(/(<\/?)p:txXfrm/g, '$1a:xfrm'), { rot: turned })
  return [withoutElements(shape, 'p:txBody'), editChild(shape, SHAPE_ORDER, 'p:spPr', () => element('p:spPr', {}, xfrm + TEXT_BOX))]
}

function middleOf(xfrm: string, axis: 'x' | 'y'): number {
  return (intAttr(firstTag(xfrm, 'a:off'), axis) ?? 0) + lengthOf(xfrm, axis) / 2
}

function lengthOf(xfrm: string, axis: 'x' | 'y'): number {
  return intAttr(firstTag(xfrm, 'a:ext'), `c${axis}`) ?? 0
}

function withTextColor(xml: string, color: string): string {
  const reference = element('a:fontRef', { idx: 'minor' }, element('a:srgbClr', { val: color.slice(1, 7) }))
  return editFirst(xml, 'a:fontRef', () => reference)
}

function withNonVisual(xml: string, id: number): string {
  const nonVisual = `${element('p:cNvPr', { id, name: `Shape ${id}` })}<p:cNvSpPr/><p:nvPr/>`
  return editChild(xml, SHAPE_ORDER, 'p:nvSpPr', () => element('p:nvSpPr', {}, nonVisual))
}
