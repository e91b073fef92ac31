// Paints a drawn chart onto a canvas: sheets are painted so.

import type { ImageRenderFill, PatternRenderFill, RenderFill } from '../../office-graphics/paints'
import { patternDots } from '../../office-graphics/svg'
import type { ChartBox, ChartLine, ChartPlace, ChartPolyline, ChartRect, ChartWedge, DrawnChart } from './channels'
import { markerPath } from './markers'
import { BASELINE, HAIRLINE, MARKER_LINE, smoothCurves } from './svg'

export interface CanvasTools {
  /** A family of fonts with what stands in for it. */
  fontStack: (family: string) => string
  pathOf: (d: string) => Path2D
  /** Nothing until it has been loaded. */
  pictureOf: (url: string) => HTMLImageElement | undefined
}

const RADIANS = Math.PI / 180

/** Its upper left corner lies where the context begins. */
export function paintChart(context: CanvasRenderingContext2D, chart: DrawnChart, tools: CanvasTools): void {
  const { fontStack, pathOf } = tools
  const { box, bgFill, border, plotRect } = chart
  const rectangle = (box: ChartRect): void => {
    const { x, y, w, h, color, fill = { kind: 'solid', color }, border, rotationDeg, flipX, flipY } = box
    const isTurned = rotationDeg || flipX || flipY
    if (isTurned) {
      context.save()
      context.translate(x + w / 2, y + h / 2)
      context.rotate((rotationDeg ?? 0) * RADIANS)
      context.scale(flipX ? -1 : 1, flipY ? -1 : 1)
      context.translate(-x - w / 2, -y - h / 2)
    }
    paintArea(context, fill, x, y, box, tools)
    if (border) outline(x, y, { w, h }, border.color, border.widthPx)
    if (isTurned) context.restore()
  }
  const outline = (x: number, y: number, { w, h }: ChartBox, color: string, width: number): void => {
    setStroke(context, color, width)
    context.strokeRect(x, y, w, h)
  }
  const inClip = (paint: () => void): void => {
    if (!chart.clip) return paint()
    const { x, y, w, h } = chart.clip
    context.save()
    context.beginPath()
    context.rect(x, y, w, h)
    context.clip()
    paint()
    context.restore()
  }
  if (bgFill) paintArea(context, bgFill, 0, 0, box, tools)
  if (border) outline(0, 0, box, border.color, border.widthPx)
  if (plotRect) {
    if (plotRect.fill) paintArea(context, plotRect.fill, plotRect.x, plotRect.y, plotRect, tools)
    if (plotRect.borderColor) outline(plotRect.x, plotRect.y, plotRect, plotRect.borderColor, plotRect.borderWidthPx ?? HAIRLINE)
  }
  for (const line of chart.gridLines) strokeLine(context, line)
  for (const { d, fill, stroke, dy = 0 } of chart.paths ?? []) {
    context.save()
    context.translate(0, dy)
    const path = pathOf(d)
    context.fillStyle = fill
    context.fill(path)
    if (stroke) {
      setStroke(context, stroke, 1)
      context.stroke(path)
    }
    context.restore()
  }
  inClip(() => chart.areas.forEach(area => paintPolyline(context, area)))
  for (const bar of chart.bars) rectangle(bar)
  for (const wedge of chart.wedges ?? []) fillWedge(context, wedge)
  inClip(() => chart.polylines.forEach(line => paintPolyline(context, line)))
  for (const line of chart.axisLines) strokeLine(context, line)
  if (chart.legendBox) rectangle(chart.legendBox)
  for (const marker of chart.markers) {
    const { x, y, r, color, border } = marker
    const path = markerPath(marker)
    context.fillStyle = color
    setStroke(context, color, r * MARKER_LINE)
    if (path) context[path.isFilled ? 'fill' : 'stroke'](pathOf(path.d))
    else {
      context.beginPath()
      context.arc(x, y, r, 0, 2 * Math.PI)
      context.fill()
      if (!border) continue
      setStroke(context, border.color, border.widthPx)
      context.stroke()
    }
  }
  for (const swatch of chart.swatches) rectangle(swatch)
  const family = fontStack(chart.fontFamily)
  context.textAlign = 'start'
  context.textBaseline = 'alphabetic'
  for (const { text, x, y, fontSizePx, color, bold, italic, rotationDeg } of chart.labels) {
    context.font = `${italic ? 'italic ' : ''}${bold ? 'bold ' : ''}${fontSizePx}px ${family}`
    context.fillStyle = color
    if (!rotationDeg) {
      context.fillText(text, x, y + BASELINE * fontSizePx)
      continue
    }
    context.save()
    context.translate(x, y)
    context.rotate(rotationDeg * RADIANS)
    context.fillText(text, 0, BASELINE * fontSizePx)
    context.restore()
  }
  for (const drawing of chart.over ?? []) paintChart(context, drawing, tools)
}

