// Shapes and text boxes.

import { present } from '../../../../common'
import type { Scene3D, ShapeElement } from '../../../pptx/model'
import type { ShapeNode } from '../channels'
import {
  buildExtrusion,
  ellipseRing,
  flattenPath,
  inPlaneRotationDeg,
  isConnectorPreset,
  roundRectRing,
  textMargins,
  type Ring,
} from '../geometry'
import { resolveEffects, resolveFill } from '../paints'
import { emuToPx } from '../placing'
import type { RenderBox, Viewport } from '../placing/channels'
import { layoutText } from '../text'
import type { TextLayout } from '../text/channels'
import { connectorLine, openHeads, outlineOf } from './outlines'
import type { RenderContext } from './render-context'

const ELLIPSES = new Set(['ellipse', 'circle'])

export function buildShape(element: ShapeElement, box: RenderBox, { vp, metrics, media }: RenderContext): ShapeNode {
  const { presetGeometry, customGeometry, fillOverlay, adjust, scene3d } = element
  const isConnector = !customGeometry && isConnectorPreset(presetGeometry)
  const outline = isConnector ? undefined : outlineOf(element, box)
  const node = present<ShapeNode>({
    id: `r_${element.id}`,
    type: element.type,
    // The points of a connector are mirrored already.
    box: isConnector ? { ...box, flipH: false, flipV: false } : box,
    sourceId: element.id,
    fill: resolveFill(element.fill, vp, media),
    fillOverlay: fillOverlay && resolveFill(fillOverlay, vp, media),
    placeholder: element.placeholder,
    txBox: element.txBox,
    presetGeometry,
    softEdgePx: emuToPx(element.softEdge ?? 0, vp.scale) || undefined,
    adjust: adjust && { ...adjust },
    ...(isConnector ? { line: connectorLine(presetGeometry, element, box, vp) } : outline),
    heads: outline && openHeads(outline, element, vp),
    ...resolveEffects(element, vp),
    text: layoutShapeText(element, box, { vp, metrics, media }),
  })
  return scene3d && !isConnector ? inScene(node, scene3d, vp) : node
}

/** `refitAutofit` shrinks the text anew, although the file tells how far it was shrunk. */
export function layoutShapeText(
  { text: body, presetGeometry, customGeometry, adjust, transform: { flipH, flipV } }: ShapeElement,
  { w, h }: Pick<RenderBox, 'w' | 'h'>,
  { vp, metrics, media }: Pick<RenderContext, 'metrics' | 'media'> & { vp: Pick<Viewport, 'scale'> },
  refitAutofit = false,
): TextLayout | undefined {
  if (!body || body.paragraphs.length === 0) return undefined
  const free = customGeometry ? undefined : textMargins(presetGeometry, w, h, adjust)
  // The outline is mirrored, its text is not: upside down it is turned instead.
  const margins = free && flipH !== flipV ? { ...free, l: free.r, r: free.l } : free
  return layoutText({ body, boxWidthPx: w, boxHeightPx: h, metrics, media, vp, margins, refitAutofit })
}

function inScene(node: ShapeNode, scene: Scene3D, { scale }: Viewport): ShapeNode {
  const { box, fill, stroke } = node
  const turned = inPlaneRotationDeg(scene)
  if (turned !== undefined) return turned === 0 ? node : { ...node, box: { ...box, rotationDeg: box.rotationDeg + turned } }
  const frontColor =
    fill.kind === 'solid' ? fill.color : (fill.kind === 'gradient' && fill.stops[Math.floor(fill.stops.length / 2)]?.color) || '#FFFFFF'
  const extrusion = buildExtrusion({
    rings: ringsOf(node),
    w: box.w,
    h: box.h,
    depthPx: emuToPx(scene.extrusionEmu ?? 0, scale),
    zPx: emuToPx(scene.zEmu ?? 0, scale),
    scene,
    frontColor,
    sideColor: stroke?.color ?? frontColor,
    outline: stroke,
    frontUsesFill: fill.kind !== 'solid',
  })
  return extrusion ? { ...node, extrusion } : node
}

function ringsOf({ box, pathData, fillPathData, polygonPoints, presetGeometry, cornerRadiusPx }: ShapeNode): Ring[] {
  const path = pathData ?? fillPathData
  if (path !== undefined) return flattenPath(path)
  if (polygonPoints) return [polygonPoints]
  return [ELLIPSES.has(presetGeometry ?? '') ? ellipseRing(box.w, box.h) : roundRectRing(box.w, box.h, cornerRadiusPx ?? 0)]
}
