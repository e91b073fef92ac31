// Single points of a series: their colours, and how far slices stand out.

import { addChildren, editChild, intAttr } from '../../office-graphics/markup'
import type { ChartEdit } from './chart-edit'
import { byPosition, chartSettings, fillXml } from '../parts'
import { childNamed, childrenNamed, editFirstOf, editSeries, putSetting, withoutChildren } from './elements'
import { POINT_ORDER, SERIES_ORDER, SHAPE_ORDER } from './schema-orders'

type ByPosition<T> = Readonly<Record<string, T>>

export const FILLS = ['a:noFill', 'a:solidFill', 'a:gradFill', 'a:blipFill', 'a:pattFill', 'a:grpFill']

export function setPointColors(chartXml: string, seriesIndex: number, colors: ByPosition<string | null>): string {
  return editSeries(chartXml, seriesIndex, series => editPoints(series, colors, setFill))
}

/** Pulls the slices of a whole series out: the first, the only one that most pies have. */
export function setSeriesExplosion(chartXml: string, percent: number): string {
  return editFirstPie(chartXml, 'Only pie and doughnut charts support explosion.', series =>
    putSetting(series, SERIES_ORDER, 'explosion', percent),
  )
}

export function setPointExplosions(chartXml: string, percents: NonNullable<ChartEdit['pointExplosions']>): string {
  return editFirstPie(chartXml, 'Only pie and doughnut charts support per-slice explosion.', series =>
    editPoints(series, percents, (point, percent) => putSetting(point, POINT_ORDER, 'explosion', percent)),
  )
}

function editFirstPie(chartXml: string, refusal: string, edit: (series: string) => string): string {
  return editFirstOf(chartXml, ['c:pieChart', 'c:doughnutChart'], refusal, plot =>
    editFirstOf(plot, ['c:ser'], 'This chart has no series.', edit),
  )
}

/** Points without an element get one. All are written in the order of their positions. */
function editPoints<T>(series: string, changes: ByPosition<T>, edit: (point: string, change: T) => string): string {
  const points = new Map(childrenNamed(series, 'c:dPt').map(point => [intAttr(childNamed(point, 'c:idx'), 'val') ?? 0, point]))
  for (const [index, change] of byPosition(changes)) {
    const point = points.get(index) ?? `<c:dPt>${chartSettings({ idx: index, bubble3D: 0 })}</c:dPt>`
    points.set(index, edit(point, change))
  }
  const all = [...points].toSorted(([a], [b]) => a - b).map(([, point]) => point)
  return addChildren(withoutChildren(series, ['c:dPt']), SERIES_ORDER, 'c:dPt', all.join(''))
}

/** The line and the effects of the point stay. */
function setFill(point: string, color: string | null): string {
  return editChild(point, POINT_ORDER, 'c:spPr', (shape = '<c:spPr/>') =>
    addChildren(withoutChildren(shape, FILLS), SHAPE_ORDER, 'a:solidFill', color === null ? '' : fillXml(color)),
  )
}
