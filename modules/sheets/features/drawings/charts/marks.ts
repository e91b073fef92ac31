// Points and lines, as all plots with axes draw them.

import type { ChartSeries } from '../../../../../main/xlsx/contract'
import { widthOf, type Pen } from './pen'

/** More than anybody can tell apart. */
export const MAX_POINTS = 4_000

/** Numbers under an axis that would run into each other are written at every second mark, or at fewer. */
export function everyWithRoom(pen: Pen, marks: readonly string[], width: number): number {
  const widest = Math.max(...marks.map(mark => widthOf(pen, mark, 11))) + 6 * pen.zoom
  return Math.max(1, Math.ceil((widest * (marks.length - 1)) / width))
}

export function strokePoints(
  context: CanvasRenderingContext2D,
  points: readonly [number, number][],
  color: string,
  width: number,
  isSmooth: boolean,
): void {
  context.strokeStyle = color
  context.lineWidth = width
  context.lineJoin = 'round'
  context.beginPath()
  for (const [at, [x, y]] of points.entries()) {
    const before = points[at - 1]
    if (!isSmooth || !before) context.lineTo(x, y)
    else context.bezierCurveTo((before[0] + x) / 2, before[1], (before[0] + x) / 2, y, x, y)
  }
  context.stroke()
}

export function dot(context: CanvasRenderingContext2D, [x, y]: [number, number], color: string, radius: number): void {
  context.fillStyle = color
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
}

export function lineBetween(context: CanvasRenderingContext2D, x1: number, y1: number, x2: number, y2: number): void {
  context.beginPath()
  context.moveTo(x1, y1)
  context.lineTo(x2, y2)
  context.stroke()
}

export function lineWidth({ lineWidth: px = 2.25 }: ChartSeries, zoom: number): number {
  return Math.max(1, px * zoom)
}
