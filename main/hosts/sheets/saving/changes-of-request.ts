// A page's save request as changes of the package: sheets by name instead of by id.

import type { WorkbookCellEdit, WorkbookSaveRequest } from '../../../xlsx/contract'
import type { SheetPlan, WorkbookChanges } from '../../../xlsx/package'
import type { UnpackedEdits } from './packed-request'

type UnpackedRequest = WorkbookSaveRequest & UnpackedEdits

/** By the ids that pages know. */
type SheetNames = ReadonlyMap<string, string>

/**
 * Changes to be written one after the other, each counting in the workbook as the one before leaves it. New tables with their filters, new
 * pivot tables and names are told as the user sees them, after everything that he did to rows and sheets, and so they come last.
 */
export function changesOfRequest(request: UnpackedRequest, stored: SheetNames, shortDateFormat: string): WorkbookChanges[] {
  const { names, finalNames, sheetPlan } = planSheets(request, stored)
  const { tableAdditions, pivotAdditions, definedNamesState, filterStates, ...rest } = request
  const newTables = new Set(tableAdditions.map(({ name }) => name))
  const isOfNewTable = ({ tableName = '' }: { tableName?: string }): boolean => newTables.has(tableName)
  const last = (by: SheetNames): Partial<WorkbookChanges> => ({
    tableAdditions: tableAdditions.map(recordsBy(by).named),
    pivotAdditions: pivotAdditions.map(recordsBy(by).pivot),
    definedNamesState,
  })
  const hasAllResults = request.hasAllResults ?? false
  const filters = filterStates.map(recordsBy(names).named)
  const first = { ...changesOf(rest, names), filterStates: filters, sheetPlan, shortDateFormat, hasAllResults }
  const isMoved = request.structuralOps.length > 0 || sheetPlan !== undefined
  const hasLast = tableAdditions.length > 0 || pivotAdditions.length > 0 || definedNamesState !== null
  if (!isMoved || !hasLast) return [{ ...first, ...last(names) }]
  const ofNewTables = filterStates.filter(isOfNewTable).map(recordsBy(finalNames).named)
  return [
    { ...first, filterStates: filters.filter(state => !isOfNewTable(state)) },
    { edits: [], ...last(finalNames), filterStates: ofNewTables, shortDateFormat, hasAllResults },
  ]
}

/** As the workbook has them after the save, in their order. */
export function sheetsAfter(request: Pick<WorkbookSaveRequest, 'sheetOps' | 'sheetOrder'>, stored: SheetNames): SheetNames {
  if (request.sheetOps.length === 0) return stored
  const { finalNames } = planSheets(request, stored)
  return new Map(request.sheetOrder.map(id => [id, nameOf(finalNames, id)]))
}

interface PlannedSheets {
  /** By which the save knows the sheets: as the file calls them, and by stand-ins for those that it adds. */
  names: SheetNames
  finalNames: SheetNames
  sheetPlan?: SheetPlan
}

function planSheets({ sheetOps, sheetOrder }: Pick<WorkbookSaveRequest, 'sheetOps' | 'sheetOrder'>, stored: SheetNames): PlannedSheets {
  if (sheetOps.length === 0) return { names: stored, finalNames: stored }
  const names = new Map(stored)
  const finalNames = new Map(stored)
  const sources = new Map<string, Pick<SheetPlan['additions'][number], 'sourceSheetName' | 'tableNames'>>()
  const removals: string[] = []
  const hiddenChanges: { sheetName: string; hidden: boolean }[] = []
  let orderChanged = false
  for (const op of sheetOps) {
    if (op.kind === 'reorder-sheets') orderChanged = true
    else if (op.kind === 'add-sheet' || op.kind === 'duplicate-sheet') {
      const sourceSheetName = op.kind === 'add-sheet' ? undefined : stored.get(op.sourceSheetId)
      if (op.kind === 'duplicate-sheet' && sourceSheetName === undefined) throw new Error(`Unknown duplicate source ${op.sourceSheetId}.`)
      sources.set(op.sheetId, op.kind === 'add-sheet' ? {} : { sourceSheetName, tableNames: op.tableNames })
      // A name that no sheet can have.
      names.set(op.sheetId, `?${op.sheetId}`)
      finalNames.set(op.sheetId, op.name)
    } else {
      const sheetName = nameOf(names, op.sheetId)
      if (op.kind === 'rename-sheet') finalNames.set(op.sheetId, op.newName)
      else if (op.kind === 'set-sheet-hidden') hiddenChanges.push({ sheetName, hidden: op.hidden })
      else if (stored.has(op.sheetId)) removals.push(sheetName)
      else sources.delete(op.sheetId)
    }
  }
  const renames = Array.from(stored, ([id, sheetName]) => ({ sheetName, newName: finalNames.get(id)! }))
  const additions = Array.from(sources, ([id, source]) => ({ name: finalNames.get(id)!, sheetName: names.get(id)!, ...source }))
  const sheetPlan = {
    renames: renames.filter(({ sheetName, newName }) => newName !== sheetName && !removals.includes(sheetName)),
    additions,
    removals,
    hiddenChanges: hiddenChanges.filter(({ sheetName }) => !removals.includes(sheetName)),
    orderChanged,
    order: sheetOrder.map(id => nameOf(finalNames, id)),
  }
  return { names, finalNames, sheetPlan }
}

