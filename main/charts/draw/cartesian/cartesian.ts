// Charts with categories along the lower edge and values up the side.

import type { DrawnChart } from '../channels'
import { ChartPen, type ChartInput } from '../pen'
import { drawAxes } from './axes'
import { layoutCartesian } from './layout'
import { drawLegend } from './legend'
import { PlottedSeries } from './plotted-series'
import { Plots } from './plots'

export function buildCartesianNode(chart: ChartInput): DrawnChart | undefined {
  const { model } = chart
  const series = new PlottedSeries(model)
  if (!series.hasAny) return undefined
  const pen = new ChartPen(chart)
  const layout = layoutCartesian(model, pen, series)
  drawAxes(model, pen, layout)
  new Plots(model, pen, layout, series).draw()
  drawLegend(model, pen, layout)
  return pen.node
}
