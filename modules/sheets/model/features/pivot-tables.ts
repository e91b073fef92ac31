import type { CellArea, WorkbookPivotAdd, WorksheetPivotTable } from '../../../../main/xlsx/contract'
import { parseA1Area } from '../../../../main/xlsx/package'
import type { Feature } from '../feature'
import type { PivotAxisResult } from './pivots/compute'
import type { PivotDesign } from './pivots/design'

export interface SheetPivot {
  /** Where it lies by now, and how it looks. A new one has no path yet. */
  record: WorksheetPivotTable
  /** Missing while it is as in the file. */
  made?: MadePivot
  /** The table cannot be computed here, and the user wants it anew: the next program that opens the file does that. */
  mustRefresh?: true
}

/** What the user has made of a pivot table, or of nothing. */
export interface MadePivot {
  design: PivotDesign
  rows: PivotAxisResult
  columns: PivotAxisResult
  source: PivotSource
  /** The name of a new one. A save knows the others by their cells in the file. */
  name?: string
  /** The file's, in the size that it has by now. */
  fileRef?: string
  /** Only its values are new: what other programs say of its looks stays. */
  isOnlyFilled?: true
}

export interface PivotSource {
  sheetId: string
  /** By now, with the sheet's name. */
  reference: string
  /** In the file, by which changes of old pivot tables are saved. */
  fileArea: CellArea
  /** A defined name or a table with these cells, which other programs read in their place. */
  name?: string
}

export const PIVOT_TABLES: Feature<readonly SheetPivot[]> = {
  inFile: ({ record }) => record.pivotTables.map(pivot => ({ record: pivot })),
  follow: (pivots, follower) =>
    pivots.flatMap(({ record, made, mustRefresh }) => {
      const outputRef = follower.marked(record.outputRef)
      if (outputRef.includes('#REF!')) return []
      return {
        ...(mustRefresh && { mustRefresh }),
        record: { ...record, outputRef },
        ...(made && { made: { ...made, source: { ...made.source, reference: follower.formula(made.source.reference) } } }),
      }
    }),
  save(pivots, was, sheetId, { pivotAdditions, pivotRefreshUpdates, pivotRemovals, pivotCacheRefreshPaths }) {
    for (const { path } of was.map(({ record }) => record)) {
      if (!pivots.some(({ record }) => record.path === path)) pivotRemovals.push({ sheetId, path })
    }
    for (const { record, made, mustRefresh } of pivots) {
      if (mustRefresh && record.cachePath?.startsWith('xl/')) pivotCacheRefreshPaths.push(record.cachePath)
      if (!made) continue
      const { name, fileRef, isOnlyFilled, source } = made
      if (name !== undefined) {
        pivotAdditions.push({ sheetId, ...savedLayout(made, sourceArea(source)), name, location: parseA1Area(record.outputRef)! })
      } else if (fileRef !== undefined && record.cachePath !== null) {
        const relayout = { sheetId, ...savedLayout(made, source.fileArea), name: '-', location: parseA1Area(fileRef)! }
        pivotRefreshUpdates.push({ sheetId, cachePath: record.cachePath, newOutputRef: fileRef, ...(!isOnlyFilled && { relayout }) })
        if (isOnlyFilled) pivotCacheRefreshPaths.push(record.cachePath)
      }
    }
  },
}

export function sourceArea({ reference }: PivotSource): CellArea {
  return parseA1Area(reference.slice(reference.lastIndexOf('!') + 1).replaceAll('$', ''))!
}

function savedLayout(
  { design, rows, columns, source }: MadePivot,
  area: CellArea,
): Omit<WorkbookPivotAdd, 'sheetId' | 'location' | 'name'> {
  const { fieldNames, pages, values } = design
  const axes = [...design.rows, ...design.columns]
  const columnFields = design.columns.map(({ field }) => field)
  return {
    sourceSheetId: source.sheetId,
    sourceArea: area,
    ...(source.name !== undefined && { sourceName: source.name }),
    fieldNames: [...fieldNames],
    rowFieldIndices: design.rows.map(({ field }) => field),
    rowItems: [...rows.labels[0]!],
    rowLevelItems: rows.labels.map(labels => [...labels]),
    rowLines: [...rows.lines],
    rowHiddenItems: rows.hidden.map(members => [...members]),
    ...(columnFields.length > 0 && {
      columnFieldIndex: columnFields[0]!,
      columnFieldIndices: columnFields,
      columnItems: [...columns.labels[0]!],
      colLevelItems: columns.labels.map(labels => [...labels]),
      colLines: [...columns.lines],
      colHiddenItems: columns.hidden.map(members => [...members]),
    }),
    pageFieldIndices: [...pages],
    filters: axes.flatMap(({ field, filter }) => (filter ? [{ ...filter, field }] : [])),
    groupings: axes.flatMap(({ field, grouping }) => (grouping ? [{ ...grouping, fieldIndex: field }] : [])),
    values: [...values],
  }
}
