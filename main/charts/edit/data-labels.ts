// Data labels of whole plots. Those of single series stay as they are.

import { ElementFinder, editChild, firstTagAttr } from '../../office-graphics/markup'
import { CHARTS } from '../kinds'
import { type LabelDetail, type LabelMode, labelFormatXml, labelPositionXml, labelsXml } from '../parts'
import { applySplices } from '../../office-graphics/xml'
import { ChartEditError, childNamed } from './elements'
import { LABELS_ORDER, PLOT_ORDER } from './schema-orders'

const LABELLED_PLOTS = new Set(Object.values(CHARTS).flatMap(({ plots }) => plots))

export function setDataLabels(chartXml: string, mode: LabelMode): string {
  return editLabels(chartXml, (_, plot, grouping) => labelsXml(plot, grouping, mode))
}

/** A plot without labels gets some that show values. */
export function setDataLabelDetail(chartXml: string, detail: LabelDetail): string {
  return editLabels(chartXml, (labels, plot, grouping) => {
    if (!labels || childNamed(labels, 'c:delete')) return labelsXml(plot, grouping, 'value', detail)
    const { format, position } = detail
    const formatted = format === undefined ? labels : editChild(labels, LABELS_ORDER, 'c:numFmt', () => labelFormatXml(format))
    const place = position && labelPositionXml(plot, grouping, position)
    return place ? editChild(formatted, LABELS_ORDER, 'c:dLblPos', () => place) : formatted
  })
}

type LabelEdit = (labels: string | undefined, plot: string, grouping: string | undefined) => string

/** In all plots: nobody sees where one ends and another begins. */
function editLabels(chartXml: string, edit: LabelEdit): string {
  const finder = new ElementFinder(chartXml)
  const plots = [...LABELLED_PLOTS].flatMap(name => [...finder.all(name)])
  if (plots.length === 0) throw new ChartEditError('This chart type does not support data labels.')
  const changes = plots.map(({ name: plot, from, to }) => {
    const plotXml = chartXml.slice(from, to)
    const insert = editChild(plotXml, PLOT_ORDER, 'c:dLbls', old => {
      const labels = edit(old, plot, firstTagAttr(plotXml, 'c:grouping', 'val'))
      if (labels && !childNamed(plotXml, 'c:ser')) throw new ChartEditError('This chart has no series to label.')
      return labels
    })
    return { from, to, insert }
  })
  return applySplices(chartXml, changes)
}
