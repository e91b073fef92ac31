// Filters of a pivot table's rows and columns: by the labels of their members, or by a value that belongs to them.

import { element } from '../../../office-graphics/markup'
import { attrsOf, collectNodes, integerOf, type XNode } from '../../../office-graphics/xml'
import type { WorkbookPivotAdd } from '../../contract'

export type PivotFilter = NonNullable<WorkbookPivotAdd['filters']>[number]

/**
 * Read in both directions: by key when writing, by value when reading a file. Two keys with the
 * same value would make the second one unreachable for keyFor.
 */
const LABEL_TYPES = { equal: 'captionEqual', contains: 'captionContains', beginsWith: 'captionBeginsWith' } as const
const VALUE_TYPES = { top: 'count', greaterThan: 'valueGreaterThan', between: 'valueBetween' } as const

export function filtersXml(filters: readonly PivotFilter[]): string {
  if (filters.length === 0) return ''
  const all = filters.map((filter, at) => {
    const type = filter.kind === 'label' ? LABEL_TYPES[filter.op] : VALUE_TYPES[filter.op]
    // A label filter repeats its text on the filter itself, and that copy is what readFilter takes
    // back. A value filter names the value it compares by position.
    const own = filter.kind === 'label' ? { stringValue1: filter.value } : { iMeasureFld: filter.dataField }
    const column = element('filterColumn', { colId: 0 }, criteriaXml(filter))
    return element('filter', { fld: filter.field, type, evalOrder: -1, id: at + 1, ...own }, element('autoFilter', { ref: 'A1' }, column))
  })
  return element('filters', { count: filters.length }, all.join(''))
}

/** Undefined for a filter that the page cannot apply. */
export function readFilter(filter: XNode): PivotFilter | undefined {
  const { type, fld, iMeasureFld, stringValue1: value = '' } = attrsOf(filter)
  const field = integerOf(fld) ?? 0
  const label = keyFor(LABEL_TYPES, type)
  if (label) return { kind: 'label', field, op: label, value }
  const op = keyFor(VALUE_TYPES, type)
  if (!op) return undefined
  const rest = { kind: 'value', field, dataField: integerOf(iMeasureFld) ?? 0, op } as const
  if (op === 'top') {
    const [top10] = collectNodes([filter], 'top10')
    const { val, top } = attrsOf(top10 ?? {})
    const count = integerOf(val) ?? 0
    // A top of 0 asks for the lowest members, which these filters cannot express. Where the
    // attribute is missing, the highest are meant.
    return count >= 1 && top !== '0' ? { ...rest, count } : undefined
  }
  // An empty bound would become 0 as a number, so it is made invalid here and the filter is turned
  // down below.
  const bounds = collectNodes([filter], 'customFilter').map(custom => Number(attrsOf(custom)['val'] || Number.NaN))
  // The two bounds may stand in either order in a file: 20 and 5 are read as from 5 to 20.
  const [from, to] = op === 'between' ? bounds.slice(0, 2).toSorted((a, b) => a - b) : bounds
  if (!Number.isFinite(from)) return undefined
  if (op === 'greaterThan') return { ...rest, from }
  return Number.isFinite(to) ? { ...rest, from, to } : undefined
}

/**
 * The bounds are taken as present, which refuseFaultyLayout makes sure of before a new table is
 * written. Between includes both ends, so 5 to 20 keeps 5 and 20 themselves.
 */
function criteriaXml(filter: PivotFilter): string {
  const custom = (val: string | number, operator?: string): string => element('customFilter', { operator, val })
  if (filter.kind === 'label') {
    const { op, value } = filter
    // Without an operator the comparison is for equality, and a star matches any run of
    // characters. Contains with ab becomes *ab*, and begins with becomes ab*.
    const pattern = op === 'equal' ? value : op === 'contains' ? `*${value}*` : `${value}*`
    return element('customFilters', {}, custom(pattern))
  }
  const { op, count, from, to } = filter
  if (op === 'top') return element('top10', { val: count })
  if (op === 'greaterThan') return element('customFilters', {}, custom(from!, 'greaterThan'))
  return element('customFilters', { and: 1 }, custom(from!, 'greaterThanOrEqual') + custom(to!, 'lessThanOrEqual'))
}

/**
 * Gives undefined for a type outside the table, which is how readFilter tells label filters from
 * value filters and both from the rest.
 */
function keyFor<Key extends string>(types: Readonly<Record<Key, string>>, type: string | undefined): Key | undefined {
  return (Object.keys(types) as Key[]).find(key => types[key] === type)
}