function paintArea(
  context: CanvasRenderingContext2D,
  fill: RenderFill,
  x: number,
  y: number,
  { w, h }: ChartBox,
  { pathOf, pictureOf }: CanvasTools,
): void {
  if (fill.kind === 'none') return
  if (fill.kind === 'image') {
    const picture = fill.dataUrl === undefined ? undefined : pictureOf(fill.dataUrl)
    return picture && paintPicture(context, picture, fill, { x, y, w, h })
  }
  if (fill.kind === 'gradient') {
    const angle = fill.angleDeg * RADIANS
    const half = (Math.abs(w * Math.cos(angle)) + Math.abs(h * Math.sin(angle))) / 2
    const [dx, dy] = [half * Math.cos(angle), half * Math.sin(angle)]
    const [cx, cy] = [x + w / 2, y + h / 2]
    const gradient = context.createLinearGradient(cx - dx, cy - dy, cx + dx, cy + dy)
    for (const { pos, color } of fill.stops.toSorted((a, b) => a.pos - b.pos)) gradient.addColorStop(Math.min(1, Math.max(0, pos)), color)
    context.fillStyle = gradient
  } else context.fillStyle = fill.kind === 'solid' ? fill.color : fill.bg
  context.fillRect(x, y, w, h)
  if (fill.kind === 'pattern') paintDots(context, fill, x, y, { w, h }, pathOf(patternDots(fill.preset)))
}

/** Those that are laid like tiles are stretched. */
function paintPicture(
  context: CanvasRenderingContext2D,
  picture: HTMLImageElement,
  { fillRect: { l, t, r, b } = { l: 0, t: 0, r: 0, b: 0 } }: ImageRenderFill,
  { x, y, w, h }: ChartPlace,
): void {
  context.save()
  context.beginPath()
  context.rect(x, y, w, h)
  context.clip()
  context.drawImage(picture, x + l * w, y + t * h, (1 - l - r) * w, (1 - t - b) * h)
  context.restore()
}

function paintDots(
  context: CanvasRenderingContext2D,
  { fg, cellPx }: PatternRenderFill,
  x: number,
  y: number,
  { w, h }: ChartBox,
  dots: Path2D,
): void {
  // As one path: an export writes each by itself, and large areas have thousands of cells.
  const all = new Path2D()
  const scale = cellPx / 8
  for (let left = x; left < x + w; left += cellPx) {
    for (let top = y; top < y + h; top += cellPx) all.addPath(dots, { a: scale, d: scale, e: left, f: top })
  }
  context.save()
  context.beginPath()
  context.rect(x, y, w, h)
  context.clip()
  context.fillStyle = fg
  context.fill(all)
  context.restore()
}

function strokeLine(context: CanvasRenderingContext2D, { x1, y1, x2, y2, color, widthPx = HAIRLINE, dash }: ChartLine): void {
  setStroke(context, color, widthPx, dash)
  context.beginPath()
  context.moveTo(x1, y1)
  context.lineTo(x2, y2)
  context.stroke()
}

function paintPolyline(context: CanvasRenderingContext2D, { points, color, widthPx, closed, fill, smooth, dash }: ChartPolyline): void {
  context.beginPath()
  context.moveTo(points[0]!, points[1]!)
  if (smooth) for (const [x1, y1, x2, y2, x, y] of smoothCurves(points)) context.bezierCurveTo(x1!, y1!, x2!, y2!, x!, y!)
  else for (let at = 2; at < points.length; at += 2) context.lineTo(points[at]!, points[at + 1]!)
  if (closed) context.closePath()
  if (fill && fill !== 'none') {
    context.fillStyle = fill
    context.fill()
  }
  if (widthPx <= 0) return
  context.lineJoin = 'round'
  setStroke(context, color, widthPx, dash)
  context.stroke()
}

function fillWedge(context: CanvasRenderingContext2D, { cx, cy, outerR, innerR, startDeg, sweepDeg, color, border }: ChartWedge): void {
  const [from, to] = [startDeg * RADIANS, (startDeg + sweepDeg) * RADIANS]
  context.fillStyle = color
  context.beginPath()
  context.arc(cx, cy, outerR, from, to)
  if (innerR > 0) context.arc(cx, cy, innerR, to, from, true)
  else context.lineTo(cx, cy)
  context.closePath()
  context.fill()
  if (!border) return
  setStroke(context, border.color, border.widthPx)
  context.stroke()
}

function setStroke(context: CanvasRenderingContext2D, color: string, width: number, dash: readonly number[] = []): void {
  context.strokeStyle = color
  context.lineWidth = width
  context.setLineDash(dash as number[])
}
