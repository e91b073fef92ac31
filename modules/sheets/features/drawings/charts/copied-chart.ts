// Charts on their way to another place: those of this workbook go on showing their cells, others keep the data that they had.

import { copiedChartHtml, copiedChartRows, takeCopiedCharts, withoutCells, type CopiedChart } from '../../../../../main/charts/edit'
import { chartInfo } from '../../../../../main/xlsx/chart-info'
import type { ChartInfo } from '../../../../../main/xlsx/contract'
import { accentColors } from '../../../book/theme'
import type { ChartCopy } from '../../../desk/view-state'
import type { SheetsEditor } from '../../../editor/sheets-editor'
import type { NewDrawing } from '../add-drawing'
import { readChartNow } from '../../../editing/charted-cells'
import type { Drawing } from '../../../model/features/drawings'
import { chartXmlOf, withCells } from './chart-drawings'

/** With what its cells hold now. Undefined for the newer kinds of charts. */
export async function copyChart(
  editor: SheetsEditor,
  drawing: Drawing & { chart: ChartInfo },
  size: Pick<CopiedChart, 'widthPx' | 'heightPx'>,
): Promise<ChartCopy | undefined> {
  const { chart } = drawing
  const xml = withCells(chartXmlOf(drawing, accentColors(editor.book)), chart, await readChartNow(editor, chart))
  const html = copiedChartHtml({ xml, userShapes: drawing.chartShapes, ...size })
  const text = copiedChartRows(xml).map(row => row.join('\t'))
  return html === undefined ? undefined : { html, text: text.join('\n'), chart }
}

/** `own` is the last copy that was made here. */
export function pastedCharts(
  html: string,
  own: ChartCopy | undefined,
): { charts: { drawing: NewDrawing; size: { width: number; height: number } }[]; rest: string } {
  const { charts, rest } = takeCopiedCharts(html)
  const isOwn = own !== undefined && takeCopiedCharts(own.html).charts[0]?.xml === charts[0]?.xml
  const pasted = charts.map(({ xml, widthPx: width, heightPx: height }) => {
    const known = isOwn ? { chart: own.chart, chartXml: xml } : foreignChart(xml)
    return { drawing: { kind: 'chart' as const, ...known, added: { isCopied: true as const } }, size: { width, height } }
  })
  return { charts: pasted, rest }
}

function foreignChart(xml: string): Pick<Drawing, 'chart' | 'chartXml'> {
  const chartXml = withoutCells(xml)
  return { chartXml, chart: chartInfo(chartXml, undefined) ?? { title: '', series: [] } }
}
