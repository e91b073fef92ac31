// The plots of a chart, as text.

import { CHARTS, kindOfPlot, type ChartType, type PlotLook } from '../kinds'
import { axisIdsXml, axisXml, chartSettings } from './chart-markup'

const SECOND_CATEGORY_AXIS = 100_000_003
const SECOND_VALUE_AXIS = 100_000_004

/** The axes of the line in a combined chart. They stand behind those of the columns. */
export const SECOND_AXES =
  axisXml({ name: 'valAx', id: SECOND_VALUE_AXIS, crossing: SECOND_CATEGORY_AXIS, side: 'r', crosses: 'max' }) +
  axisXml({ name: 'catAx', id: SECOND_CATEGORY_AXIS, crossing: SECOND_VALUE_AXIS, side: 'b', isHidden: true })

export function isStacked(grouping: string | undefined): grouping is 'stacked' | 'percentStacked' {
  return grouping === 'stacked' || grouping === 'percentStacked'
}

/** Stacked bars leave no room at their outer ends. */
export function admitsLabelPosition(plot: string, grouping: string | undefined, position: string): boolean {
  if (position === 'outEnd' && plot === 'c:barChart' && isStacked(grouping)) return false
  return kindOfPlot(plot)?.labelPlaces.includes(position) ?? false
}

export interface Plot extends Omit<PlotLook, 'stacking'> {
  type: ChartType
  isSolid?: boolean
  grouping?: string
  /** With their labels. */
  series: string
  /** Ids of its axes. */
  axes?: string
}

export function plotXml({ type, isSolid = false, grouping, series, axes = '', ...look }: Plot): string {
  const { plots, start, end } = CHARTS[type]
  const name = isSolid ? plots[0].replace('Chart', '3DChart') : plots[0]
  const whole = { ...look, ...(isStacked(grouping) && { stacking: grouping }) }
  return `<${name}>${chartSettings(start(whole))}${series}${chartSettings(end(whole))}${axes}</${name}>`
}

/** What a combined chart has beside its columns. */
export function secondLineXml(series: string): string {
  return plotXml({ type: 'line', series, axes: axisIdsXml(SECOND_CATEGORY_AXIS, SECOND_VALUE_AXIS) })
}
