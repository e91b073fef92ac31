// Data labels of all plots of a chart, and of the series and points that have their own: those hide what a plot says.

import { ElementFinder, addChildren, editChild, firstTagAttr, intAttr } from '../../office-graphics/markup'
import { CHARTS } from '../kinds'
import { type LabelDetail, type LabelMode, isShareFormat, labelFormatXml, labelPositionXml, labelsXml } from '../parts'
import { applySplices } from '../../office-graphics/xml'
import { ChartEditError, childNamed, childrenNamed, editChildrenNamed, putSetting, withoutChildren } from './elements'
import { LABELS_ORDER, PLOT_ORDER, POINT_LABEL_ORDER, SERIES_ORDER } from './schema-orders'

const LABELLED_PLOTS = new Set(Object.values(CHARTS).flatMap(({ plots }) => plots))

/** They keep the look of those that are seen now, but not what single points said. */
export function setDataLabels(chartXml: string, mode: LabelMode): string {
  return editLabels(chartXml, (old = '', plot, grouping, series) => {
    const labels = labelsXml(plot, grouping, mode)
    const seen = series && hasLabelAtEach(series) ? childNamed(old, 'c:dLbl')! : old
    const isSameKind = isShareFormat(firstTagAttr(seen, 'c:numFmt', 'formatCode')) === (mode !== 'value')
    const kept = ['c:spPr', 'c:txPr', 'c:dLblPos', ...(isSameKind ? ['c:numFmt'] : [])]
    return labels && kept.reduce((xml, name) => editChild(xml, LABELS_ORDER, name, own => childNamed(seen, name) ?? own), labels)
  })
}

/** A plot without labels gets some that show values; a series that shall have none stays without. */
export function setDataLabelDetail(chartXml: string, { format, position }: LabelDetail): string {
  return editLabels(chartXml, (labels, plot, grouping, series) => {
    if (!labels || childNamed(labels, 'c:delete')) return series ? labels : labelsXml(plot, grouping, 'value', { format, position })
    const place = position && labelPositionXml(plot, grouping, position)
    const detailed = (xml: string, order: readonly string[]): string => {
      const formatted = format === undefined ? xml : editChild(xml, order, 'c:numFmt', () => labelFormatXml(format))
      return place ? editChild(formatted, order, 'c:dLblPos', () => place) : formatted
    }
    const withPoints =
      series && hasLabelAtEach(series) ? editChildrenNamed(labels, 'c:dLbl', point => detailed(point, POINT_LABEL_ORDER)) : labels
    return detailed(withPoints, LABELS_ORDER)
  })
}

/** Where each point of a series has a label of its own, those that are added get one like the last. */
export function labelNewPoints(chartXml: string, before: number, now: number): string {
  const finder = new ElementFinder(chartXml)
  const changes = [...finder.all('c:ser')].map(({ from, to }) => {
    const insert = editChild(chartXml.slice(from, to), SERIES_ORDER, 'c:dLbls', labels => {
      const own = childrenNamed(labels ?? '', 'c:dLbl')
      const last = own.find(point => intAttr(childNamed(point, 'c:idx'), 'val') === before - 1)
      if (!labels || !last || own.length < before) return labels
      const like = withoutChildren(last, ['c:layout', 'c:tx', 'c:extLst'])
      const added = Array.from({ length: now - before }, (_, at) => putSetting(like, POINT_LABEL_ORDER, 'idx', before + at))
      return addChildren(labels, LABELS_ORDER, 'c:dLbl', added.join(''))
    })
    return { from, to, insert }
  })
  return applySplices(chartXml, changes)
}

/** Nobody sees the labels of the series itself then. */
function hasLabelAtEach(series: string): boolean {
  const values = childNamed(series, 'c:val') ?? childNamed(series, 'c:yVal') ?? ''
  const count = Number(firstTagAttr(values, 'c:ptCount', 'val') ?? 0)
  return count > 0 && childrenNamed(childNamed(series, 'c:dLbls') ?? '', 'c:dLbl').length >= count
}

/** `series` is the text of the one that has these labels. */
type LabelEdit = (labels: string | undefined, plot: string, grouping: string | undefined, series: string | undefined) => string | undefined

/** In all plots: nobody sees where one ends and another begins. */
function editLabels(chartXml: string, edit: LabelEdit): string {
  const finder = new ElementFinder(chartXml)
  const plots = [...LABELLED_PLOTS].flatMap(name => [...finder.all(name)])
  if (plots.length === 0) throw new ChartEditError('This chart type does not support data labels.')
  const changes = plots.map(({ name: plot, from, to }) => {
    const plotXml = chartXml.slice(from, to)
    const grouping = firstTagAttr(plotXml, 'c:grouping', 'val')
    const withSeries = editChildrenNamed(plotXml, 'c:ser', series =>
      editChild(series, SERIES_ORDER, 'c:dLbls', own => own && edit(own, plot, grouping, series)),
    )
    const insert = editChild(withSeries, PLOT_ORDER, 'c:dLbls', old => {
      const labels = edit(old, plot, grouping, undefined)
      if (labels && !childNamed(plotXml, 'c:ser')) throw new ChartEditError('This chart has no series to label.')
      return labels
    })
    return { from, to, insert }
  })
  return applySplices(chartXml, changes)
}
