// The cells that a chart shows. They go by their place: first the categories, then the values of each series.

import { amountIn, writtenAmount } from '../../../../main/charts/edit'
import { isShareFormat } from '../../../../main/charts/parts'
import type { ChartInfo, ChartSeries } from '../../../../main/xlsx/contract'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { readRanges } from '../../formula/cell-ranges'
import { changeDrawing } from './add-drawing'
import { readSeriesData } from './chart-data'
import { withChart } from './charts/chart-drawings'

export function referencesOf({ series }: ChartInfo): (string | undefined)[] {
  return [series.find(({ categoriesRef }) => categoriesRef)?.categoriesRef, ...series.map(({ valuesRef }) => valuesRef)]
}

/** False for what names no cells. All series have the same categories. */
export async function setChartCells(editor: SheetsEditor, drawingId: string, place: number, reference: string): Promise<boolean> {
  if (!readRanges(editor.book, editor.snapshot.sheetId, reference)) return false
  const named: Partial<ChartSeries> = place === 0 ? { categoriesRef: reference } : { valuesRef: reference }
  const chart = editor.book.feature(editor.sheet, 'drawings').find(({ id }) => id === drawingId)?.chart
  const data = await readSeriesData(editor, { ...named, hasPlaces: chart?.series[0]?.hasPlaces }, chart ?? {})
  changeChart(editor, drawingId, chart => ({
    ...chart,
    series: chart.series.map((series, at) => (place === 0 || at === place - 1 ? { ...series, ...named, ...data } : series)),
  }))
  return true
}

/** Of a series that no cells hold, as its user types them. */
export function typedValues({ values, numberFormat }: Pick<ChartSeries, 'values' | 'numberFormat'>): string {
  return values.map(value => writtenAmount(value, isShareFormat(numberFormat))).join('; ')
}

/** Nothing for a text that is no list of numbers. Between two marks there may be a gap. */
export function valuesIn(text: string): (number | null)[] | undefined {
  const parts = text.split(';').map(part => part.trim())
  const values = parts.map(part => (part === '' ? null : amountIn(part)))
  return parts.some(part => part !== '') && values.every(value => value !== undefined) ? (values as (number | null)[]) : undefined
}

export function changeChart(editor: SheetsEditor, drawingId: string, change: (chart: ChartInfo) => ChartInfo): void {
  changeDrawing(editor, drawingId, drawing => (drawing.chart ? withChart(drawing, change(drawing.chart)) : drawing))
}
