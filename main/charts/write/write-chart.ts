// A new chart part from a model. What a simple chart needs is kept: kind, categories, names, values and title.

import { XML_DECLARATION } from '../../office-graphics/package'
import { escapeXmlAttr } from '../../office-graphics/xml'
import { CHART_NAMESPACES, axisIdsXml, axisXml, chartSettings, chartTitleXml, columnLetters, numberDataXml, textDataXml } from '../parts'
import type { ChartModel, ChartSeries } from '../preview'

const CATEGORY_AXIS = 111111111
const VALUE_AXIS = 222222222
const AXIS_IDS = axisIdsXml(CATEGORY_AXIS, VALUE_AXIS)

/** `externalDataRId` is the id by which the part's own relationships name the workbook with the data. */
export function buildChartPartXml(chart: ChartModel, externalDataRId: string): string {
  const title = chart.title ? `${chartTitleXml(chart.title)}<c:autoTitleDeleted val="0"/>` : ''
  return (
    `${XML_DECLARATION}\n<c:chartSpace ${CHART_NAMESPACES}><c:chart>${title}<c:plotArea><c:layout/>${plotXml(chart)}</c:plotArea>` +
    `${legendXml(chart)}<c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/></c:chart>` +
    `<c:externalData r:id="${escapeXmlAttr(externalDataRId)}"><c:autoUpdate val="0"/></c:externalData></c:chartSpace>`
  )
}

/** One series needs no words for its colour. */
function legendXml({ kind, series }: ChartModel): string {
  return kind === 'pie' || series.length > 1 ? '<c:legend><c:legendPos val="b"/><c:overlay val="0"/></c:legend>' : ''
}

function plotXml({ kind, horizontal, categories, series }: ChartModel): string {
  // Lines are smooth unless they say that they are not.
  const ending = kind === 'bar' || kind === 'pie' ? '' : chartSettings({ smooth: 0 })
  const seriesXml = series.map((one, index) => oneSeriesXml(one, index, categories, ending)).join('')
  if (kind === 'pie') return `<c:pieChart><c:varyColors val="1"/>${seriesXml}<c:firstSliceAng val="0"/></c:pieChart>`
  const axes =
    axisXml({ name: 'catAx', id: CATEGORY_AXIS, crossing: VALUE_AXIS, side: 'b' }) +
    axisXml({ name: 'valAx', id: VALUE_AXIS, crossing: CATEGORY_AXIS, side: 'l' })
  if (kind === 'bar') {
    const look = `<c:barDir val="${horizontal ? 'bar' : 'col'}"/><c:grouping val="clustered"/><c:varyColors val="0"/>`
    return `<c:barChart>${look}${seriesXml}${AXIS_IDS}</c:barChart>${axes}`
  }
  return `<c:lineChart><c:grouping val="standard"/><c:varyColors val="0"/>${seriesXml}<c:marker val="1"/>${AXIS_IDS}</c:lineChart>${axes}`
}

function oneSeriesXml({ name = '', values }: ChartSeries, index: number, categories: readonly string[], ending: string): string {
  // Column A holds the categories.
  const column = columnLetters(index + 1)
  const lastRow = categories.length + 1
  return (
    `<c:ser><c:idx val="${index}"/><c:order val="${index}"/>` +
    `<c:tx>${textDataXml([name], `Sheet1!$${column}$1`)}</c:tx>` +
    `<c:cat>${textDataXml(categories, `Sheet1!$A$2:$A$${lastRow}`)}</c:cat>` +
    `<c:val>${numberDataXml(values.slice(0, categories.length), `Sheet1!$${column}$2:$${column}$${lastRow}`)}</c:val>${ending}</c:ser>`
  )
}
