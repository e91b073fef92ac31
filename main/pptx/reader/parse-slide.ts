// The elements and the background of a slide, layout or master.

import { firstElement, firstTag, flagAttr, hasTag } from '../../office-graphics/markup'
import { at, findChild, findChildren, intAttr, rootOf, textOf, XmlError, xmlParser, type XNode } from '../../office-graphics/xml'
import type { Fill } from '../../office-graphics/paints'
import type { ElementAnchor, Slide, SlideElement } from '../model'
import { parseFill, resolveColorNode } from './paint/fills'
import type { ParseContext } from './parse-context'
import type { ShapeSpan, SlideScan } from './scan-slide'
import { parseElement } from './shapes/elements'
import { graphicFramePassthrough, passthrough } from './shapes/frames'
import { isHiddenElement } from './shapes/non-visual'
import { parsePicture } from './shapes/pictures'
import { parseSpShape } from './shapes/shapes'
import { referencedFill } from './shapes/styled'
import { resolveSchemeColor } from './theme/colors'

/** What is known of a slide before any of its elements is read. */
export function slideFrame(
  slideXml: string,
  { bodyPrefix, bodySuffix }: SlideScan,
  { path, layoutPath, masterPath }: Pick<Slide, 'path' | 'layoutPath' | 'masterPath'>,
): Omit<Slide, 'elements'> {
  return {
    path,
    originalXml: slideXml,
    bodyPrefix,
    bodySuffix,
    ...(layoutPath && { layoutPath }),
    ...(masterPath && { masterPath }),
    ...(hasTag(bodyPrefix, 'p:bg') && { bgOwn: true }),
    ...(hidesMasterShapes(firstTag(bodyPrefix, 'p:sld')) && { masterSpHidden: true }),
  }
}

export function hidesMasterShapes(rootTag: string | undefined): boolean {
  return !flagAttr(rootTag, 'showMasterSp', true)
}

export function parseSlide(slideXml: string, scan: SlideScan, ctx: ParseContext): Pick<Slide, 'elements' | 'background'> {
  const elements = scan.elements.map(span => {
    const originalXml = slideXml.slice(span.start, span.end)
    return parseShapeFragment(span, originalXml, { originalXml, ...(span.gapAfter && { gapAfter: span.gapAfter }) }, ctx)
  })
  const background = parseBackground(scan.bodyPrefix, ctx) ?? inheritedBackground(ctx)
  return background ? { elements, background } : { elements }
}

/** Whatever cannot be read stays an element that is written back as it was. */
export function parseShapeFragment({ name }: Pick<ShapeSpan, 'name'>, xml: string, anchor: ElementAnchor, ctx: ParseContext): SlideElement {
  let element: XNode
  try {
    element = xmlParser.parse(xml)[0]!
  } catch (error) {
    if (error instanceof XmlError) return passthrough(anchor, 'unknown')
    throw error
  }
  if (isHiddenElement(element)) return { ...passthrough(anchor, 'unknown', element), noChip: true }
  return name === 'mc:AlternateContent'
    ? parseAlternateContent(element, anchor, ctx)
    : (parseElement(element, anchor, ctx) ?? passthrough(anchor, 'unknown', element))
}

/** The fill of the first `p:bg` in the text. Nothing where there is none, or none that can be told. */
function parseBackground(xml: string, ctx: ParseContext): Fill | undefined {
  const text = firstElement(xml, 'p:bg')
  const background = text === undefined ? {} : rootOf(text)
  const properties = findChild(background, 'p:bgPr')
  if (properties) return parseFill(properties, ctx)
  const reference = findChild(background, 'p:bgRef')
  return reference && referencedFill({ idx: intAttr(reference, 'idx') ?? 0, phClr: resolveColorNode(reference, ctx) }, ctx)
}

/** From the layout, else the master; a dark theme paints slides that nobody gave a background. */
function inheritedBackground(ctx: ParseContext): Fill | undefined {
  const { layoutBg, layoutMediaRels, masterBg, masterMediaRels, mediaRels } = ctx
  const inherited =
    (layoutBg && parseBackground(layoutBg, { ...ctx, mediaRels: layoutMediaRels ?? mediaRels })) ??
    (masterBg && parseBackground(masterBg, { ...ctx, mediaRels: masterMediaRels ?? mediaRels }))
  if (inherited) return inherited
  const color = resolveSchemeColor('bg1', ctx.theme)
  return color && color !== '#FFFFFF' ? { type: 'solid', color } : undefined
}

/** A table or chart of the newer kind, else what the file offers to programs that know neither. */
function parseAlternateContent(alternate: XNode, anchor: ElementAnchor, ctx: ParseContext): SlideElement {
  for (const choice of findChildren(alternate, 'mc:Choice')) {
    const frame = findChild(choice, 'p:graphicFrame')
    const element = frame && graphicFramePassthrough(frame, anchor, ctx)
    if (element && element.type !== 'passthrough') return element
  }
  const fallback = at(alternate, 'mc:Fallback')
  const picture = findChild(fallback, 'p:pic')
  if (picture) return parsePicture(picture, anchor, ctx)
  const shape = findChild(fallback, 'p:sp')
  if (!shape) return { ...passthrough(anchor, 'unknown'), noChip: true }
  const meant = findChildren(alternate, 'mc:Choice').map(choice => findChild(choice, 'p:sp'))
  const isSame = meant.every(choice => choice && textOf(at(choice, 'p:txBody')) === textOf(at(shape, 'p:txBody')))
  return { ...parseSpShape(shape, anchor, ctx), ...(!isSame && { standsIn: true }) }
}
