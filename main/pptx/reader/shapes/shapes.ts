// Shapes, text boxes and connectors.

import { present } from '../../../../common'
import { at, attr, findChild, flagAttr, has, intAttr, stated, type XNode } from '../../../office-graphics/xml'
import type { Fill } from '../../../office-graphics/paints'
import type { ConnectionRef, ElementAnchor, ShapeElement, TextBody, TextStyle } from '../../model'
import { parseEffects } from '../paint/effects'
import { parseFill } from '../paint/fills'
import { parseStroke, solidStroke } from '../paint/strokes'
import type { ParseContext } from '../parse-context'
import {
  placeholderRef,
  placeholderStyleChain,
  resolvePlaceholderAnchor,
  resolvePlaceholderFillSpPr,
  resolvePlaceholderBody,
  resolvePlaceholderTransform,
  type PlaceholderRef,
} from '../text/placeholders'
import { parseTextBody } from '../text/text-body'
import { ofAllLevels } from '../text/text-style'
import { parseXfrm } from '../transform'
import { uid } from '../uid'
import { customGeometryOf, parseAvLst } from './geometry'
import { styleRefEffects, styleRefFill, styleRefStroke, styleRefTextColor } from './styled'

export function parseSpShape(sp: XNode, anchor: ElementAnchor, ctx: ParseContext): ShapeElement {
  const spPr = at(sp, 'p:spPr')
  const placeholder = placeholderRef(at(sp, 'p:nvSpPr'))
  const xfrm = findChild(spPr, 'a:xfrm')
  // An a:xfrm on the shape wins outright; the placeholder's place is used only when there is none.
  // The offset found here also gives customGeometryOf its cx and cy.
  const transform = (!xfrm && placeholder && resolvePlaceholderTransform(ctx, placeholder)) || parseXfrm(xfrm)
  const preset = findChild(spPr, 'a:prstGeom')
  // Only geometry in the shape's own p:spPr counts. A text body without it makes the element
  // 'text'; with it, or with no text body, it is a 'shape'.
  const hasGeometry = preset !== undefined || findChild(spPr, 'a:custGeom') !== undefined
  const txBody = findChild(sp, 'p:txBody')
  const styled = styleRefStroke(sp, ctx)
  // The theme's line goes in as a third argument and is also the answer when parseStroke returns
  // undefined. A null is different: it stops the theme's line from stepping in, and the shape ends
  // without a stroke.
  const stroke = parseStroke(spPr, ctx, styled)
  const effects = parseEffects(spPr, ctx)
  const overlay = parseFill(stated(spPr, 'a:effectLst', 'a:fillOverlay'), ctx)
  // The fill is sought in order: the shape's own, the theme's through p:style, then the
  // placeholder's. A fill of type 'none' is a record too, so it ends the search and nothing
  // further down shows through.
  return present<ShapeElement>({
    id: uid('sp'),
    type: txBody && !hasGeometry ? 'text' : 'shape',
    anchor,
    transform,
    name: attr(at(sp, 'p:nvSpPr', 'p:cNvPr'), 'name'),
    placeholder: placeholder && (placeholder.type ?? 'body'),
    txBox: isTextBox(sp) || undefined,
    presetGeometry: preset && attr(preset, 'prst'),
    adjust: preset && parseAvLst(findChild(preset, 'a:avLst')),
    customGeometry: customGeometryOf(spPr, transform.offset),
    fill: parseFill(spPr, ctx) ?? styleRefFill(sp, ctx) ?? (placeholder && placeholderFill(placeholder, ctx)),
    useBgFill: flagAttr(sp, 'useBgFill') || undefined,
    fillOverlay: overlay?.type === 'none' ? undefined : overlay,
    stroke: (stroke === undefined ? styled : stroke) ?? undefined,
    ...effects,
    // An own list, even an empty one, stands in the place of the theme's.
    ...(!has(spPr, 'a:effectLst') && styleRefEffects(sp, ctx)),
    text: txBody && textOfShape(sp, txBody, placeholder, ctx),
  })
}

