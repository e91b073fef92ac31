// The drawing that a file keeps beside a diagram. Other programs show it as it is, however large the diagram's frame is.

import { editFirst, findElements, firstTag, firstTagAttr, intAttr, setAttrs, startTagOf } from '../../../office-graphics/markup'
import { relativeTarget, resolveRelTarget } from '../../../office-graphics/package'
import { rotToDeg, stretchedBox } from '../../../office-graphics/geometry'
import { applySplices } from '../../../office-graphics/xml'
import type { OpenedDeck, PackageArchive, ShapeElement, Slide, SlideElement } from '../../model'
import {
  addNumberedPart,
  addRelationship,
  dropRelationships,
  matchesElementRef,
  packageRelationshipGraph,
  withScaledLetters,
} from '../../writer'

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
  return shapes.flatMap(shape => ((shape.type === 'text' || shape.type === 'shape') && shape.text && shape.nvId ? shape : []))
}

/** The one that `ref` names. */
export function diagramText(element: SlideElement, ref: unknown): ShapeElement | undefined {
  return diagramTexts(element).find(text => matchesElementRef(text, String(ref)))
}

/** Stretches the drawing of a diagram with its frame. All other elements stay. */
export function stretchDiagram({ archive }: OpenedDeck, slide: Slide, el: SlideElement, { cx, cy }: Size): void {
  const { offset: old } = el.transform
  if (el.type !== 'passthrough' || el.kind !== 'smartart' || !old.cx || !old.cy || (old.cx === cx && old.cy === cy)) return
  const path = ownDrawing(archive, slide.path, el.anchor.originalXml)
  if (path === undefined) return
  const scale = { x: cx / old.cx, y: cy / old.cy }
  archive.writeText(path, withScaledLetters(withStretchedBoxes(archive.readText(path)!, scale), Math.min(scale.x, scale.y)))
}

export function ownDrawing(archive: PackageArchive, slidePath: string, frameXml: string): string | undefined {
  const data = diagramData(archive, slidePath, frameXml)
  const id = data && firstTagAttr(archive.readText(data.path) ?? '', 'dsp:dataModelExt', 'relId')
  return id === undefined ? undefined : ownPart(archive, slidePath, id, 'drawing')
}

/** What the diagram says, from which other programs draw it anew. */
export function ownData(archive: PackageArchive, slidePath: string, frameXml: string): string | undefined {
  const data = diagramData(archive, slidePath, frameXml)
  return data && ownPart(archive, slidePath, data.id, 'data')
}

function diagramData(archive: PackageArchive, slidePath: string, frameXml: string): { id: string; path: string } | undefined {
  const id = firstTagAttr(frameXml, 'dgm:relIds', 'r:dm') ?? ''
  const data = archive.readRels(slidePath).get(id)
  return data && { id, path: resolveRelTarget(slidePath, data.target) }
}

/** Copied slides share it until one of them needs another. */
function ownPart(archive: PackageArchive, slidePath: string, id: string, kind: keyof typeof PART_TYPES): string | undefined {
  const relationship = archive.readRels(slidePath).get(id)
  const path = relationship && resolveRelTarget(slidePath, relationship.target)
  if (!path || !archive.has(path)) return undefined
  if ((packageRelationshipGraph(archive).incoming.get(path)?.size ?? 0) < 2) return path
  const copy = addNumberedPart(archive, `ppt/diagrams/${kind}`, '.xml', archive.readText(path)!, PART_TYPES[kind])
  for (const [own, { type: kind, target, external }] of archive.readRels(path)) {
    addRelationship(archive, copy, external ? { id: own, kind, target, isExternal: true } : { id: own, kind, target })
  }
  dropRelationships(archive, slidePath, new Set([id]))
  addRelationship(archive, slidePath, { id, kind: relationship.type, target: relativeTarget(slidePath, copy) })
  return copy
}

function withStretchedBoxes(xml: string, scale: { x: number; y: number }): string {
  const places = ['a:xfrm', 'dsp:txXfrm'].flatMap(name => findElements(xml, name))
  return applySplices(
    xml,
    places.map(({ from, to }) => ({ from, to, insert: stretched(xml.slice(from, to), scale) })),
  )
}

function stretched(xfrm: string, scale: { x: number; y: number }): string {
  const length = (tag: string, name: string): number => intAttr(firstTag(xfrm, tag), name) ?? 0
  const box = { x: length('a:off', 'x'), y: length('a:off', 'y'), cx: length('a:ext', 'cx'), cy: length('a:ext', 'cy') }
  const { x, y, cx, cy } = stretchedBox(box, rotToDeg(intAttr(startTagOf(xfrm), 'rot') ?? 0), scale)
  const moved = editFirst(xfrm, 'a:off', tag => setAttrs(tag, { x: Math.round(x), y: Math.round(y) }))
  return editFirst(moved, 'a:ext', tag => setAttrs(tag, { cx: Math.round(cx), cy: Math.round(cy) }))
}
