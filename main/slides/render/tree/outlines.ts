// The outlines of shapes, and of what pictures are cut to.

import type { CustGeomPaths } from '../../../office-graphics/geometry'
import type { AdjustValues, ShapeElement } from '../../../pptx/model'
import type { RenderClip, RenderLine, ShapeOutline } from '../channels'
import { connectorBezier, connectorPoints, isCurvedPreset, presetPath, presetPolygon, roundCorner } from '../geometry'
import { resolveArrowEnd } from '../paints'
import type { RenderBox, Viewport } from '../placing/channels'
import { EMU_PER_PT } from '../../../office-graphics/geometry'

interface Outlined {
  presetGeometry?: string
  adjust?: AdjustValues
  customGeometry?: CustGeomPaths
}

/** Nothing for rectangles, ellipses and unknown shapes, which are told by their name alone. */
export function outlineOf({ presetGeometry: preset, adjust, customGeometry }: Outlined, { w, h }: RenderBox): ShapeOutline {
  if (customGeometry) {
    const { path, fillPath, strokePath, hasHoles } = customGeometry
    return {
      ...pathFields({
        path: path && scaleUnitPath(path, w, h),
        fillPath: fillPath && scaleUnitPath(fillPath, w, h),
        strokePath: strokePath && scaleUnitPath(strokePath, w, h),
      }),
      ...(hasHoles && { hasHoles }),
    }
  }
  const corner = roundCorner(preset, adjust)
  if (corner !== undefined) return { cornerRadiusPx: Math.min(w, h) * corner }
  const polygonPoints = presetPolygon(preset, w, h, adjust)
  return polygonPoints ? { polygonPoints } : pathFields(presetPath(preset, w, h, adjust))
}

/** Outlines that are only filled count for shapes of their own; those that are only lines cut nothing. */
export function pictureClip(picture: Outlined, box: RenderBox): RenderClip | undefined {
  const { presetGeometry: preset, customGeometry } = picture
  if (!customGeometry && preset === 'ellipse') return { pathData: ellipsePath(box) }
  const { pathData, fillPathData, cornerRadiusPx, polygonPoints, hasHoles } = outlineOf(picture, box)
  const path = pathData ?? (customGeometry && fillPathData)
  if (path !== undefined) return { pathData: path, ...(hasHoles && { hasHoles }) }
  if (cornerRadiusPx !== undefined) return { cornerRadiusPx }
  return polygonPoints && { polygonPoints }
}

export function connectorLine(preset: string, { adjust, stroke }: ShapeElement, box: RenderBox, { scale }: Viewport): RenderLine {
  const points = connectorPoints(preset, box.w, box.h, box.flipH, box.flipV, adjust)
  const bezier = isCurvedPreset(preset) ? connectorBezier(points) : []
  const { headEnd, tailEnd, width = EMU_PER_PT } = stroke ?? {}
  return {
    points,
    ...(bezier.length > 0 && { bezier }),
    ...(headEnd && { headEnd: resolveArrowEnd(headEnd, width, scale) }),
    ...(tailEnd && { tailEnd: resolveArrowEnd(tailEnd, width, scale) }),
  }
}

/** Nothing for an outline that is closed, or has several parts. */
export function openHeads(
  { strokePathData, pathData = '' }: ShapeOutline,
  { stroke }: ShapeElement,
  { scale }: Viewport,
): RenderLine | undefined {
  const { headEnd, tailEnd, width = EMU_PER_PT } = stroke ?? {}
  const path = strokePathData ?? pathData
  if (!(headEnd ?? tailEnd) || path.includes('Z') || path.lastIndexOf('M') !== 0) return undefined
  return {
    points: path.split(' ').map(Number).filter(Number.isFinite),
    ...(headEnd && { headEnd: resolveArrowEnd(headEnd, width, scale) }),
    ...(tailEnd && { tailEnd: resolveArrowEnd(tailEnd, width, scale) }),
  }
}

/** From fractions of the box to pixels: the numbers of a path are x and y in turn. */
function scaleUnitPath(path: string, w: number, h: number): string {
  let isX = false
  const scaled = (token: string): string => {
    const number = Number(token)
    if (!Number.isFinite(number)) return token
    isX = !isX
    return String(Math.round(number * (isX ? w : h) * 100) / 100 + 0)
  }
  return path.split(' ').map(scaled).join(' ')
}

function pathFields({ path, fillPath, strokePath }: CustGeomPaths = {}): ShapeOutline {
  return {
    ...(path && { pathData: path }),
    ...(fillPath && { fillPathData: fillPath }),
    ...(strokePath && { strokePathData: strokePath }),
  }
}

function ellipsePath({ w, h }: RenderBox): string {
  const [rx, ry] = [w / 2, h / 2]
  return `M 0 ${ry} A ${rx} ${ry} 0 1 0 ${w} ${ry} A ${rx} ${ry} 0 1 0 0 ${ry} Z`
}