/**
 * Connectors become shapes of type 'shape' with the fill fixed to 'none'. Unlike parseSpShape, no
 * placeholder is consulted, so place and line come from the connector, its style or the defaults
 * here.
 */
export function parseConnector(connector: XNode, anchor: ElementAnchor, ctx: ParseContext): ShapeElement {
  const nonVisual = at(connector, 'p:nvCxnSpPr')
  const spPr = at(connector, 'p:spPr')
  const preset = at(spPr, 'a:prstGeom')
  // A connector that says nothing of its line is drawn all the same.
  const styled = styleRefStroke(connector, ctx) ?? solidStroke(ctx.theme?.colors.dk1 ?? '#000000')
  // Here styled is never undefined: without a theme line it is the theme's dk1 colour, and without
  // a theme black. Only a null from parseStroke leaves the connector undrawn.
  const stroke = parseStroke(spPr, ctx, styled)
  // Either end may be missing. The connection is recorded when at least one is tied to a shape.
  const start = connectionRef(findChild(at(nonVisual, 'p:cNvCxnSpPr'), 'a:stCxn'))
  const end = connectionRef(findChild(at(nonVisual, 'p:cNvCxnSpPr'), 'a:endCxn'))
  return present<ShapeElement>({
    id: uid('cxn'),
    type: 'shape',
    anchor,
    transform: parseXfrm(findChild(spPr, 'a:xfrm')),
    name: attr(at(nonVisual, 'p:cNvPr'), 'name'),
    presetGeometry: attr(preset, 'prst') ?? 'line',
    adjust: parseAvLst(findChild(preset, 'a:avLst')),
    connection: start || end ? present({ start, end }) : undefined,
    fill: { type: 'none' },
    stroke: (stroke === undefined ? styled : stroke) ?? undefined,
  })
}

function isTextBox(sp: XNode): boolean {
  return flagAttr(at(sp, 'p:nvSpPr', 'p:cNvSpPr'), 'txBox') === true
}

function textOfShape(sp: XNode, txBody: XNode, placeholder: PlaceholderRef | undefined, ctx: ParseContext): TextBody {
  const color = styleRefTextColor(sp, ctx)
  // The colour from the style's a:fontRef is spread over all levels and stands first in the chain,
  // ahead of the placeholder's or default styles.
  const chain: TextStyle[] = color ? [ofAllLevels({ color })] : []
  if (placeholder) chain.push(...placeholderStyleChain(ctx, ctx.masterTextStyles, placeholder))
  else if (ctx.defaultTextStyle) chain.push(ctx.defaultTextStyle)
  const text = parseTextBody(txBody, ctx, chain, placeholder && resolvePlaceholderBody(ctx, placeholder))
  // An anchor in the text body itself wins over the placeholder's. With neither, the text is
  // returned as parsed.
  const anchor = text.anchor ?? (placeholder && resolvePlaceholderAnchor(ctx, placeholder))
  return anchor ? { ...text, anchor } : text
}

/** A picture fill goes by the relationships of the part that it stands in. */
function placeholderFill(placeholder: PlaceholderRef, ctx: ParseContext): Fill | undefined {
  const found = resolvePlaceholderFillSpPr(ctx, placeholder)
  if (!found) return undefined
  // The same id, say rId2, can name one image in the layout and another on the slide, so the map
  // must follow the layer where the fill was found. The slide's own map serves only when that
  // layer has none.
  const rels = found.layer === 'layout' ? ctx.layoutMediaRels : ctx.masterMediaRels
  return parseFill(found.fillSpPr, { ...ctx, mediaRels: rels ?? ctx.mediaRels })
}

function connectionRef(node: XNode | undefined): ConnectionRef | undefined {
  const id = node && intAttr(node, 'id')
  // The test is against undefined because 0 is a number like any other: id 0 is kept. A reference
  // without an id is dropped, while a missing idx counts as 0.
  return id === undefined ? undefined : { id, idx: intAttr(node!, 'idx') ?? 0 }
}
