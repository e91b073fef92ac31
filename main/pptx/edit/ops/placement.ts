// Where elements stand, and in what order.

import type { ConnectionRef, Slide, SlideElement } from '../../model'
import * as writer from '../../writer'
import { elementSpid, isConnectorXml, matchesElementRef } from '../../writer'
import { freeDiagramShapes } from '../elements/diagram-shapes'
import { freeConnectors, withConnections } from '../elements/connections'
import { withEnds, type LineEnd, type Point } from '../elements/connector-routes'
import { editElement, storedXml } from '../elements/edit-element'
import { canBeGrouped, groupElements as makeGroup, insideGroup, ungroupElement as dissolveGroup } from '../elements/groups'
import { gluedTo, moveElements } from '../elements/placement'
import type { EditOp, Operation } from '../script/edit-op'
import { isFields, isLength, readRect, requireIndex } from '../script/fields'
import { ensure, insist, needs } from '../script/refusals'
import { groupChild, resolveEditable, resolveElement, resolveGroup, resolveSlide } from '../script/targets'
import { resizeTable } from '../tables/sizes'

const DIRECTIONS = ['front', 'back', 'forward', 'backward']

export const deleteElement: Operation = (op, ctx) => {
  const { slide, id, el, group } = resolveEditable(ctx, op, { allowPart: true })
  ensure(op, el, `no child "${id}" in group "${group?.id}".`)
  const place = { slide, el, ...(group && { group }) }
  const gone = writer.cNvPrIdsInXml(storedXml(place))
  const isLast = group?.children.every(child => child === el)
  return () => {
    // A group that held nothing else would stay unseen.
    const isDeleted =
      group && !isLast ? editElement(ctx.opened, place, () => '') : writer.deleteElement(ctx.opened, slide, (group ?? el).id)
    ensure(op, isDeleted, `element "${el.id}" could not be removed.`)
    writer.pruneTimingForSpids(slide, gone)
    freeConnectors(ctx.opened, slide, gone)
    return { before: { type: el.type } }
  }
}

export const setTransform: Operation = (op, ctx) => {
  const isOnSlide = op.group != null && op.absBox != null
  const box = readRect(op, isOnSlide ? 'absBox' : 'box')
  const { slide, id, el, group } = resolveEditable(ctx, op, { allowPart: true })
  ensure(op, el, `no child "${id}" in group "${group?.id}".`)
  const rotDeg = typeof op.rotDeg === 'number' && Number.isFinite(op.rotDeg) ? op.rotDeg : 0
  const { offset: before, rot, flipH, flipV } = el.transform
  const offset = group && isOnSlide ? insideGroup(group, el, box, rotDeg * 60_000) : box
  const place = { slide, el, ...(group && { group }) }
  return () => {
    const size = op.resizeTableGrid === true && el.type === 'table' ? resizeTable(ctx.opened, place, box) : undefined
    const transform = { offset: { ...offset, ...size }, rot: Math.round((rotDeg % 360) * 60_000), flipH, flipV }
    const isMoved = moveElements(ctx.opened, slide, [{ ...place, transform }])
    ensure(op, isMoved, `the child slice for "${id}" could not be located inside group "${group?.id}".`)
    return { ...(!group && { before: { ...before, rot } }), after: { ...offset, rotDeg } }
  }
}

export const setConnectorEndpoints: Operation = (op, ctx) => {
  const { slide, el } = resolveElement(ctx, op)
  ensure(op, isConnectorXml(el.anchor.originalXml), `element "${el.id}" is not a connector.`)
  const [p1, p2] = [readPoint(op, 'p1'), readPoint(op, 'p2')]
  const connections = { start: readConnection(op, slide, 'start'), end: readConnection(op, slide, 'end') }
  return () => {
    const glued = 'connection' in el ? el.connection : undefined
    const endAt = (point: Point, end: 'start' | 'end'): LineEnd => {
      const to = connections[end] === undefined ? glued?.[end] : connections[end]
      return { ...gluedTo(slide, to), ...point }
    }
    const [start, end] = [endAt(p1, 'start'), endAt(p2, 'end')]
    editElement(ctx.opened, { slide, el }, xml => withConnections(withEnds(xml, el, start, end), connections))
    return { before: { ...el.transform.offset }, after: { p1, p2 } }
  }
}

