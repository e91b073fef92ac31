// The drawing that a file keeps beside a diagram. Other programs show it as it is, however large the diagram's frame is.

import {
  attributeText,
  editFirst,
  findElements,
  firstTag,
  firstTagAttr,
  intAttr,
  setAttrs,
  startTagOf,
} from '../../../office-graphics/markup'
import { relativeTarget, resolveRelTarget } from '../../../office-graphics/package'
import { rotToDeg, stretchedBox } from '../../../office-graphics/geometry'
import { applySplices } from '../../../office-graphics/xml'
import type { OpenedDeck, PackageArchive, ShapeElement, Slide, SlideElement } from '../../model'
import { addNumberedPart, addRelationship, matchesElementRef, packageRelationshipGraph, withScaledLetters } from '../../writer'
import { editElement } from './edit-element'

/**
 * The keys also serve as the beginning of the file names that copies get.
 */
const PART_TYPES = {
  data: 'application/vnd.openxmlformats-officedocument.drawingml.diagramData+xml',
  drawing: 'application/vnd.ms-office.drawingml.diagramDrawing+xml',
}

interface Size {
  cx: number
  cy: number
}

/** Those that can be edited: nobody has written down what is only shown in place of a drawing. */
export function diagramTexts(element: SlideElement): ShapeElement[] {
  const shapes = (element.type === 'passthrough' && element.previewShapes) || []
  // Without an nvId a text could not be traced back to its shape in the drawing, as the modelId is
  // taken from it.
  return shapes.flatMap(shape => ((shape.type === 'text' || shape.type === 'shape') && shape.text && shape.nvId ? shape : []))
}

/** The one that `ref` names. */
export function diagramText(element: SlideElement, ref: unknown): ShapeElement | undefined {
  return diagramTexts(element).find(text => matchesElementRef(text, String(ref)))
}

/** Stretches the drawing of a diagram with its frame. All other elements stay. */
export function stretchDiagram(opened: OpenedDeck, slide: Slide, el: SlideElement, { cx, cy }: Size): void {
  // The old size comes from `el`, so this has to run with the record from before the resize. A
  // width or height of zero would give no usable scale.
  const { offset: old } = el.transform
  if (el.type !== 'passthrough' || el.kind !== 'smartart' || !old.cx || !old.cy || (old.cx === cx && old.cy === cy)) return
  const parts = ownParts(opened, slide, el)
  if (!parts) return
  const { archive } = opened
  const scale = { x: cx / old.cx, y: cy / old.cy }
  const drawing = archive.readText(parts.drawing)!
  // Letters have one size for both directions, so they follow the smaller scale: in a frame twice
  // as wide and equally high they stay as they are.
  archive.writeText(parts.drawing, withScaledLetters(withStretchedBoxes(drawing, scale), Math.min(scale.x, scale.y)))
}

export interface DiagramParts {
  /** What the diagram says, from which other programs draw it anew. */
  data: string
  drawing: string
}

/** Copies share them until one of them needs others. Nothing without a drawing. */
export function ownParts(opened: OpenedDeck, slide: Slide, diagram: SlideElement): DiagramParts | undefined {
  const { archive } = opened
  const parts = partsOf(archive, slide, diagram)
  if (!parts) return undefined
  // Counts what leads to a part from anywhere in the package, such as the same diagram on two
  // slides.
  const { incoming } = packageRelationshipGraph(archive)
  // A copy on the same slide can use the very same relationship, which the count above does not
  // reveal. Its XML does, also where it stands inside a group.
  const isNamed = ({ id, anchor }: SlideElement): boolean =>
    id !== diagram.id && anchor.originalXml.includes(attributeText('r:dm', parts.dataId))
  const isShared = [parts.data, parts.drawing].some(path => incoming.get(path)!.size > 1) || slide.elements.some(isNamed)
  if (!isShared) return parts
  // The drawing goes first, because the copied data must name its new relationship. Both are
  // copied even if one alone is shared, as the data lead to the drawing.
  const drawing = copyOf(archive, slide, 'drawing', parts.drawing, parts.drawingId)
  const data = copyOf(archive, slide, 'data', parts.data, parts.dataId)
  archive.writeText(
    data.path,
    editFirst(archive.readText(data.path)!, 'dsp:dataModelExt', tag => setAttrs(tag, { relId: drawing.id })),
  )
  // This replaces the record in the slide, so the caller's `diagram` is out of date afterwards.
  // That is why partsOf looks it up again by id.
  editElement(opened, { slide, el: diagram }, xml => editFirst(xml, 'dgm:relIds', tag => setAttrs(tag, { 'r:dm': data.id })))
  return { data: data.path, drawing: drawing.path }
}

