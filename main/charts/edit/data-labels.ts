// Data labels of a whole plot. Those of single series stay as they are.

import { editChild, firstTagAttr } from '../../office-graphics/markup'
import { type LabelDetail, type LabelMode, labelFormatXml, labelPositionXml, labelsXml } from '../parts'
import { ChartEditError, childNamed, editFirstOf } from './elements'
import { LABELS_ORDER, PLOT_ORDER } from './schema-orders'

const LABELLED_PLOTS = ['c:barChart', 'c:lineChart', 'c:areaChart', 'c:pieChart', 'c:doughnutChart']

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

function editLabels(chartXml: string, edit: LabelEdit): string {
  return editFirstOf(chartXml, LABELLED_PLOTS, 'This chart type does not support data labels.', (plotXml, plot) =>
    editChild(plotXml, PLOT_ORDER, 'c:dLbls', old => {
      const labels = edit(old, plot, firstTagAttr(plotXml, 'c:grouping', 'val'))
      if (labels && !childNamed(plotXml, 'c:ser')) throw new ChartEditError('This chart has no series to label.')
      return labels
    }),
  )
}
