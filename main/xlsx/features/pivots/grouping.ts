// Values of a field gathered into groups: dates by year, quarter or month, numbers by ranges of one size.

import { DAYS_TO_1904, chartTimeOfSerial } from '../../../../common'
import type { CellScalar, PivotGrouping } from '../../contract'

export type SourceValue = string | number | null

const MONTHS = ['January', 'February', 'March', 'April', 'May', 'June', 'July', 'August', 'September', 'October', 'November', 'December']
/** The labels of groups by the month. */
export const MONTH_LABELS = MONTHS.map(name => name.slice(0, 3))
export const QUARTER_LABELS = ['Q1', 'Q2', 'Q3', 'Q4']
/** "2021-03-05 10:00", "2021/3". */
const YEAR_FIRST = /^\s*(\d{4})[-/](\d{1,2})(?!\d)/
/** "5 March 2021", "Mar 5, 2021", "march 2021". Days and months in figures alone may stand in either order, so they are no dates. */
const MONTH_NAME = /^\s*(?:\d{1,2}\.?\s+)?([a-z]{3,9})\.?\s+(?:\d{1,2},?\s+)?(\d{4})\s*$/i
/** 31 December 9999. */
const LAST_SERIAL = 2_958_465

/** The name of a member that stands for one value. */
export function memberLabel(value: CellScalar): string {
  return typeof value === 'boolean' ? String(value).toUpperCase() : String(value ?? '')
}

/** What cannot be grouped keeps its own text, and nothing stays nothing. With `date1904` dates count from that year. */
export function groupLabel(grouping: PivotGrouping, value: SourceValue, date1904 = false): string {
  if (value === null || value === '') return ''
  if (grouping.kind === 'range') return rangeLabel(grouping, value) ?? String(value)
  return dateLabel(grouping.dateUnit, typeof value === 'number' && date1904 ? value + DAYS_TO_1904 : value) ?? String(value)
}

/** Months count from 1. */
function parseDateParts(value: string | number): { year: number; month: number } | undefined {
  if (typeof value === 'number') {
    if (!(value >= 0 && value <= LAST_SERIAL)) return undefined
    const date = new Date(chartTimeOfSerial(Math.floor(value)))
    return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1 }
  }
  const figures = YEAR_FIRST.exec(value)
  const [, name = '', year] = MONTH_NAME.exec(value) ?? []
  const month = figures ? Number(figures[2]) : MONTHS.findIndex(one => name && one.toLowerCase().startsWith(name.toLowerCase())) + 1
  return month >= 1 && month <= 12 ? { year: Number(figures?.[1] ?? year), month } : undefined
}

/** Quarters and months are those of all years; "2021-03" is of one. */
function dateLabel(unit: Extract<PivotGrouping, { kind: 'date' }>['dateUnit'], value: string | number): string | undefined {
  const date = parseDateParts(value)
  if (!date) return undefined
  const year = String(date.year).padStart(4, '0')
  if (unit === 'year') return year
  if (unit === 'yearMonth') return `${year}-${String(date.month).padStart(2, '0')}`
  return unit === 'quarter' ? QUARTER_LABELS[Math.ceil(date.month / 3) - 1]! : MONTH_LABELS[date.month - 1]!
}

function rangeLabel({ rangeStep, rangeStart = 0 }: { rangeStep: number; rangeStart?: number }, value: string | number): string | undefined {
  const number = Number(value)
  if (!Number.isFinite(number)) return undefined
  const lower = rangeStart + rangeStep * Math.floor((number - rangeStart) / rangeStep)
  return `${formatBoundary(lower)}-${formatBoundary(lower + rangeStep)}`
}

/** Without the traces that binary fractions leave behind: 0.30000000000000004 is 0.3. */
function formatBoundary(bound: number): string {
  return String(Number(bound.toFixed(10)))
}