type OtherChanges = Omit<UnpackedRequest, 'tableAdditions' | 'pivotAdditions' | 'definedNamesState' | 'filterStates'>

function changesOf(request: OtherChanges, names: SheetNames): WorkbookChanges {
  const { named, grouped, pivot, ofCopy } = recordsBy(names)
  return {
    edits: request.edits.map(edit => cellEdit(edit, names)),
    valueRows: request.valueRows.map(named),
    bulkConstantFills: request.bulkConstantFills?.map(named),
    structuralOps: grouped(request.structuralOps).map(({ sheetName, records }) => ({ sheetName, ops: records })),
    chartEdits: request.chartEdits.map(ofCopy),
    visualEdits: request.visualEdits.map(ofCopy),
    hyperlinkEdits: grouped(request.hyperlinkEdits).map(({ sheetName, records }) => ({ sheetName, edits: records })),
    cfStates: request.cfStates.map(named),
    dvStates: request.dvStates.map(named),
    sheetProtections: request.sheetProtections.map(named),
    protectedRangeStates: request.protectedRangeStates.map(named),
    pageSetupStates: request.pageSetupStates.map(named),
    noteStates: request.noteStates.map(named),
    visualAdditions: request.visualAdditions.map(named),
    sparklineAdditions: request.sparklineAdditions.map(named),
    sparklineRemovals: request.sparklineRemovals.map(named),
    tableRanges: request.tableRanges,
    tableMoves: request.tableMoves.map(named),
    tableRemovals: request.tableRemovals,
    formulaValues: grouped(request.formulaValues).map(({ sheetName, records }) => ({ sheetName, cells: records })),
    pivotCacheRefreshPaths: request.pivotCacheRefreshPaths,
    pivotRefreshUpdates: request.pivotRefreshUpdates.map(({ relayout, ...update }) => ({
      ...named(update),
      ...(relayout && { relayout: pivot(relayout) }),
    })),
    pivotRemovals: request.pivotRemovals.map(named),
    themeState: request.themeState,
    workbookProtectionState: request.workbookProtectionState,
  }
}

/** Field by field: there may be a million. */
function cellEdit(
  { sheetId, row, column, writeValue, value, formula, style, rich, styleReset }: WorkbookCellEdit,
  names: SheetNames,
): WorkbookChanges['edits'][number] {
  return { sheetName: nameOf(names, sheetId), row, column, writeValue, cell: { value, formula }, style, rich, styleReset }
}

type OfSheet<T> = Omit<T, 'sheetId'> & { sheetName: string }

function recordsBy(names: SheetNames) {
  const named = <T extends { sheetId: string }>({ sheetId, ...record }: T): OfSheet<T> => ({ ...record, sheetName: nameOf(names, sheetId) })
  const pivot = <T extends { sheetId: string; sourceSheetId: string }>({ sourceSheetId, ...record }: T) => ({
    ...named(record),
    sourceSheetName: nameOf(names, sourceSheetId),
  })
  const ofCopy = <T extends { copyId?: string }>({ copyId, ...record }: T) => ({
    ...record,
    ...(copyId !== undefined && { copyName: nameOf(names, copyId) }),
  })
  /** The records of each sheet, in their order. */
  const grouped = <T extends { sheetId: string }>(records: readonly T[]) => {
    const groups = new Map<string, T[]>()
    for (const record of records) {
      const group = groups.get(record.sheetId)
      if (group) group.push(record)
      else groups.set(record.sheetId, [record])
    }
    return Array.from(groups, ([id, group]) => ({ sheetName: nameOf(names, id), records: group }))
  }
  return { named, pivot, ofCopy, grouped }
}

function nameOf(names: SheetNames, id: string): string {
  const name = names.get(id)
  if (name === undefined) throw new Error(`Unknown worksheet ${id}.`)
  return name
}
