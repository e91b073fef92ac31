// The legend of a chart.

import { chartSettings } from '../../../office-graphics/charts'
import { editChild, editFirst, hasTag } from '../../../office-graphics/markup'
import type { WorkbookChartEdit } from '../../contract'
import { ChartEditError } from './elements'
import { CHART_ORDER } from './schema-orders'

type LegendPlace = NonNullable<WorkbookChartEdit['legend']>

/**
 * Has no entry for "none", which `legendXml` must handle before it looks up a place.
 */
const POSITIONS = { right: 'r', bottom: 'b', top: 't', left: 'l' }

export function legendXml(place: LegendPlace): string {
  // Overlay at 0 keeps the legend from being drawn over the plot.
  return place === 'none' ? '' : `<c:legend>${chartSettings({ legendPos: POSITIONS[place], overlay: 0 })}</c:legend>`
}

/** The old legend goes with its look: it was made for another place. */
export function setLegend(chartXml: string, place: LegendPlace): string {
  // The schema puts the legend behind the plot area, so a chart without one is refused. Removing a
  // legend needs no such place.
  if (place !== 'none' && !hasTag(chartXml, 'c:plotArea')) throw new ChartEditError('Chart part has no plot area.')
  return editFirst(chartXml, 'c:chart', chart => editChild(chart, CHART_ORDER, 'c:legend', () => legendXml(place)))
}
