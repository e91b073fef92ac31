// Where elements stand, and the connectors that follow them.

import type { ConnectionRef, ElementTransform, OpenedDeck, Slide } from '../../model'
import { elementSpid, patchElementXfrm } from '../../writer'
import { connectionPoint, lineEnds, withEnds, type LineEnd } from './connector-routes'
import { stretchDiagram } from './diagrams'
import { editElement, type ElementPlace } from './edit-element'

/** An element and where it is to stand. */
export interface Move extends Omit<ElementPlace, 'slide'> {
  transform: ElementTransform
}

/** Connectors that are glued to the elements follow. False, and the rest stays, for a child that its group's XML does not show. */
export function moveElements(opened: OpenedDeck, slide: Slide, moves: readonly Move[]): boolean {
  const isMoved = moves.every(move => moveElement(opened, slide, move))
  followMoved(opened, slide, new Set(moves.flatMap(({ el, group }) => (group ? [] : (elementSpid(el) ?? [])))))
  return isMoved
}

function moveElement(opened: OpenedDeck, slide: Slide, { transform, ...place }: Move): boolean {
  stretchDiagram(opened, slide, place.el, transform.offset)
  return editElement(opened, { slide, ...place }, xml => patchElementXfrm({ transform }, xml))
}

function followMoved(opened: OpenedDeck, slide: Slide, moved: ReadonlySet<number>): void {
  for (const el of slide.elements) {
    const { start, end } = ('connection' in el && el.connection) || {}
    if (![start, end].some(ref => ref && moved.has(ref.id))) continue
    const [from, to] = lineEnds(el)
    editElement(opened, { slide, el }, xml => withEnds(xml, el, gluedTo(slide, start) ?? from, gluedTo(slide, end) ?? to, el.transform.rot))
  }
}

/** Nothing where the slide does not show what the line is glued to. */
export function gluedTo({ elements }: Slide, ref: ConnectionRef | null | undefined): LineEnd | undefined {
  const el = ref && elements.find(other => elementSpid(other) === ref.id)
  return el ? connectionPoint(el, ref.idx) : undefined
}
