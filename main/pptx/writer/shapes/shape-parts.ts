// The parts of a shape in the order that the format wants, and edits of a shape that a file writes in several ways.

import { ElementFinder, editChild, findElements } from '../../../office-graphics/markup'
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
  const editOne = (shape: string): string => {
    // Only what a picture shows may have alternatives, not the picture.
    const [forms] = name === 'p:blipFill' ? findElements(shape, 'mc:AlternateContent') : []
    if (!forms) return editChild(shape, SHAPE_ORDER, name, edit)
    return shape.slice(0, forms.from) + editAlternatives(shape.slice(forms.from, forms.to), edit) + shape.slice(forms.to)
  }
  return xml.startsWith('<mc:AlternateContent') ? editAlternatives(xml, editOne) : editOne(xml)
}

function editAlternatives(xml: string, edit: (form: string) => string | undefined): string {
  const finder = new ElementFinder(xml)
  const forms = ['mc:Choice', 'mc:Fallback'].flatMap(branch =>
    Array.from(finder.all(branch)).flatMap(({ contentFrom, contentTo }) => [...finder.children(contentFrom, contentTo)]),
  )
  return applySplices(
    xml,
    forms.map(({ from, to }) => ({ from, to, insert: edit(xml.slice(from, to)) ?? '' })),
  )
}

/** Edits one of the properties of a shape, picture or group, such as "a:ln". A shape without any properties stays. */
export function editShapeProperty(xml: string, name: string | readonly string[], edit: Edit): string {
  return editShapePart(xml, ['p:spPr', 'p:grpSpPr'], properties => properties && editChild(properties, PROPERTIES_ORDER, name, edit))
}
