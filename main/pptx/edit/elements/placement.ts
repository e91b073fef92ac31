// Where elements stand, and the connectors that follow them.

import type { ConnectionRef, ElementTransform, GroupElement, OpenedDeck, Slide, SlideElement } from '../../model'
import { elementSpid, patchElementXfrm } from '../../writer'
import { connectionPoint, lineEnds, withEnds, type LineEnd } from './connector-routes'
import { stretchDiagram } from './diagrams'
import { editElement, type ElementPlace } from './edit-element'
import { outsideGroup } from './groups'

/** An element and where it is to stand. */
export interface Move extends Omit<ElementPlace, 'slide'> {
  transform: ElementTransform
}

/** Connectors that are glued to the elements follow. False, and the rest stays, for a child that its group's XML does not show. */
export function moveElements(opened: OpenedDeck, slide: Slide, moves: readonly Move[]): boolean {
  const isMoved = moves.every(move => moveElement(opened, slide, move))
  const moved = new Set(moves.flatMap(({ el }) => idsIn(el)))
  followMoved(opened, slide, moved)
  for (const group of new Set(moves.flatMap(move => move.group ?? []))) followMoved(opened, slide, moved, group)
  return isMoved
}

function moveElement(opened: OpenedDeck, slide: Slide, { transform, ...place }: Move): boolean {
  stretchDiagram(opened, slide, place.el, transform.offset)
  return editElement(opened, { slide, ...place }, xml => patchElementXfrm({ transform }, xml))
}

/** What a group holds moves with it. */
function idsIn(el: SlideElement): number[] {
  return [elementSpid(el) ?? [], el.type === 'group' ? el.children.flatMap(idsIn) : []].flat()
}

/** The lines of the slide itself, or those of a group. */
function followMoved(opened: OpenedDeck, slide: Slide, moved: ReadonlySet<number>, group?: GroupElement): void {
  const now = group && slide.elements.find(({ id }) => id === group.id)
  const elements = group ? (now?.type === 'group' ? now.children : []) : slide.elements
  for (const el of elements) {
    const { start, end } = ('connection' in el && el.connection) || {}
    if (![start, end].some(ref => ref && moved.has(ref.id))) continue
    const [from, to] = lineEnds(el)
    const [first, last] = [gluedTo({ elements }, start) ?? from, gluedTo({ elements }, end) ?? to]
    editElement(opened, { slide, el, ...(group && { group }) }, xml => withEnds(xml, el, first, last, el.transform.rot))
  }
}

/** Nothing where the slide does not show what the line is glued to. */
export function gluedTo({ elements }: Pick<Slide, 'elements'>, ref: ConnectionRef | null | undefined): LineEnd | undefined {
  const el = ref && findShown(elements, ref.id)
  return el ? connectionPoint(el, ref.idx) : undefined
}

/** The child of a group stands where the group shows it. */
function findShown(elements: readonly SlideElement[], spid: number): SlideElement | undefined {
  for (const el of elements) {
    if (elementSpid(el) === spid) return el
    const child = el.type === 'group' && findShown(el.children, spid)
    if (child) return { ...child, transform: outsideGroup(el, child.transform) }
  }
  return undefined
}
