// What lies behind the values, and the line around it.

import type { ChartModel } from '../model'
import type { ChartPen, Rect } from './pen'

const THINNEST_BORDER = 0.75

export function drawPlotRect({ plotFill, plotBorder }: ChartModel, pen: ChartPen, { x, y, w, h }: Rect): void {
  if (!plotFill && !plotBorder) return
  const border = plotBorder && { borderColor: plotBorder.color, borderWidthPx: Math.max(pen.emuPx(plotBorder.widthEmu), THINNEST_BORDER) }
  pen.node.plotRect = { x, y, w, h, ...border }
}
