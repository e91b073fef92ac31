// The outlines of preset shapes, as SVG paths: for sheets, and for the pictures from which one is chosen.

import { presetPath, presetPolygon, roundCorner } from '../../../main/slides/render/geometry'

export interface ShapeOutline {
  fill: string
  stroke: string
}

/** A shape that nobody knows is shown by its frame. `adjust` tells how its handles stand, where they are not as usual. */
export function outlineOf(type: string, width: number, height: number, adjust?: Record<string, number>): ShapeOutline {
  if (/line|straightConnector/i.test(type)) return same(`M0 0L${width} ${height}`)
  if (type === 'ellipse' || type === 'flowChartConnector') return same(roundedRect(width, height, width / 2, height / 2))
  const corner = Math.min(width, height) * (roundCorner(type, adjust) ?? 0)
  if (corner > 0) return same(roundedRect(width, height, corner, corner))
  const points = presetPolygon(type, width, height, adjust)
  if (points) return same(`M${points.join(' ')}Z`)
  const {
    path = '',
    fillPath = '',
    strokePath = '',
  } = presetPath(type, width, height, adjust) ?? { path: roundedRect(width, height, 0, 0) }
  return { fill: path + fillPath, stroke: path + strokePath }
}

function same(path: string): ShapeOutline {
  return { fill: path, stroke: path }
}

function roundedRect(width: number, height: number, rx: number, ry: number): string {
  if (rx === 0) return `M0 0H${width}V${height}H0Z`
  const arc = `A${rx} ${ry} 0 0 1`
  return `M${rx} 0H${width - rx}${arc} ${width} ${ry}V${height - ry}${arc} ${width - rx} ${height}H${rx}${arc} 0 ${height - ry}V${ry}${arc} ${rx} 0Z`
}
