// The outlines of shapes and the lines between them, as far as they are no borders that CSS can draw.

import type { DocTextbox } from '../../../main/docx'
import { connectorBezier, connectorPoints, isCurvedPreset } from '../../../main/slides/render/geometry'
import { outlineOf as presetOutline, type ShapeOutline } from '../../editor'
import { colour } from './css'

const SVG = 'http://www.w3.org/2000/svg'

/** A share of the shape's shorter side, in hundred-thousandths. */
const ROUND_CORNER = 16_667

type Shape = Pick<DocTextbox, 'adjust' | 'prst' | 'pathData' | 'widthPx' | 'heightPx' | 'fill' | 'borderColor' | 'borderWidthPx'>

/** The corner of a box whose outline CSS can draw. */
export function cornerOf({ prst, widthPx = 0, heightPx = 0, adjust }: Shape): string | undefined {
  if (prst === 'ellipse') return '50%'
  if (prst === 'flowChartTerminator') return '999px'
  return prst === 'roundRect'
    ? `${Math.round((Math.min(widthPx, heightPx) * Math.min(50_000, adjust?.['adj'] ?? ROUND_CORNER)) / 100_000)}px`
    : undefined
}

/** Nothing for what CSS can draw: rectangles, and those with round corners. */
export function outlineOf({ prst = 'rect', adjust, pathData, widthPx = 100, heightPx = 100 }: Shape): ShapeOutline | undefined {
  if (pathData) {
    const { path = '', fillPath = '', strokePath = '' } = pathData
    return { fill: stretched(path + fillPath, widthPx, heightPx), stroke: stretched(path + strokePath, widthPx, heightPx) }
  }
  return prst === 'rect' || cornerOf({ prst }) ? undefined : presetOutline(prst, widthPx, heightPx, adjust)
}

/** The coordinates of the file's own outlines are shares of their box. */
function stretched(path: string, width: number, height: number): string {
  let isX = false
  return path.replace(/-?\d+(?:\.\d+)?(?:e-?\d+)?/gi, number => {
    isX = !isX
    return String(Math.round(Number(number) * (isX ? width : height) * 100) / 100)
  })
}

export function drawnOutline(box: Shape, { fill, stroke }: ShapeOutline): SVGElement {
  const { widthPx = 100, heightPx = 100, borderColor, borderWidthPx = 1, pathData } = box
  const rule = pathData?.hasHoles ? 'evenodd' : 'nonzero'
  const drawing = drawnPath(widthPx, heightPx, { d: fill, fill: colour(box.fill) ?? 'none', 'fill-rule': rule })
  drawing.append(svgElement('path', { d: stroke, fill: 'none', stroke: colour(borderColor) ?? 'none', 'stroke-width': borderWidthPx }))
  return drawing
}

export function drawnLine(line: DocTextbox): SVGElement {
  return line.bend ? drawnBend(line) : drawnStraight(line)
}

/** Round its corners, or through them in one curve. */
function drawnBend({ bend, adjust, widthPx: width = 0, minHeightPx: height = 0, borderColor, borderWidthPx = 1 }: DocTextbox): SVGElement {
  const { preset, flipH, flipV, hasHead, hasTail } = bend!
  const places = connectorPoints(preset, width, height, flipH, flipV, adjust)
  const corners = Array.from({ length: places.length / 2 }, (_, at): Point => [places[2 * at]!, places[2 * at + 1]!])
  const stroke = colour(borderColor) ?? '#000000'
  const way = isCurvedPreset(preset) ? `C${connectorBezier(places).join(' ')}` : `L${places.slice(2).join(' ')}`
  const line = drawnPath(width, height, { d: `M${corners[0]!.join(' ')}${way}`, fill: 'none', stroke, 'stroke-width': borderWidthPx })
  if (hasTail) line.append(drawnHead(corners.at(-2)!, corners.at(-1)!, borderWidthPx, stroke))
  if (hasHead) line.append(drawnHead(corners[1]!, corners[0]!, borderWidthPx, stroke))
  return line
}

/** From corner to corner, with an arrow where it ends. The box of a flat line is higher than the line. */
function drawnStraight({ prst = '', widthPx: width = 0, minHeightPx, heightPx = 0, flipH, flipV, ...box }: DocTextbox): SVGElement {
  const height = minHeightPx ?? (box.lineDiag ? heightPx : 0)
  const start: Point = [flipH ? width : 0, flipV ? height : 0]
  const end: Point = [width - start[0], height - start[1]]
  const stroke = colour(box.borderColor) ?? '#000000'
  const thickness = box.borderWidthPx ?? 1
  const line = drawnPath(width, height, { d: `M${start.join(' ')}L${end.join(' ')}`, fill: 'none', stroke, 'stroke-width': thickness })
  if (prst.startsWith('lineArrow')) line.append(drawnHead(start, end, thickness, stroke))
  if (prst === 'lineArrowDouble') line.append(drawnHead(end, start, thickness, stroke))
  return line
}

type Point = readonly [x: number, y: number]

function drawnHead(from: Point, [x, y]: Point, thickness: number, fill: string): SVGElement {
  const length = 3 * Math.max(2, thickness)
  const degrees = (Math.atan2(y - from[1], x - from[0]) * 180) / Math.PI
  const d = `M0 0L${-length} ${-length / 2}V${length / 2}Z`
  return svgElement('path', { d, fill, transform: `translate(${x} ${y}) rotate(${degrees})` })
}

function drawnPath(width: number, height: number, path: Record<string, string | number>): SVGElement {
  // One without any width would not be drawn at all.
  const svg = svgElement('svg', { class: 'outline', width: Math.max(1, width), height: Math.max(1, height) })
  svg.append(svgElement('path', path))
  return svg
}

export function svgElement(name: string, attributes: Record<string, string | number>): SVGElement {
  const element = document.createElementNS(SVG, name) as SVGElement
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value))
  return element
}
