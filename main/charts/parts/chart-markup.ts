// The elements that every written chart is made of.

import { A_NS, CHART_NS, R_NS } from '../../office-graphics/package'
import { escapeXmlText } from '../../office-graphics/xml'

export const CHART_NAMESPACES = `xmlns:c="${CHART_NS}" xmlns:a="${A_NS}" xmlns:r="${R_NS}"`

export const CHART_CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.drawingml.chart+xml'
export const CHART_WORKBOOK_REL_TYPE = `${R_NS}/package`

/** Elements with one value each, as most settings of a chart are. Those without a value are left out. */
export function chartSettings(values: Readonly<Record<string, string | number | undefined>>): string {
  return Object.entries(values)
    .map(([name, value]) => (value === undefined ? '' : `<c:${name} val="${value}"/>`))
    .join('')
}

/** The title of the chart, or of an axis. One that runs upwards is turned by a quarter. `reference`: the cell that holds it. */
export function chartTitleXml(
  text: string,
  { runsUpwards = false, reference }: { runsUpwards?: boolean; reference?: string } = {},
): string {
  const body = runsUpwards ? '<a:bodyPr rot="-5400000" vert="horz"/>' : '<a:bodyPr/>'
  const run = `<a:r><a:t>${escapeXmlText(text)}</a:t></a:r>`
  const typed = `<c:tx><c:rich>${body}<a:lstStyle/><a:p>${run}</a:p></c:rich></c:tx>`
  return `<c:title>${reference === undefined ? typed : titleTextXml(text, reference)}${chartSettings({ overlay: 0 })}</c:title>`
}

/** What a title, or the name of a series, has from a cell. */
export function titleTextXml(text: string, reference: string): string {
  return `<c:tx>${textDataXml([text], reference)}</c:tx>`
}

/** With a reference, the texts are a copy of what those cells held. Empty ones leave a position without a point. */
export function textDataXml(texts: readonly string[], reference?: string): string {
  return dataXml(
    'str',
    texts.map(text => (text === '' ? null : escapeXmlText(text))),
    reference,
  )
}

/** Null leaves a position without a point. */
export function numberDataXml(numbers: readonly (number | null)[], reference?: string, format = reference && 'General'): string {
  return dataXml('num', numbers, reference, format)
}

export interface ChartAxis {
  name: 'catAx' | 'valAx' | 'serAx'
  id: number
  /** The axis that this one crosses. */
  crossing: number
  side: 'b' | 'l' | 'r'
  isHidden?: boolean
  max?: number
  min?: number
  /** Gridlines and title. */
  look?: string
  /** Where it stands, when not at the other's start. */
  crosses?: string
  /** On a category or between two, for a value axis. */
  crossBetween?: 'midCat' | 'between'
}

export function axisXml({ name, id, crossing, side, isHidden = false, max, min, look = '', crosses, crossBetween }: ChartAxis): string {
  const scaling = `<c:scaling>${chartSettings({ orientation: 'minMax', max, min })}</c:scaling>`
  const place = chartSettings({ delete: isHidden ? 1 : 0, axPos: side })
  // Where an axis says nothing of them, some programs draw all that there can be.
  const ticks = chartSettings({ majorTickMark: 'none', minorTickMark: 'none' })
  const crossings = chartSettings({ crossAx: crossing, crosses, crossBetween })
  return `<c:${name}>${chartSettings({ axId: id })}${scaling}${place}${look}${ticks}${crossings}</c:${name}>`
}

/** By which a plot names its axes. */
export function axisIdsXml(...ids: readonly number[]): string {
  return ids.map(axId => chartSettings({ axId })).join('')
}

/** The letters of a sheet's column, counted from 0. */
export function columnLetters(column: number): string {
  const letter = String.fromCharCode(65 + (column % 26))
  return column < 26 ? letter : columnLetters(Math.floor(column / 26) - 1) + letter
}

function dataXml(kind: 'str' | 'num', values: readonly (string | number | null)[], reference?: string, format?: string): string {
  const points = values.map((value, index) => (value === null ? '' : `<c:pt idx="${index}"><c:v>${value}</c:v></c:pt>`))
  const formatCode = format ? `<c:formatCode>${escapeXmlText(format)}</c:formatCode>` : ''
  const data = `${formatCode}${chartSettings({ ptCount: values.length })}${points.join('')}`
  if (!reference) return `<c:${kind}Lit>${data}</c:${kind}Lit>`
  return `<c:${kind}Ref><c:f>${escapeXmlText(reference)}</c:f><c:${kind}Cache>${data}</c:${kind}Cache></c:${kind}Ref>`
}
