import type { WorkbookFile, WorkbookSaveRequest } from '../../main/xlsx/contract'

/** A save request that changes nothing yet. */
export function saveOf({ sessionId }: Pick<WorkbookFile, 'sessionId'>, changes: Partial<WorkbookSaveRequest>): WorkbookSaveRequest {
  const lists = Object.fromEntries(LISTS.map(name => [name, []]))
  const states = { definedNamesState: null, themeState: null, workbookProtectionState: null }
  return { sessionId, mode: 'save', ...lists, ...states, ...changes } as WorkbookSaveRequest
}

const LISTS = [
  'edits structuralOps chartEdits visualEdits visualAdditions tableAdditions pivotAdditions sheetOps sheetOrder filterStates',
  'hyperlinkEdits cfStates dvStates pageSetupStates noteStates formulaValues pivotCacheRefreshPaths pivotRefreshUpdates',
  'sheetProtections sparklineAdditions protectedRangeStates tableRanges pivotRemovals',
].flatMap(names => names.split(' '))
