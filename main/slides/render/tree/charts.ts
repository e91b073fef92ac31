// Charts, with what surrounds the drawing.

import { present } from '../../../../common'
import type { ChartModel } from '../../../charts/model'
import { slideKindOf } from '../../../charts/write'
import type { ChartElement } from '../../../pptx/model'
import { drawChart } from '../../../charts/draw'
import type { ChartNode, ChartStyleInfo } from '../channels'
import type { RenderBox } from '../placing/channels'
import type { RenderContext } from './render-context'

/** What the program writes into charts of its own making. */
const OWN_MARK = 'veltrane-chart'

export function buildChart(
  { id, descr, chart: model }: ChartElement,
  box: RenderBox,
  { vp, metrics, media }: RenderContext,
): ChartNode | undefined {
  const drawn = drawChart({ model, box, scale: vp.scale, metrics, media })
  if (!drawn) return undefined
  return present<ChartNode>({
    ...drawn,
    id: `r_${id}`,
    type: 'chart',
    box,
    sourceId: id,
    appCreated: descr === OWN_MARK || undefined,
    styleInfo: chartStyleInfo(model),
  })
}

function chartStyleInfo(model: ChartModel): ChartStyleInfo {
  const { legendPos = 'none', dataLabels = false, valAxis, catAxis, title, gapWidthPct } = model
  return present<ChartStyleInfo>({
    kind: slideKindOf(model) ?? 'unknown',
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
