// The drawing that programs store beside a diagram: the shapes of a slide under another prefix.

import { at, attr, childrenOf, findChild, findChildren, intAttr, rootOf, type XNode } from '../../../office-graphics/xml'
import type { SlideElement } from '../../model'
import type { ParseContext } from '../parse-context'
import { parseSpShape } from '../shapes/shapes'

/**
 * Shapes inside groups are not read. `textColors` are by the model ids of the shapes. What holds a text is named after that id and the
 * diagram, whose copies have the same ids.
 */
export function parseDiagramDrawing(
  xml: string,
  slide: ParseContext,
  textColors: ReadonlyMap<string, string>,
  diagramId: string,
): SlideElement[] {
  // Diagrams have styles of their own, whatever the presentation wants for other texts.
  const { defaultTextStyle: _, ...ctx } = slide
  const drawing = rootOf(xml.replaceAll('<dsp:', '<p:').replaceAll('</dsp:', '</p:'))
  return findChildren(at(drawing, 'p:spTree'), 'p:sp').flatMap(shape => {
    const modelId = attr(shape, 'modelId') ?? ''
    const color = findChild(shape, 'p:txBody') && textColors.get(modelId)
    return shapeAndText(color ? withTextColor(shape, color) : shape).map(part => {
      const parsed = parseSpShape(part, { originalXml: '' }, ctx)
      return parsed.text && modelId ? { ...parsed, nvId: `${diagramId}-${modelId}` } : parsed
    })
  })
}

/** Text may have a box of its own, which turns with its shape: it becomes a text box over the shape. */
function shapeAndText(shape: XNode): XNode[] {
  const textBox = findChild(shape, 'p:txXfrm')
  const body = findChild(shape, 'p:txBody')
  if (!textBox || !body) return [shape]
  const rot = (intAttr(at(shape, 'p:spPr', 'a:xfrm'), 'rot') ?? 0) + (intAttr(textBox, 'rot') ?? 0)
  const properties: XNode[] = [
    { 'a:xfrm': childrenOf(textBox), ':@': { rot: String(rot) } },
    { 'a:prstGeom': [], ':@': { prst: 'rect' } },
    { 'a:noFill': [] },
    { 'a:ln': [{ 'a:noFill': [] }] },
  ]
  const nonVisual = findChildren(shape, 'p:nvSpPr')
  const fontRefs = findChildren(at(shape, 'p:style'), 'a:fontRef')
  return [
    { 'p:sp': childrenOf(shape).filter(child => child !== body) },
    { 'p:sp': [...nonVisual, { 'p:spPr': properties }, { 'p:style': fontRefs }, body] },
  ]
}

/** Runs without a colour of their own take it from the style. */
function withTextColor(shape: XNode, color: string): XNode {
  const fontRef: XNode = { 'a:fontRef': [{ 'a:srgbClr': [], ':@': { val: color.slice(1) } }], ':@': { idx: 'minor' } }
  const references = childrenOf(at(shape, 'p:style')).filter(child => !('a:fontRef' in child))
  return { 'p:sp': [...childrenOf(shape).filter(child => !('p:style' in child)), { 'p:style': [...references, fontRef] }] }
}
