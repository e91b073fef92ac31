// What a new pivot table must hold to. A page that breaks it has made a mistake, and readers would call the file damaged.

import type { WorkbookPivotAdd } from '../../contract'
import { PivotFormulaError, keyOf, parsePivotFormula } from './formula'
import { readLayout, type PivotAxis, type PivotRecord } from './layout'
import { RefusedError } from '../../package'

/** Refuses new pivot tables. Nothing of the save is written. */
export class PivotAddError extends RefusedError {}

type Filter = NonNullable<WorkbookPivotAdd['filters']>[number]

/**
 * Throws at the first fault it meets. The order matters: the lines of an axis are checked only
 * after its levels are known to match its fields.
 */
export function refuseFaultyLayout(record: PivotRecord): void {
  const { name, fieldNames, rows, columns, pageFields, values, groupings, filters, sourceArea } = readLayout(record)
  const refuseIf = (isFaulty: boolean, fault: string): void => {
    if (isFaulty) throw new PivotAddError(`Pivot "${name}" ${fault}.`)
  }
  // A calculated value has no column in the source, so its field index is left out of the check.
  const plain = values.filter(({ formula }) => formula === undefined)
  const used = [...rows.fields, ...columns.fields, ...pageFields, ...plain.map(({ fieldIndex }) => fieldIndex)]
  refuseIf(!used.every(isIndexOf(fieldNames)), 'references a field outside its source')
  refuseFaultyFormulas(record)
  refuseIf(columns.fields.length > 0 && values.length !== 1, 'with a column field supports exactly one values entry')
  // Completeness is asked of the record itself, not of the layout read from it. Inside this loop
  // isComplete is that flag and hides the function of the same name, which the filters use further
  // down.
  for (const [axis, { fields, levels, lines }, isComplete] of [
    ['row', rows, record.rowLevelItems !== undefined && record.rowLines !== undefined],
    ['column', columns, record.colLevelItems !== undefined && record.colLines !== undefined],
  ] as [string, PivotAxis, boolean][]) {
    // With one field or none, an axis needs no items or lines for its levels.
    if (fields.length < 2) continue
    refuseIf(!isComplete || levels.length !== fields.length, `has ${fields.length} ${axis} levels but no per-level items/lines`)
    // A data line names a member on every level, other lines on at least the first. With three
    // fields, a data line has exactly 3 members and a subtotal 1 to 3. The length is tested before
    // the members, so no level beyond the last is looked up.
    const isConsistent = lines.every(({ t, members }) => {
      const count = members.length
      const isWhole = t === 'data' ? count === fields.length : count >= 1 && count <= fields.length
      return isWhole && members.every((member, level) => isIndexOf(levels[level]!)(member))
    })
    refuseIf(!isConsistent, `has an inconsistent ${axis} line`)
  }
  const dimensions = [...rows.fields, ...columns.fields]
  refuseIf(!groupings.every(({ fieldIndex }) => dimensions.includes(fieldIndex)), 'has an invalid field grouping')
  // A filter must sit on a row or column field and be the first for that field, so a second one on
  // the same field is refused. Filters by value must also point to an existing value.
  const areFilters = filters.every(
    (filter, at) =>
      isComplete(filter) &&
      dimensions.includes(filter.field) &&
      filters.findIndex(({ field }) => field === filter.field) === at &&
      (filter.kind === 'label' || isIndexOf(values)(filter.dataField)),
  )
  refuseIf(!areFilters, 'has an invalid pivot filter')
  // Hidden members are positions within their level: of three members, 0 to 2 may be hidden. A
  // level without a list allows none.
  const areHidden = [rows, columns].every(({ hidden, levels }) =>
    hidden.every((members, level) => members.every(isIndexOf(levels[level] ?? []))),
  )
  refuseIf(!areHidden, 'has an out-of-range hidden item')
  // Both end columns belong to the area, so columns 1 to 4 need 4 names.
  const width = sourceArea.endColumn - sourceArea.startColumn + 1
  refuseIf(fieldNames.length !== width, `has ${fieldNames.length} field names for a ${width}-column source`)
}

function refuseFaultyFormulas({ name, fieldNames, values }: PivotRecord): void {
  // Starts with the source fields and grows with each calculated one, so a calculated name can
  // clash with neither.
  const taken = new Set(fieldNames.map(keyOf))
  for (const { formula, calcName = '', agg } of values) {
    if (formula === undefined) continue
    const key = keyOf(calcName)
    if (key === '' || taken.has(key) || agg !== 'sum') throw new PivotAddError(`Pivot "${name}" has an invalid calculated field.`)
    taken.add(key)
    try {
      // Only whether it parses matters here; the result is dropped, and the cache parses the
      // formula again when it is written.
      parsePivotFormula(formula, fieldNames)
    } catch (cause) {
      // Errors of any other kind are passed on unchanged, so they don't appear as a mistake in the
      // formula.
      if (!(cause instanceof PivotFormulaError)) throw cause
      throw new PivotAddError(`Pivot "${name}" has a bad calculated-field formula: ${cause.message}`, { code: 'not-taken' }, { cause })
    }
  }
}

/** Filters by value need the numbers that their comparison is made with. */
function isComplete(filter: Filter): boolean {
  if (filter.kind === 'label') return true
  if (filter.op === 'top') return filter.count !== undefined
  // Greater than needs one bound, between needs both.
  return filter.from !== undefined && (filter.op === 'greaterThan' || filter.to !== undefined)
}

function isIndexOf(list: readonly unknown[]): (index: number) => boolean {
  return index => index >= 0 && index < list.length
}
