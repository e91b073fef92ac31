// Charts, with what surrounds the drawing.

import { present } from '../../../../common'
import type { ChartElement, SlideChartModel } from '../../../pptx/model'
import { buildChartNode } from '../charts'
import type { ChartLine, ChartNode, ChartStyleInfo } from '../charts/channels'
import type { RenderFill } from '../paints/channels'
import { resolveFill } from '../paints'
import { emuToPx } from '../placing'
import type { RenderBox } from '../placing/channels'
import type { RenderContext } from './render-context'

/** What the program writes into charts of its own making. */
const OWN_MARK = 'veltrane-chart'
const THINNEST_LINE = 0.75

export function buildChart(
  { id, descr, chart: model }: ChartElement,
  box: RenderBox,
  { vp, metrics, media }: RenderContext,
): ChartNode | undefined {
  const node = buildChartNode({ id: `r_${id}`, sourceId: id, model, box, vp, metrics })
  if (!node) return undefined
  const visible = (fill: SlideChartModel['bgFill']): RenderFill | undefined => {
    const resolved = resolveFill(fill, vp, media)
    return resolved.kind === 'none' ? undefined : resolved
  }
  const userLines = (model.userLines ?? []).map(({ x1, y1, x2, y2, color, widthEmu }): ChartLine => {
    const widthPx = Math.max(emuToPx(widthEmu, vp.scale), THINNEST_LINE)
    return { x1: x1 * box.w, y1: y1 * box.h, x2: x2 * box.w, y2: y2 * box.h, color, widthPx }
  })
  return present<ChartNode>({
    ...node,
    axisLines: [...node.axisLines, ...userLines],
    plotRect: node.plotRect && present({ ...node.plotRect, fill: visible(model.plotFill) }),
    appCreated: descr === OWN_MARK || undefined,
    styleInfo: chartStyleInfo(model),
    bgFill: visible(model.bgFill),
    border: model.border && { color: model.border.color, widthPx: emuToPx(model.border.widthEmu, vp.scale) },
  })
}

function chartStyleInfo(model: SlideChartModel): ChartStyleInfo {
  const { legendPos = 'none', dataLabels = false, valAxis, catAxis, title, gapWidthPct } = model
  return present<ChartStyleInfo>({
    kind: kindOf(model),
    barDir: model.kind === 'bar' && model.barDir === 'bar' ? 'bar' : undefined,
    legendPos: legendPos === 'tr' ? 'r' : legendPos,
    dataLabels,
    gridlines: valAxis?.gridColor !== undefined,
    title,
    catAxisTitle: catAxis?.title,
    valAxisTitle: valAxis?.title,
    gapWidthPct,
  })
}

function kindOf({ kind, series, grouping = '', pseudo3D, bar3D, holePct = 0 }: SlideChartModel): string {
  const isSolid = pseudo3D === true || bar3D !== undefined
  if (kind === 'bar') {
    if (series.some(({ plotKind }) => plotKind === 'line')) return 'comboBarLine'
    if (grouping === 'stacked' || grouping === 'percentStacked') return 'barStacked'
    return isSolid ? 'bar3D' : 'bar'
  }
  if (kind === 'pie') return holePct > 0 ? 'doughnut' : isSolid ? 'pie3D' : 'pie'
  return kind === 'funnel' || kind === 'sunburst' ? 'unknown' : kind
}
