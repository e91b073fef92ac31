// What new series have in common, whether their chart is new or not.

import { kindOfPlot } from '../kinds'
import { chartSettings, numberDataXml, textDataXml, titleTextXml } from './chart-markup'
import { escapeXmlText } from '../../office-graphics/xml'

export interface SeriesData {
  /** Null is a gap. */
  values: readonly (number | null)[]
  valuesRef?: string
  valuesFormat?: string
  categories?: readonly string[]
  categoriesRef?: string
}

/** Without one, some programs draw a hairline. */
export const LINE_WIDTH_EMU = 28_575

/** Records name series and points by their positions, as digits. */
export function byPosition<T>(record: Readonly<Record<string, T>> = {}): [position: number, value: T][] {
  const entries = Object.entries(record).map(([digits, value]): [number, T] => [Number(digits), value])
  return entries.toSorted(([a], [b]) => a - b)
}

/** One without a name gets it from each program. */
export function seriesStartXml(index: number, name: string, nameRef?: string): string {
  const start = chartSettings({ idx: index, order: index })
  return start + (name === '' ? '' : seriesNameXml(name, nameRef))
}

/** `reference`: the cell that holds it. */
export function seriesNameXml(name: string, reference?: string): string {
  return reference ? titleTextXml(name, reference) : `<c:tx><c:v>${escapeXmlText(name)}</c:v></c:tx>`
}

/** Six hexadecimal digits after a "#", which may be missing, and two more where the colour is not opaque. */
export function fillXml(color: string): string {
  const digits = color.replace('#', '').toUpperCase()
  const opacity = Number.parseInt(digits.slice(6, 8) || 'FF', 16) / 255
  const rgb = `<a:srgbClr val="${digits.slice(0, 6)}"`
  return `<a:solidFill>${rgb}${opacity < 1 ? `><a:alpha val="${Math.round(opacity * 100_000)}"/></a:srgbClr>` : '/>'}</a:solidFill>`
}

/** A line shows no fill. */
export function seriesColorXml(color: string, plot: string): string {
  const fill = fillXml(color)
  return `<c:spPr>${kindOfPlot(plot)?.series.isLine ? `<a:ln w="${LINE_WIDTH_EMU}" cap="rnd">${fill}</a:ln>` : fill}</c:spPr>`
}

/** What a series ends with. */
export function seriesDataXml(series: SeriesData, plot: string): string {
  const { values, valuesRef, valuesFormat, categories = [], categoriesRef } = series
  const data = numberDataXml(values, valuesRef, valuesFormat)
  const kind = kindOfPlot(plot)
  const straight = kind?.series.isStraight ? chartSettings({ smooth: 0 }) : ''
  if (kind?.standsOn === 'numbers') {
    return `<c:xVal>${xValuesXml(categories, values.length, categoriesRef)}</c:xVal><c:yVal>${data}</c:yVal>${straight}`
  }
  const labels = categories.length > 0 ? `<c:cat>${textDataXml(categories, categoriesRef)}</c:cat>` : ''
  return `${labels}<c:val>${data}</c:val>${straight}`
}

/** Texts place no point: then all stand one after the other. They stay for the day when the chart becomes another one. */
function xValuesXml(categories: readonly string[], count: number, reference: string | undefined): string {
  const numbers = categories.slice(0, Math.max(count, 1)).map(Number)
  if (numbers.length >= count && numbers.length > 0 && numbers.every(Number.isFinite)) return numberDataXml(numbers, reference)
  if (areWords(categories)) return textDataXml(categories, reference)
  return numberDataXml(Array.from({ length: count }, (_, index) => index))
}

/** None of them is a number. */
export function areWords(categories: readonly string[]): boolean {
  return categories.some(text => text.trim() !== '') && categories.every(text => text.trim() === '' || !Number.isFinite(Number(text)))
}

/** One point that looks different from its series. */
export function pointXml(index: number, color: string | undefined, explosion: number | undefined): string {
  const look = color ? `<c:spPr>${fillXml(color)}</c:spPr>` : ''
  return `<c:dPt>${chartSettings({ idx: index, bubble3D: 0, explosion })}${look}</c:dPt>`
}
