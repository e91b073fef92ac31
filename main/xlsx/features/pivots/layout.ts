// One description of a new pivot table for all its parts. The record of a save tells rows and columns in several ways, simple ones
// for simple tables.

import type { CellArea, PivotLayoutLine, WorkbookPivotAdd } from '../../contract'
import type { Attributes } from '../../../office-graphics/markup'
import type { PivotAddition } from '../../package'

type Value = WorkbookPivotAdd['values'][number]

export interface PivotAxis {
  /** From the outermost level to the innermost, as what follows. */
  fields: readonly number[]
  /** The labels of each level's members. */
  levels: readonly (readonly string[])[]
  /** The members of each level that filters hide. */
  hidden: readonly (readonly number[])[]
  lines: readonly PivotLayoutLine[]
}

/** A field whose values are all dates, or all numbers. */
export interface NativeGroup {
  /** Each value of the source, once. */
  values: readonly number[]
  /** From there to days that count from 1900. Undefined for numbers that are none. */
  daysTo1900: number | undefined
  /** What lies before the first group and after the last comes first and last. */
  items: readonly string[]
  steps: Attributes
}

export interface PivotLayout {
  name: string
  location: CellArea
  sourceSheet: string
  sourceArea: CellArea
  /** A defined name or a table that stands for them. */
  sourceName?: string
  /** Columns of the source. */
  fieldNames: readonly string[]
  rows: PivotAxis
  columns: PivotAxis
  pageFields: readonly number[]
  values: readonly Value[]
  filters: NonNullable<WorkbookPivotAdd['filters']>
  groupings: NonNullable<WorkbookPivotAdd['groupings']>
  /** The fields whose groups the format knows itself. */
  groups: ReadonlyMap<number, NativeGroup>
}

/** Where the sheet lies in the package is no matter of the layout. */
export type PivotRecord = Omit<PivotAddition, 'sheetName'>

export function readLayout(record: PivotRecord): PivotLayout {
  const { columnFieldIndex, rowHiddenItems = [], colHiddenItems = [] } = record
  const columnFields = record.columnFieldIndices ?? (columnFieldIndex === undefined ? [] : [columnFieldIndex])
  return {
    name: record.name,
    location: record.location,
    sourceSheet: record.sourceSheetName,
    sourceArea: record.sourceArea,
    ...(record.sourceName !== undefined && { sourceName: record.sourceName }),
    fieldNames: record.fieldNames,
    rows: axisOf(record.rowFieldIndices, record.rowLevelItems ?? [record.rowItems], record.rowLines, rowHiddenItems),
    columns: axisOf(columnFields, record.colLevelItems ?? [record.columnItems ?? []], record.colLines, colHiddenItems),
    pageFields: record.pageFieldIndices ?? [],
    values: record.values,
    filters: record.filters ?? [],
    groupings: record.groupings ?? [],
    groups: new Map(),
  }
}

function axisOf(
  fields: readonly number[],
  levels: readonly (readonly string[])[],
  lines: readonly PivotLayoutLine[] | undefined,
  hidden: readonly (readonly number[])[],
): PivotAxis {
  return { fields, levels, hidden, lines: lines ?? (levels[0] ?? []).map((_, member) => ({ t: 'data', members: [member] })) }
}
