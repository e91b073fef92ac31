// Numbers as charts write them.

import { numberSeparators } from '../../../common'
import type { ChartLabels, ChartModel, ChartSeriesModel, LabelField } from '../model'
import { colorInFormat, shownInFormat } from '../parts'
import { round12 } from './ticks'

/** Whole digits, decimals, percent. */
const SIMPLE_FORMAT = /^([#,0]*0)(?:\.(0+))?(%)?$/
const MOST_DECIMALS = 100
const THOUSANDS = /\B(?=(?:\d{3})+(?!\d))/g

/** Without a format, no program groups the digits. */
export function fmtNum(value: number): string {
  return local(String(value + 0))
}

/** As cells show it. */
export function fmtDataLabel(value: number, code = ''): string {
  const [isSimple, digits = '', decimals = '', percent = ''] = SIMPLE_FORMAT.exec(code.trim()) ?? []
  if (isSimple === undefined) {
    if (code === '' || code === 'General') return fmtNum(round12(value))
    return shownInFormat(value, code)
  }
  const text = (percent ? value * 100 : value).toFixed(Math.min(decimals.length, MOST_DECIMALS))
  const [whole = '', rest] = text.split('.')
  const grouped = digits.includes(',') ? whole.replace(THOUSANDS, ',') : whole
  return local(rest === undefined ? grouped : `${grouped}.${rest}`) + percent
}

/** From the English writing. */
function local(number: string): string {
  const { decimal, group } = numberSeparators()
  return number.replaceAll(/[.,]/g, sign => (sign === '.' ? decimal : group))
}

/** Series may have labels of their own, and points too. */
export function labelsOf(model: ChartModel, index: number, category = -1): ChartLabels {
  const { pointLabelLooks, ownLabels } = model.series[index]!
  return pointLabelLooks?.[category] ?? ownLabels ?? model
}

/** The format's own colour, which goes before all others. */
export function colorOfValue(model: ChartModel, index: number, category: number): string | undefined {
  const { values, labelFormat = model.dataLabelFmt } = model.series[index]!
  const value = values[category]
  return value != null && labelFormat?.includes('[') ? colorInFormat(value, labelFormat) : undefined
}

/**
 * What stands at a point: its value, with the names of the series and the category where the chart shows them, or what somebody has
 * written there. Empty where it has no label. Slices may show something else than their values.
 */
export function labelAt(model: ChartModel, index: number, category: number, shown?: (value: number, format?: string) => string): string {
  const series = model.series[index]!
  const { values, name, labelFormat: format = model.dataLabelFmt } = series
  const value = values[category] ?? null
  const label = series.pointLabels?.[category] ?? series.dataLabels ?? model.dataLabels ?? false
  if (value === null || label === false) return ''
  if (label !== true)
    return label.map(piece => (typeof piece === 'string' ? piece : filledIn(model, series, category, piece.field))).join('')
  const { dataLabelSerName, dataLabelCatName, dataLabelNoValue } = labelsOf(model, index, category)
  const parts = [
    dataLabelSerName && name,
    dataLabelCatName && model.categories[category],
    !dataLabelNoValue && (shown?.(value, format) ?? fmtDataLabel(value, format)),
  ]
  return parts.filter(part => part).join(', ')
}

function filledIn(model: ChartModel, series: ChartSeriesModel, category: number, field: LabelField): string {
  const { values, xValues, bubbleSizes, name = '', labelFormat = model.dataLabelFmt } = series
  const written = (number: number | null | undefined, format?: string): string => (number == null ? '' : fmtDataLabel(number, format))
  switch (field) {
    case 'value':
      return written(values[category], labelFormat)
    case 'category':
      return model.categories[category] ?? ''
    case 'series':
      return name
    case 'share':
      // Where there is nothing at all, nothing is a share of 0.
      return written((values[category] ?? 0) / (values.reduce<number>((sum, value) => sum + Math.abs(value ?? 0), 0) || 1), '0%')
    case 'place':
      return written(xValues?.[category])
    case 'size':
      return written(bubbleSizes?.[category])
  }
}
