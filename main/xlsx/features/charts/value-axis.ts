// The axis of a chart's values. On a scatter chart, where both axes hold values, it is the first in the part.

import { editChild } from '../../../office-graphics/markup'
import type { WorkbookChartEdit } from '../../contract'
import { editFirstOf, putSetting } from './elements'
import { AXIS_ORDER, SCALING_ORDER } from './schema-orders'

export function setGridlines(chartXml: string, isOn: boolean): string {
  return editValueAxis(chartXml, axis =>
    editChild(axis, AXIS_ORDER, 'c:majorGridlines', old => (isOn ? (old ?? '<c:majorGridlines/>') : undefined)),
  )
}

/** Null leaves a bound to the reader, undefined to the file. */
export function setValueAxisBounds(chartXml: string, { max, min }: NonNullable<WorkbookChartEdit['valueAxis']>): string {
  return editValueAxis(chartXml, axis =>
    editChild(axis, AXIS_ORDER, 'c:scaling', (scaling = '<c:scaling/>') => {
      const upper = max === undefined ? scaling : putSetting(scaling, SCALING_ORDER, 'max', max)
      return min === undefined ? upper : putSetting(upper, SCALING_ORDER, 'min', min)
    }),
  )
}

function editValueAxis(chartXml: string, edit: (axis: string) => string): string {
  return editFirstOf(chartXml, ['c:valAx'], 'Chart has no value axis.', edit)
}
