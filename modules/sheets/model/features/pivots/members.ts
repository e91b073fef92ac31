// The members of a field: the different labels of its values, in the order in which people read them.

import type { CellScalar, PivotGrouping } from '../../../../../main/xlsx/contract'
import { MONTH_LABELS, groupLabel, memberLabel, type SourceValue } from '../../../../../main/xlsx/features/pivots'
import type { AxisField } from './design'

export interface SourceData {
  rows: readonly (readonly CellScalar[])[]
  /** Dates count from that year. */
  date1904: boolean
  /** As the user calls them. */
  monthNames?: readonly string[]
}

export interface Members {
  labels: readonly string[]
  /** The place in `labels` of each source row. */
  places: Int32Array
  /** What a cell shows for a label: numbers and truth values stay what they are. */
  shown: readonly CellScalar[]
}

export function membersOf({ rows, date1904, monthNames }: SourceData, { field, grouping }: Pick<AxisField, 'field' | 'grouping'>): Members {
  const found = new Map<string, CellScalar>()
  const labelOfRow = rows.map(row => {
    const value = row[field] ?? null
    const label = grouping ? groupLabel(grouping, sourceValue(value), date1904) : memberLabel(value)
    if (!found.has(label)) found.set(label, grouping ? (monthNames?.[MONTH_LABELS.indexOf(label)] ?? label) : value)
    return label
  })
  const labels = [...found.keys()].toSorted(orderOf(grouping, found))
  const placeOf = new Map(labels.map((label, place) => [label, place]))
  return {
    labels,
    places: Int32Array.from(labelOfRow, label => placeOf.get(label)!),
    shown: labels.map(label => found.get(label)!),
  }
}

/** As it is counted. */
export function sourceValue(value: CellScalar | undefined): SourceValue {
  return typeof value === 'boolean' ? Number(value) : (value ?? null)
}

/** Numbers by their size, months by the year, texts as a dictionary has them; empty cells come last. */
function orderOf(grouping: PivotGrouping | undefined, values: ReadonlyMap<string, CellScalar>): (a: string, b: string) => number {
  const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })
  const rank = (label: string): number => {
    if (grouping?.kind === 'range') return parseFloat(label)
    if (grouping?.kind === 'date') return grouping.dateUnit === 'month' ? MONTH_LABELS.indexOf(label) : Number.NaN
    const value = values.get(label)
    return typeof value === 'number' ? value : Number.NaN
  }
  return (a, b) => {
    if (a === '' || b === '') return Number(a === '') - Number(b === '')
    const [left, right] = [rank(a), rank(b)]
    if (Number.isNaN(left) !== Number.isNaN(right)) return Number(Number.isNaN(left)) - Number(Number.isNaN(right))
    return Number.isNaN(left) ? compare(a, b) : left - right || compare(a, b)
  }
}
