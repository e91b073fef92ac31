// What a pivot table shows: the fields of its source, and where each of them lies.

import type { PivotGrouping, WorkbookPivotAdd } from '../../../../../main/xlsx/contract'

export interface PivotDesign {
  /** The columns of the source. */
  fieldNames: readonly string[]
  rows: readonly AxisField[]
  columns: readonly AxisField[]
  /** Fields that a reader may filter by; none of them leaves anything out. */
  pages: readonly number[]
  /**
   * A calculated measure has a negative `fieldIndex`, as it belongs to no single column.
   */
  values: readonly Measure[]
}

export interface AxisField {
  /**
   * The place in `fieldNames`, which withFieldsOf has to renew when the source's columns move.
   */
  field: number
  grouping?: PivotGrouping
  /** Labels that the user has unticked. */
  hidden?: readonly string[]
  filter?: FieldFilter
}

type SavedFilter = NonNullable<WorkbookPivotAdd['filters']>[number]
/**
 * `field` is taken off each kind by itself, because Omit on the union would keep only the keys
 * that both kinds have, and `kind` could no longer tell them apart. The field is known from
 * AxisField.
 */
export type FieldFilter = Omit<Extract<SavedFilter, { kind: 'label' }>, 'field'> | Omit<Extract<SavedFilter, { kind: 'value' }>, 'field'>

export type Measure = WorkbookPivotAdd['values'][number]

export const AGGREGATIONS = ['sum', 'count', 'average', 'max', 'min'] as const

export type PivotPlace = 'rows' | 'columns' | 'values' | 'pages'

/** Fields that the file format allows. */
const MOST: Record<PivotPlace, number> = { rows: 8, columns: 8, values: 8, pages: 4 }

type DesignFault = 'pivotNeedsRow' | 'pivotNeedsValue' | 'pivotOneValue' | 'pivotFull'

/**
 * Tells only the first fault found, so a design without rows and without values is said to need a
 * row.
 */
export function designFault({ rows, columns, pages, values }: PivotDesign): DesignFault | undefined {
  if (rows.length === 0) return 'pivotNeedsRow'
  if (values.length === 0) return 'pivotNeedsValue'
  // Beside column fields computePivot shows the first measure only.
  if (columns.length > 0 && values.length > 1) return 'pivotOneValue'
  const isFull = rows.length > MOST.rows || columns.length > MOST.columns || values.length > MOST.values || pages.length > MOST.pages
  return isFull ? 'pivotFull' : undefined
}

export function usesField({ rows, columns, pages, values }: PivotDesign, field: number): boolean {
  const isOnAxis = [...rows, ...columns].some(one => one.field === field)
  return isOnAxis || pages.includes(field) || values.some(({ fieldIndex }) => fieldIndex === field)
}

/** A field lies on one axis at most; as a value it may be there as well. */
export function withField(design: PivotDesign, field: number, place: PivotPlace, measure: Measure, at = Infinity): PivotDesign {
  // Nothing is taken away here, so a field may be measured several times and still lie on an axis.
  if (place === 'values') return { ...design, values: inserted(design.values, measure, at) }
  // Grouping, unticked labels and filter move along with the field. One that comes from the pages
  // has none of these and starts bare.
  const known = [...design.rows, ...design.columns].find(one => one.field === field) ?? { field }
  // Taken out before it is put in, so `at` counts without the field itself: the first of three
  // rows moved to 2 becomes the last.
  const free = withoutAxisField(design, field)
  return place === 'pages' ? { ...free, pages: inserted(free.pages, field, at) } : { ...free, [place]: inserted(free[place], known, at) }
}

/**
 * Leaves the measures alone, even those of the same field.
 */
export function withoutAxisField(design: PivotDesign, field: number): PivotDesign {
  const { rows, columns, pages } = design
  return {
    ...design,
    rows: rows.filter(one => one.field !== field),
    columns: columns.filter(one => one.field !== field),
    pages: pages.filter(one => one !== field),
  }
}

export function changedAxisField(design: PivotDesign, field: number, change: (old: AxisField) => AxisField): PivotDesign {
  const changed = (fields: readonly AxisField[]): AxisField[] => fields.map(one => (one.field === field ? change(one) : one))
  return { ...design, rows: changed(design.rows), columns: changed(design.columns) }
}

/**
 * For a source whose columns have come, gone or moved: its fields are known by their names, and renamed ones by their neighbours. They keep
 * the names that they had until now.
 */
export function withFieldsOf(design: PivotDesign, names: readonly string[]): PivotDesign {
  const places = placesOf(design.fieldNames, names)
  // Gives back the same object when nothing has moved, even if a column has a new name, so a
  // caller can compare by identity.
  if (names.length === design.fieldNames.length && places.every((place, at) => place === at)) return design
  const fieldNames = [...names]
  // The old names win at their new places; only columns that are new to the design bring their
  // own.
  for (const [at, place] of places.entries()) if (place !== undefined) fieldNames[place] = design.fieldNames[at]!
  const placed = (fields: readonly AxisField[]): AxisField[] =>
    fields.flatMap(one => (places[one.field] === undefined ? [] : { ...one, field: places[one.field]! }))
  return {
    fieldNames,
    rows: placed(design.rows),
    columns: placed(design.columns),
    pages: design.pages.flatMap(field => places[field] ?? []),
    values: design.values.flatMap(one => {
      // A calculated measure has no column to look for and is kept as it is, while one whose
      // column has gone is dropped.
      const fieldIndex = one.fieldIndex < 0 ? one.fieldIndex : places[one.fieldIndex]
      return fieldIndex === undefined ? [] : { ...one, fieldIndex }
    }),
  }
}

function placesOf(old: readonly string[], names: readonly string[]): (number | undefined)[] {
  const keys = names.map(name => name.toLowerCase())
  const places = old.map(name => {
    const place = keys.indexOf(name.toLowerCase())
    return place < 0 ? undefined : place
  })
  // Places found by name are settled first, so that no guess by neighbours can take one of them.
  const taken = new Set(places)
  const free = (place: number | undefined): number | undefined =>
    place === undefined || place < 0 || place >= names.length || taken.has(place) ? undefined : place
  // Runs from left to right, and each place found helps the next. If Client and Day between Lead
  // and Fees are both renamed, Client gets 0 + 1 = 1, and Day then gets 1 + 1 = 2.
  for (const [at, place] of places.entries()) {
    if (place !== undefined) continue
    const next = places[at + 1]
    // Before the first field stands -1, so a renamed first column is looked for at 0.
    const before = at === 0 ? -1 : places[at - 1]
    const found = free(before === undefined ? undefined : before + 1) ?? free(next === undefined ? undefined : next - 1)
    places[at] = found
    taken.add(found)
  }
  return places
}

/**
 * An `at` beyond the end, such as the default Infinity, appends.
 */
function inserted<Item>(list: readonly Item[], item: Item, at: number): Item[] {
  return list.toSpliced(Math.min(at, list.length), 0, item)
}
