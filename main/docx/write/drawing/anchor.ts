// The frame of a floating drawing: where it stands, in which layer, and how the text goes around it.

import { FIRST_LAYER } from '../../../office-graphics/ink'
import { WP_NS } from '../../../office-graphics/package'
import type { ImageWrap } from '../../model'
import { element, findElements, joinXml, splitXmlChildren, type Attributes } from '../../../office-graphics/markup'
import { namespaceAttributes } from '../../package'

export interface PositionOffset {
  /** In EMU. */
  x: number
  y: number
  /** What both are measured from; by default the column and the paragraph. */
  relativeTo?: string
}

interface Layer {
  zOrder: number
  behindDoc: boolean
  /** Room for the text at both sides, in EMU. */
  sideDistance?: number
}

/** What only a floating drawing has. */
export const PLACEMENT = [
  'wp:simplePos',
  'wp:positionH',
  'wp:positionV',
  'wp:wrapNone',
  'wp:wrapSquare',
  'wp:wrapTight',
  'wp:wrapThrough',
  'wp:wrapTopAndBottom',
]

/** An eighth of an inch. */
const PICTURE_SIDE_DISTANCE = 114_300

/** `content` is all that an anchor holds, from `wp:simplePos` to the graphic. */
export function anchorXml({ zOrder, behindDoc, sideDistance = 0 }: Layer, content: string, namespaces: Attributes = {}): string {
  const attributes = {
    ...namespaces,
    'xmlns:wp': WP_NS,
    distT: '0',
    distB: '0',
    distL: sideDistance,
    distR: sideDistance,
    simplePos: '0',
    relativeHeight: FIRST_LAYER + zOrder,
    behindDoc: Number(behindDoc),
    locked: '0',
    layoutInCell: '1',
    allowOverlap: '1',
  }
  return element('wp:anchor', attributes, content)
}

export function positionXml(horizontal: string, vertical: string, { x, y }: PositionOffset): string {
  return (
    '<wp:simplePos x="0" y="0"/>' +
    element('wp:positionH', { relativeFrom: horizontal }, element('wp:posOffset', {}, String(Math.round(x)))) +
    element('wp:positionV', { relativeFrom: vertical }, element('wp:posOffset', {}, String(Math.round(y))))
  )
}

/** Makes the drawing of a picture paragraph float; a picture that floated already gets its new place. All else in it stays. */
export function applyImageWrap(xml: string, wrap: ImageWrap, offset?: PositionOffset, zOrder = 0): string {
  const drawing = findElements(xml, 'wp:anchor')[0] ?? findElements(xml, 'wp:inline')[0]
  if (!drawing) return xml
  const children = splitXmlChildren(xml.slice(drawing.contentFrom, drawing.contentTo))
  const outline = children.find(child => child.name === (wrap.startsWith('tight') ? 'wp:wrapTight' : 'wp:wrapThrough'))
  const others = children.filter(child => !PLACEMENT.includes(child.name))
  const properties = others.findIndex(child => child.name === 'wp:docPr' || child.name === 'a:graphic')
  // Some writers declare here what the picture inside needs.
  const namespaces = namespaceAttributes(xml.slice(drawing.from, drawing.contentFrom))
  const position = offset
    ? positionXml(offset.relativeTo ?? 'column', offset.relativeTo ?? 'paragraph', offset)
    : alignedPositionXml(wrap.endsWith('-right') ? 'right' : wrap === 'topBottom' ? 'center' : 'left')
  const anchor = anchorXml(
    { zOrder, behindDoc: wrap === 'behind', sideDistance: PICTURE_SIDE_DISTANCE },
    position + joinXml(others.slice(0, properties)) + wrapXml(wrap, outline?.xml) + joinXml(others.slice(properties)),
    namespaces,
  )
  return xml.slice(0, drawing.from) + anchor + xml.slice(drawing.to)
}

function alignedPositionXml(align: string): string {
  return (
    '<wp:simplePos x="0" y="0"/>' +
    element('wp:positionH', { relativeFrom: 'column' }, element('wp:align', {}, align)) +
    element('wp:positionV', { relativeFrom: 'paragraph' }, element('wp:posOffset', {}, '0'))
  )
}

/** A tight wrap needs an outline: without the one that the file had, the text goes around the picture's box. */
function wrapXml(wrap: ImageWrap, outline: string | undefined): string {
  if (wrap === 'topBottom') return '<wp:wrapTopAndBottom/>'
  if (wrap === 'behind' || wrap === 'front') return '<wp:wrapNone/>'
  return (!wrap.startsWith('square') && outline) || '<wp:wrapSquare wrapText="bothSides"/>'
}
