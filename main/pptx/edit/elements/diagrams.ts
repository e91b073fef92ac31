// The drawing that a file keeps beside a diagram. Other programs show it as it is, however large the diagram's frame is.

import { editFirst, findElements, firstTag, firstTagAttr, intAttr, setAttrs, startTagOf } from '../../../office-graphics/markup'
import { relativeTarget, resolveRelTarget } from '../../../office-graphics/package'
import { rotToDeg, stretchedBox } from '../../../office-graphics/geometry'
import { applySplices } from '../../../office-graphics/xml'
import type { OpenedDeck, PackageArchive, Slide, SlideElement } from '../../model'
import { addNumberedPart, addRelationship, dropRelationships, packageRelationshipGraph, withScaledLetters } from '../../writer'

const DRAWING_TYPE = 'application/vnd.ms-office.drawingml.diagramDrawing+xml'

interface Size {
  cx: number
  cy: number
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

/** Copied slides share it until one of them needs another. */
function ownDrawing(archive: PackageArchive, slidePath: string, xml: string): string | undefined {
  const rels = archive.readRels(slidePath)
  const data = rels.get(firstTagAttr(xml, 'dgm:relIds', 'r:dm') ?? '')
  const id = data && firstTagAttr(archive.readText(resolveRelTarget(slidePath, data.target)) ?? '', 'dsp:dataModelExt', 'relId')
  const drawing = id === undefined ? undefined : rels.get(id)
  const path = drawing && resolveRelTarget(slidePath, drawing.target)
  if (!path || !archive.has(path)) return undefined
  if ((packageRelationshipGraph(archive).incoming.get(path)?.size ?? 0) < 2) return path
  const copy = addNumberedPart(archive, 'ppt/diagrams/drawing', '.xml', archive.readText(path)!, DRAWING_TYPE)
  dropRelationships(archive, slidePath, new Set([id!]))
  addRelationship(archive, slidePath, { id: id!, kind: drawing.type, target: relativeTarget(slidePath, copy) })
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
