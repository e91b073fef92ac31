// Groups around elements that are there.

import { element } from '../../../office-graphics/markup'
import type { Offset, Slide, SlideElement } from '../../model'
import { creationIdXml } from '../creation-id'
import { nextCNvPrId } from '../shape-ids'

/** The box around others as they stand before they are turned. */
export function calcBoundingBox(elements: readonly Pick<SlideElement, 'transform'>[]): Offset {
  const boxes = elements.map(({ transform }) => transform.offset)
  const x = Math.min(...boxes.map(box => box.x))
  const y = Math.min(...boxes.map(box => box.y))
  return { x, y, cx: Math.max(...boxes.map(box => box.x + box.cx)) - x, cy: Math.max(...boxes.map(box => box.y + box.cy)) - y }
}

/** The children keep their places on the slide. */
export function buildGrpSpXml(slide: Slide, { x, y, cx, cy }: Offset, childrenXml: string): string {
  const id = nextCNvPrId(slide)
  const nonVisual = element('p:cNvPr', { id, name: `Group ${id}` }, creationIdXml()) + '<p:cNvGrpSpPr/><p:nvPr/>'
  const place = ['a:off', 'a:chOff'].map(name => element(name, { x, y }))
  const size = ['a:ext', 'a:chExt'].map(name => element(name, { cx, cy }))
  const xfrm = element('a:xfrm', {}, [place[0], size[0], place[1], size[1]].join(''))
  return element('p:grpSp', {}, element('p:nvGrpSpPr', {}, nonVisual) + element('p:grpSpPr', {}, xfrm) + childrenXml)
}
