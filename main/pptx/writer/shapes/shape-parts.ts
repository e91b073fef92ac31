// The parts of a shape in the order that the format wants, and edits of a shape that a file writes in several ways.

import { ElementFinder, editChild } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'

export const FILL_TAGS = ['a:noFill', 'a:solidFill', 'a:gradFill', 'a:blipFill', 'a:pattFill', 'a:grpFill']

const SHAPE_ORDER = [
  'p:nvSpPr',
  'p:nvPicPr',
  'p:nvCxnSpPr',
  'p:nvGrpSpPr',
  'p:nvGraphicFramePr',
  'p:xfrm',
  'p:blipFill',
  'p:spPr',
  'p:grpSpPr',
  'p:style',
  'p:txBody',
  'p:txXfrm',
  'p:extLst',
]

const PROPERTIES_ORDER = [
  'a:xfrm',
  'a:custGeom',
  'a:prstGeom',
  ...FILL_TAGS,
  'a:ln',
  'a:effectLst',
  'a:effectDag',
  'a:scene3d',
  'a:sp3d',
  'a:extLst',
]

export function isConnectorXml(xml: string): boolean {
  return /^\s*<p:cxnSp[\s/>]/.test(xml)
}

type Edit = (xml: string | undefined) => string | undefined

/**
 * Edits a part of a shape, such as "p:txBody". An element with alternatives, which older programs read differently, is the same
 * shape several times: all of them are edited.
 */
export function editShapePart(xml: string, name: string | readonly string[], edit: Edit): string {
  if (!xml.startsWith('<mc:AlternateContent')) return editChild(xml, SHAPE_ORDER, name, edit)
  const finder = new ElementFinder(xml)
  const shapes = ['mc:Choice', 'mc:Fallback'].flatMap(branch =>
    Array.from(finder.all(branch)).flatMap(({ contentFrom, contentTo }) => [...finder.children(contentFrom, contentTo)]),
  )
  return applySplices(
    xml,
    shapes.map(({ from, to }) => ({ from, to, insert: editChild(xml.slice(from, to), SHAPE_ORDER, name, edit) })),
  )
}

/** Edits one of the properties of a shape, picture or group, such as "a:ln". A shape without any properties stays. */
export function editShapeProperty(xml: string, name: string | readonly string[], edit: Edit): string {
  return editShapePart(xml, ['p:spPr', 'p:grpSpPr'], properties => properties && editChild(properties, PROPERTIES_ORDER, name, edit))
}
