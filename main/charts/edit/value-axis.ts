// The axis of a chart's values: its gridlines and its bounds.

import { editChild } from '../../office-graphics/markup'
import type { ChartEdit } from './chart-edit'
import { editAxis } from './axes'
import { putSetting } from './elements'
import { AXIS_ORDER, SCALING_ORDER } from './schema-orders'

export function setGridlines(chartXml: string, isOn: boolean): string {
  return editAxis(chartXml, 'value', axis =>
    editChild(axis, AXIS_ORDER, 'c:majorGridlines', old => (isOn ? (old ?? '<c:majorGridlines/>') : undefined)),
  )
}

/** Null leaves a bound to the reader, undefined to the file. */
export function setValueAxisBounds(chartXml: string, { max, min }: NonNullable<ChartEdit['valueAxis']>): string {
  return editAxis(chartXml, 'value', axis =>
    editChild(axis, AXIS_ORDER, 'c:scaling', (scaling = '<c:scaling/>') => {
      const upper = max === undefined ? scaling : putSetting(scaling, SCALING_ORDER, 'max', max)
      return min === undefined ? upper : putSetting(upper, SCALING_ORDER, 'min', min)
    }),
  )
}