export const flipElements: Operation = (op, ctx) => {
  const { index, slide } = resolveSlide(ctx, op)
  const { els, axis } = op
  needs(op, Array.isArray(els) && els.length > 0, '"els": a non-empty element id array.')
  needs(op, axis === 'h' || axis === 'v', '"axis": "h" or "v".')
  const group = op.group == null ? undefined : resolveGroup(op, { index, slide })
  const found = els.flatMap((ref: unknown): SlideElement | [] => {
    const el = group ? groupChild(slide, group, ref).el : slide.elements.find(element => matchesElementRef(element, String(ref)))
    return el ?? []
  })
  ensure(op, found.length > 0, `none of [${els.join(', ')}] are flippable on slide ${index}.`)
  return () => {
    // One that is named twice is as it was.
    const flipped = Array.from(new Set(found)).filter(el => found.filter(other => other === el).length % 2 === 1)
    const moves = flipped.map(el => {
      const { flipH, flipV, ...transform } = el.transform
      const isHorizontal = axis === 'h'
      const turned = { ...transform, flipH: flipH !== isHorizontal, flipV: flipV === isHorizontal }
      return { el, transform: turned, ...(group && { group }) }
    })
    moveElements(ctx.opened, slide, moves)
    return { after: { flipped: found.length } }
  }
}

export const reorderElement: Operation = (op, ctx) => {
  const { slide, el } = resolveElement(ctx, op)
  const { dir } = op
  needs(op, DIRECTIONS.includes(dir as string), '"dir": front/back/forward/backward.')
  const from = slide.elements.indexOf(el)
  const last = slide.elements.length - 1
  const to = dir === 'front' ? last : dir === 'back' ? 0 : from + (dir === 'forward' ? 1 : -1)
  ensure(op, to !== from && to >= 0 && to <= last, `element "${el.id}" is already at that extreme.`)
  return () => {
    slide.elements.splice(to, 0, ...slide.elements.splice(from, 1))
    slide.structureDirty = true
    return { after: dir }
  }
}

export const groupElements: Operation = (op, ctx) => {
  const { index, slide } = resolveSlide(ctx, op)
  const { els } = op
  needs(op, Array.isArray(els) && els.length >= 2, '"els": at least two element ids.')
  const found = els.flatMap((ref: unknown) => slide.elements.find(element => matchesElementRef(element, String(ref))) ?? [])
  const elements = [...new Set(found)]
  const refusal = 'the elements could not be grouped (check the ids exist and are groupable, which titles and other placeholders are not).'
  ensure(op, canBeGrouped(elements), refusal)
  return () => {
    const id = makeGroup(ctx.opened, index, elements)
    ensure(op, id, refusal)
    return { created: [id] }
  }
}

export const ungroupElement: Operation = (op, ctx) => {
  const { index, el } = resolveElement(ctx, op, { types: ['group', 'passthrough'] })
  const isDiagram = el.type === 'passthrough'
  insist(op, !isDiagram || el.kind === 'smartart', 'works on groups and diagrams.')
  return () => {
    if (!isDiagram) dissolveGroup(ctx.opened, index, el)
    else ensure(op, freeDiagramShapes(ctx.opened, index, el), `diagram "${el.id}" has no drawing whose shapes could be freed.`)
    return { before: { group: el.id } }
  }
}

function readPoint(op: EditOp, field: 'p1' | 'p2'): Point {
  const point = op[field]
  const { x, y } = isFields(point) ? point : {}
  needs(op, isLength(x) && isLength(y), `"${field}": an EMU point {x, y}.`)
  return { x, y }
}

function readConnection(op: EditOp, slide: Slide, end: 'start' | 'end'): ConnectionRef | null | undefined {
  const connection = op[end]
  if (connection == null) return connection as null | undefined
  const { targetId, idx } = isFields(connection) ? connection : {}
  const target = slide.elements.find(element => matchesElementRef(element, String(targetId)))
  const id = target && elementSpid(target)
  ensure(op, id != null, `${end}.targetId "${String(targetId)}" does not resolve on this slide (null detaches explicitly).`)
  requireIndex(op, idx, `${end}.idx`)
  return { id, idx: idx as number }
}
