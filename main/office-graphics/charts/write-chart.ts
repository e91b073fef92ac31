// A new chart part from a model. What a simple chart needs is kept: kind, categories, names, values and title.

import { A_NS, CHART_NS, R_NS, XML_DECLARATION } from '../package'
import { escapeXmlAttr, escapeXmlText } from '../xml'
import type { ChartModel, ChartSeries } from './chart-model'

/**
 * Writes the XML of a chart part as one string, from the outer chart space down to single points.
 * The plot is chosen by kind, and each series gives both cell references into `Sheet1` and a
 * cached copy of the same texts and numbers. The references assume a fixed sheet: categories in
 * column A, one further column for each series, names in row 1 and data from row 2. A workbook
 * laid out otherwise would not match the cache.
 */
export const CHART_WORKBOOK_REL_TYPE = `${R_NS}/package`

const NAMESPACES = `xmlns:c="${CHART_NS}" xmlns:a="${A_NS}" xmlns:r="${R_NS}"`

/**
 * The two ids only have to differ from each other and be the same wherever an axis is named: in
 * the plot, in the axis itself and in the other axis's `crossAx`.
 */
const CATEGORY_AXIS = 111111111
const VALUE_AXIS = 222222222
const AXIS_IDS = `<c:axId val="${CATEGORY_AXIS}"/><c:axId val="${VALUE_AXIS}"/>`

/** `externalDataRId` is the id by which the part's own relationships name the workbook with the data. */
export function buildChartPartXml(chart: ChartModel, externalDataRId: string): string {
  // A missing or empty title leaves out the whole element, along with `autoTitleDeleted`.
  const title = chart.title
    ? `<c:title><c:tx><c:rich><a:bodyPr/><a:lstStyle/><a:p><a:r><a:t>${escapeXmlText(chart.title)}</a:t></a:r></a:p></c:rich></c:tx>` +
      '<c:overlay val="0"/></c:title><c:autoTitleDeleted val="0"/>'
    : ''
  return (
    `${XML_DECLARATION}\n<c:chartSpace ${NAMESPACES}><c:chart>${title}<c:plotArea><c:layout/>${plotXml(chart)}</c:plotArea>` +
    '<c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/></c:chart>' +
    `<c:externalData r:id="${escapeXmlAttr(externalDataRId)}"><c:autoUpdate val="0"/></c:externalData></c:chartSpace>`
  )
}

/** The letters of a sheet's column, counted from 0. */
export function xlsxColLetter(column: number): string {
  const letter = String.fromCharCode(65 + (column % 26))
  // There is no letter for zero, hence the minus one: column 25 is Z, 26 is AA, and 27 gives B for
  // the remainder 1 with A before it, so AB.
  return column < 26 ? letter : xlsxColLetter(Math.floor(column / 26) - 1) + letter
}

function plotXml({ kind, categories, series }: ChartModel): string {
  const seriesXml = series.map((one, index) => oneSeriesXml(one, index, categories)).join('')
  // A pie has no axes, so it returns before they are built and names no axis ids.
  if (kind === 'pie') return `<c:pieChart><c:varyColors val="1"/>${seriesXml}<c:firstSliceAng val="0"/></c:pieChart>`
  // Each axis is given the other's id as the one it crosses.
  const axes = axisXml('catAx', CATEGORY_AXIS, 'b', VALUE_AXIS) + axisXml('valAx', VALUE_AXIS, 'l', CATEGORY_AXIS)
  if (kind === 'bar') {
    const look = '<c:barDir val="col"/><c:grouping val="clustered"/><c:varyColors val="0"/>'
    return `<c:barChart>${look}${seriesXml}${AXIS_IDS}</c:barChart>${axes}`
  }
  // Any kind other than pie and bar is drawn as a line chart. The order of the child elements is
  // set by the chart schema, so `marker` and the axis ids must stay behind the series.
  return `<c:lineChart><c:grouping val="standard"/><c:varyColors val="0"/>${seriesXml}<c:marker val="1"/>${AXIS_IDS}</c:lineChart>${axes}`
}

function axisXml(name: 'catAx' | 'valAx', id: number, side: 'b' | 'l', crossing: number): string {
  return (
    `<c:${name}><c:axId val="${id}"/><c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/>` +
    `<c:axPos val="${side}"/><c:crossAx val="${crossing}"/></c:${name}>`
  )
}

function oneSeriesXml({ name = '', values }: ChartSeries, index: number, categories: readonly string[]): string {
  // Column A holds the categories.
  const column = xlsxColLetter(index + 1)
  // Row 1 holds the names, so three categories end in row 4: the first series has its name in B1
  // and its values in B2 to B4. Values beyond the last category are cut off below to fit this
  // range.
  const lastRow = categories.length + 1
  return (
    `<c:ser><c:idx val="${index}"/><c:order val="${index}"/>` +
    `<c:tx>${strCacheXml([name], `Sheet1!$${column}$1`)}</c:tx>` +
    `<c:cat>${strCacheXml(categories, `Sheet1!$A$2:$A$${lastRow}`)}</c:cat>` +
    `<c:val>${numCacheXml(values.slice(0, categories.length), `Sheet1!$${column}$2:$${column}$${lastRow}`)}</c:val></c:ser>`
  )
}

function strCacheXml(texts: readonly string[], formula: string): string {
  const points = texts.map((text, index) => pointXml(index, escapeXmlText(text))).join('')
  return `<c:strRef><c:f>${formula}</c:f><c:strCache><c:ptCount val="${texts.length}"/>${points}</c:strCache></c:strRef>`
}

function numCacheXml(values: readonly (number | null)[], formula: string): string {
  // A null leaves out its point but still counts and keeps its index: 3, null, 5 gives a count of
  // 3 with points 0 and 2. The blank then shows as a gap, as `dispBlanksAs` asks.
  const points = values.map((value, index) => (value === null ? '' : pointXml(index, String(value)))).join('')
  return (
    `<c:numRef><c:f>${formula}</c:f><c:numCache><c:formatCode>General</c:formatCode>` +
    `<c:ptCount val="${values.length}"/>${points}</c:numCache></c:numRef>`
  )
}

/**
 * The value goes in as it is, so texts must be escaped by the caller, as `strCacheXml` does.
 */
function pointXml(index: number, value: string): string {
  return `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`
}
