// All that the user changed in one chart, made in the text of its part.

import type { ChartEdit } from './chart-edit'
import { byPosition, withUsualPrefix } from '../parts'
import { convertChartType } from './convert-type'
import { setDataLabelDetail, setDataLabels } from './data-labels'
import { setLegend } from './legend'
import { setGapWidth, setGrouping, setHoleSize, setShowsHidden } from './plot-settings'
import { setPointColors, setPointExplosions, setSeriesExplosion } from './points'
import { replaceSeries, setSeriesColor, setSeriesData } from './series'
import { setAxisTitle, setChartTitle } from './titles'
import { setGridlines, setValueAxisBounds } from './value-axis'

/**
 * Takes and returns the whole text of the part, so that steps can be chained. Each one decides for
 * itself whether the edit concerns it.
 */
type Step = (chartXml: string, edit: ChartEdit) => string

/**
 * In this order: colours and data belong to the series as they are after the replacement of all, and which places labels may take
 * depends on the type and the grouping.
 */
const STEPS: readonly Step[] = [
  step('chartType', convertChartType),
  (xml, { title, titleRef }) => (title === undefined ? xml : setChartTitle(xml, title, titleRef)),
  step('seriesSet', replaceSeries),
  step('seriesColors', (xml, colors) => byPosition(colors).reduce((text, [index, color]) => setSeriesColor(text, index, color), xml)),
  step('pointColors', (xml, colors) => byPosition(colors).reduce((text, [index, points]) => setPointColors(text, index, points), xml)),
  step('legend', setLegend),
  step('grouping', setGrouping),
  step('dataLabels', setDataLabels),
  setLabelDetail,
  step('axisTitles', setAxisTitles),
  step('gridlines', setGridlines),
  step('valueAxis', setValueAxisBounds),
  step('gapWidthPct', setGapWidth),
  step('holeSizePct', setHoleSize),
  step('explosionPct', setSeriesExplosion),
  step('pointExplosions', setPointExplosions),
  step('showsHidden', setShowsHidden),
  step('series', (xml, changes) => changes.reduce(setSeriesData, xml)),
]

export function applyChartEdit(chartXml: string, edit: ChartEdit): string {
  // Each step searches the text that the one before it returned, so no position outlives a change.
  // The prefix comes first because the edits look for literal names such as c:valAx.
  return STEPS.reduce((xml, apply) => apply(xml, edit), withUsualPrefix(chartXml))
}

function step<Field extends keyof ChartEdit>(
  field: Field,
  change: (chartXml: string, value: NonNullable<ChartEdit[Field]>) => string,
): Step {
  return (chartXml, edit) => {
    const value = edit[field]
    // Only undefined and null skip the change. 0, false and an empty string still reach it.
    return value === undefined || value === null ? chartXml : change(chartXml, value)
  }
}

/**
 * Depends on three fields at once, which `step` cannot express.
 */
function setLabelDetail(chartXml: string, edit: ChartEdit): string {
  const { dataLabels, dataLabelPosition: position, dataLabelFormat: format } = edit
  const hasDetail = position !== undefined || format !== undefined
  // An edit that turns the labels off leaves nothing to detail. When `dataLabels` is undefined,
  // the detail still goes to the labels that the chart has.
  return hasDetail && dataLabels !== 'none' ? setDataLabelDetail(chartXml, { position, format }) : chartXml
}

function setAxisTitles(chartXml: string, { category, value }: NonNullable<ChartEdit['axisTitles']>): string {
  // The second title is set in the result of the first, so one edit can change both. { value:
  // 'EUR' } alone leaves the category axis as it is.
  const titled = category === undefined ? chartXml : setAxisTitle(chartXml, 'category', category)
  return value === undefined ? titled : setAxisTitle(titled, 'value', value)
}
