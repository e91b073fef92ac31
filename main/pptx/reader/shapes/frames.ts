// Graphic frames: tables, charts, diagrams and embedded objects.

import { present } from '../../../../common'
import { collectNodes, findChild, type XNode } from '../../../office-graphics/xml'
import type { ElementAnchor, PassthroughElement, PictureElement, SlideElement } from '../../model'
import { at, attr } from '../nodes'
import type { ParseContext } from '../parse-context'
import { parseTable } from '../tables/tables'
import { parseXfrm } from '../transform'
import { uid } from '../uid'
import { parsePicture } from './pictures'

/** What the address of a graphic says of its kind; the first that fits counts. */
const FRAME_KINDS: readonly (readonly [part: string, kind: PassthroughElement['kind']])[] = [
  ['/table', 'table'],
  ['/chart', 'chart'],
  ['/diagram', 'smartart'],
  ['SmartArt', 'smartart'],
  ['/ole', 'ole'],
]

export function graphicFramePassthrough(frame: XNode, anchor: ElementAnchor, ctx: ParseContext): SlideElement {
  const data = at(frame, 'a:graphic', 'a:graphicData')
  const uri = attr(data, 'uri') ?? ''
  const kind = FRAME_KINDS.find(([part]) => uri.includes(part))?.[1] ?? 'unknown'
  const table = kind === 'table' ? findChild(data, 'a:tbl') : undefined
  const element = table && parseTable(frame, table, anchor, ctx)
  if (element) return element
  const transform = parseXfrm(findChild(frame, 'p:xfrm'))
  return present<PassthroughElement>({
    id: uid('gf'),
    type: 'passthrough',
    kind,
    anchor,
    transform,
    previewPicture: kind === 'ole' ? objectPreview(data, { anchor, transform }, ctx) : undefined,
  })
}

/** An element that is kept as it stands. */
export function passthrough(anchor: ElementAnchor, kind: PassthroughElement['kind'], element: XNode = {}): PassthroughElement {
  const xfrm = findChild(at(element, 'p:spPr'), 'a:xfrm') ?? findChild(at(element, 'p:grpSpPr'), 'a:xfrm')
  return { id: uid('pt'), type: 'passthrough', kind, anchor, transform: parseXfrm(xfrm) }
}

/** An object brings its own picture, or names a shape in the slide's old-style drawing that has one. */
function objectPreview(data: XNode, place: Pick<PictureElement, 'anchor' | 'transform'>, ctx: ParseContext): PictureElement | undefined {
  const picture = collectNodes([data], 'p:pic')[0]
  if (picture && attr(at(picture, 'p:blipFill', 'a:blip'), 'r:embed')) return parsePicture(picture, place.anchor, ctx)
  const object = collectNodes([data], 'p:oleObj')[0]
  const mediaRef = ctx.vmlPreviews?.get((object && attr(object, 'spid')) ?? '')
  return mediaRef ? { id: uid('olepic'), type: 'picture', ...place, mediaRef } : undefined
}
