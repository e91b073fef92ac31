// The legend of a chart.

import { editChild, editFirst, hasTag } from '../../office-graphics/markup'
import { legendXml, type LegendPlace } from '../parts'
import { ChartEditError } from './elements'
import { CHART_ORDER } from './schema-orders'

/** The old legend goes with its look: it was made for another place. */
export function setLegend(chartXml: string, place: LegendPlace): string {
  if (place !== 'none' && !hasTag(chartXml, 'c:plotArea')) throw new ChartEditError('Chart part has no plot area.')
  return editFirst(chartXml, 'c:chart', chart => editChild(chart, CHART_ORDER, 'c:legend', () => legendXml(place)))
}