/**
 * Goes from the frame to the data and from there to the drawing, for example rId2 to data1.xml,
 * whose relId rId3 gives drawing1.xml.
 */
export function partsOf(archive: PackageArchive, slide: Slide, diagram: SlideElement) {
  const now = slide.elements.find(({ id }) => id === diagram.id) ?? diagram
  const rels = archive.readRels(slide.path)
  const pathOf = (id: string): string => resolveRelTarget(slide.path, rels.get(id)?.target ?? '')
  const dataId = firstTagAttr(now.anchor.originalXml, 'dgm:relIds', 'r:dm') ?? ''
  const data = pathOf(dataId)
  // Although it is written in the data, this id belongs to the relationships of the slide.
  const drawingId = firstTagAttr(archive.readText(data) ?? '', 'dsp:dataModelExt', 'relId') ?? ''
  const drawing = pathOf(drawingId)
  // An id that the slide does not know, or a drawing that is not in the archive, counts as no
  // drawing.
  return rels.has(drawingId) && archive.has(drawing) ? { data, dataId, drawing, drawingId } : undefined
}

/** With all that the part relates to, and related to the slide as the part is. */
function copyOf(archive: PackageArchive, { path: slidePath }: Slide, part: keyof typeof PART_TYPES, path: string, id: string) {
  const copy = addNumberedPart(archive, `ppt/diagrams/${part}`, '.xml', archive.readText(path)!, PART_TYPES[part])
  // The ids stay the same, since the copied text refers to them, as r:embed does for a picture.
  for (const [own, { type: kind, target, external }] of archive.readRels(path)) {
    addRelationship(archive, copy, external ? { id: own, kind, target, isExternal: true } : { id: own, kind, target })
  }
  // Taken over from the old relationship, as data and drawing are related by different kinds.
  const kind = archive.readRels(slidePath).get(id)!.type
  return { path: copy, id: addRelationship(archive, slidePath, { kind, target: relativeTarget(slidePath, copy) }) }
}

/**
 * The place of a text is kept apart from that of its shape, so both are stretched; otherwise the
 * text would end up beside it.
 */
function withStretchedBoxes(xml: string, scale: { x: number; y: number }): string {
  const places = ['a:xfrm', 'dsp:txXfrm'].flatMap(name => findElements(xml, name))
  return applySplices(
    xml,
    places.map(({ from, to }) => ({ from, to, insert: stretched(xml.slice(from, to), scale) })),
  )
}

/**
 * The turn matters because a box turned by 90 degrees has its width along the height of the
 * drawing. Missing numbers count as 0, and results are rounded because the file holds whole units.
 */
function stretched(xfrm: string, scale: { x: number; y: number }): string {
  const length = (tag: string, name: string): number => intAttr(firstTag(xfrm, tag), name) ?? 0
  const box = { x: length('a:off', 'x'), y: length('a:off', 'y'), cx: length('a:ext', 'cx'), cy: length('a:ext', 'cy') }
  const { x, y, cx, cy } = stretchedBox(box, rotToDeg(intAttr(startTagOf(xfrm), 'rot') ?? 0), scale)
  const moved = editFirst(xfrm, 'a:off', tag => setAttrs(tag, { x: Math.round(x), y: Math.round(y) }))
  return editFirst(moved, 'a:ext', tag => setAttrs(tag, { cx: Math.round(cx), cy: Math.round(cy) }))
}
