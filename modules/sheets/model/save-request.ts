// Everything that the user has changed, as the host writes it into the file.

import type {
  CellArea,
  WorkbookCellEdit,
  WorkbookDefinedNamesState,
  WorkbookSaveRequest,
  WorkbookSheetOp,
  WorkbookShift,
  WorkbookStructuralOp,
} from '../../../main/xlsx/contract'
import { filteredRange } from './features/tables'
import type { ShiftingOp } from '../../../main/xlsx/package'
import { placedLooks, type Lines } from './edits/lines'
import { BLANK_SHEET, type FileSheet } from './feature'
import { FEATURE_NAMES, featureInFile, featureOf } from './features'
import { followerOf, formulaForSave, linkNow } from './steps'
import { copyIdOf, type LineLook, type Sheet, type Workbook } from './workbook'

export interface FileWorkbook {
  sessionId: string
  /** In the order of the file's tabs. */
  sheets: readonly { id: string; name: string; hidden: boolean }[]
  sheet(id: string): FileSheet | undefined
}

/** The longest stretch of rows or columns, and the most new ones, that one operation may name. */
const MAX_SPAN = 100_000
const MAX_COUNT = 10_000

export function saveRequest(workbook: Workbook, file: FileWorkbook): WorkbookSaveRequest {
  const request = emptyRequest(file.sessionId)
  request.sheetOps = sheetOps(workbook, file)
  if (request.sheetOps.length > 0) request.sheetOrder = workbook.sheets.map(({ id }) => id)
  for (const sheet of workbook.sheets) addSheetChanges(request, sheet, workbook, file)
  if (workbook.names) request.definedNamesState = { names: savedNames(workbook), preserveNames: [] }
  if (workbook.theme) request.themeState = workbook.theme
  if (workbook.lockStructure !== undefined) request.workbookProtectionState = { lockStructure: workbook.lockStructure }
  return request
}

/** Names of a sheet that is gone go with it. */
function savedNames({ names = [], sheets, steps }: Workbook): WorkbookDefinedNamesState['names'] {
  return names.flatMap(({ sheetId, ...written }) => {
    const name = { ...written, formula: formulaForSave({ text: written.formula, steps: steps.length }, steps, '') }
    if (sheetId === undefined) return [name]
    const sheetIndex = sheets.findIndex(({ id }) => id === sheetId)
    return sheetIndex < 0 ? [] : [{ ...name, sheetIndex }]
  })
}

function emptyRequest(sessionId: string): WorkbookSaveRequest {
  return {
    sessionId,
    mode: 'save',
    edits: [],
    structuralOps: [],
    chartEdits: [],
    visualEdits: [],
    visualAdditions: [],
    tableAdditions: [],
    tableRanges: [],
    tableMoves: [],
    tableRemovals: [],
    pivotAdditions: [],
    sheetOps: [],
    sheetOrder: [],
    filterStates: [],
    hyperlinkEdits: [],
    cfStates: [],
    dvStates: [],
    pageSetupStates: [],
    noteStates: [],
    formulaValues: [],
    pivotCacheRefreshPaths: [],
    pivotRefreshUpdates: [],
    pivotRemovals: [],
    sheetProtections: [],
    sparklineAdditions: [],
    sparklineRemovals: [],
    definedNamesState: null,
    themeState: null,
    workbookProtectionState: null,
    protectedRangeStates: [],
  }
}

function sheetOps({ sheets }: Workbook, file: FileWorkbook): WorkbookSheetOp[] {
  const inFile = new Map(file.sheets.map(sheet => [sheet.id, sheet]))
  const ops: WorkbookSheetOp[] = sheets.flatMap(({ id, name, isHidden, source, tableNames }): WorkbookSheetOp[] => {
    const old = inFile.get(id)
    const added: WorkbookSheetOp[] = old
      ? []
      : [
          source === undefined
            ? { kind: 'add-sheet', sheetId: id, name }
            : { kind: 'duplicate-sheet', sheetId: id, name, sourceSheetId: source, ...(tableNames && { tableNames }) },
        ]
    const renamed: WorkbookSheetOp[] = old && old.name !== name ? [{ kind: 'rename-sheet', sheetId: id, newName: name }] : []
    const hidden: WorkbookSheetOp[] =
      isHidden === (old?.hidden ?? false) ? [] : [{ kind: 'set-sheet-hidden', sheetId: id, hidden: isHidden }]
    return [...added, ...renamed, ...hidden]
  })
  const now = new Set(sheets.map(({ id }) => id))
  const kept = file.sheets.filter(({ id }) => now.has(id))
  for (const { id } of file.sheets) if (!now.has(id)) ops.push({ kind: 'remove-sheet', sheetId: id })
  const order = sheets.filter(({ id }) => inFile.has(id))
  if (order.some(({ id }, at) => id !== kept[at]!.id)) ops.push({ kind: 'reorder-sheets' })
  return ops
}

/** What a save does to hide and show rows: looks of rows come first, and filters over them. */
export function rowVisibility(
  sheet: Sheet,
  { steps }: Workbook,
  file: FileWorkbook,
): Pick<WorkbookSaveRequest, 'structuralOps' | 'filterStates'> {
  const request = { ...emptyRequest(file.sessionId), structuralOps: lookOps(sheet, 'rows') }
  addFilters(request, sheet, oldFilterRange(sheet, steps, file))
  return request
}

function oldFilterRange({ id, source }: Sheet, steps: Workbook['steps'], file: FileWorkbook): CellArea | undefined {
  const old = source === undefined ? undefined : file.sheet(source)?.autoFilter
  return old ? followerOf(steps, id).area(old) : undefined
}

function addSheetChanges(request: WorkbookSaveRequest, sheet: Sheet, workbook: Workbook, file: FileWorkbook): void {
  const { id } = sheet
  for (const step of workbook.steps) if (step.kind === 'shift' && step.sheetId === id) request.structuralOps.push(...inPieces(step.op, id))
  for (const lines of ['rows', 'columns'] as const) request.structuralOps.push(...lookOps(sheet, lines))
  addCells(request, sheet, workbook)
  const inFile = (sheet.source === undefined ? undefined : file.sheet(sheet.source)) ?? BLANK_SHEET
  const follower = followerOf(workbook.steps, id)
  for (const name of FEATURE_NAMES) {
    const value = sheet.features[name]
    if (value === undefined) continue
    const feature = featureOf(name)
    feature.save(value, feature.follow(featureInFile(name, inFile, copyIdOf(sheet)), follower), id, request)
  }
  addFilters(request, sheet, oldFilterRange(sheet, workbook.steps, file))
}

function addCells(request: WorkbookSaveRequest, { id, rows, columns, cells }: Sheet, { steps }: Workbook): void {
  for (const { row: rowId, column: columnId, value: change } of cells) {
    const [row, column] = [rows.placeOf(rowId), columns.placeOf(columnId)]
    if (row === undefined || column === undefined) continue
    const { content, style, isStyleReset, link } = change
    if (link !== undefined) request.hyperlinkEdits.push({ sheetId: id, row, column, target: link && linkNow(link, steps, id) })
    if (!content && !style && !isStyleReset) continue
    const edit: WorkbookCellEdit = { sheetId: id, row, column, writeValue: content !== undefined, value: content?.value ?? null }
    if (content?.formula) edit.formula = formulaForSave(content.formula, steps, id)
    if (content?.rich) edit.rich = [...content.rich]
    if (style) edit.style = style
    if (isStyleReset) edit.styleReset = true
    request.edits.push(edit)
  }
}

export function inPieces(op: ShiftingOp, sheetId: string): WorkbookShift[] {
  const pieces: WorkbookShift[] = []
  // Each piece begins at the same place: those before it have pushed the rest away, or pulled it there.
  for (let left = op.count; left > 0; left -= MAX_COUNT) pieces.push({ ...op, sheetId, count: Math.min(left, MAX_COUNT) })
  return pieces
}

function lookOps(sheet: Sheet, lines: Lines): WorkbookStructuralOp[] {
  const looks = placedLooks(sheet[lines], lines === 'rows' ? sheet.rowLooks : sheet.columnLooks)
  return looks.flatMap(({ start: first, end: last, value }) => {
    const ops: WorkbookStructuralOp[] = []
    for (let start = first; start <= last; start += MAX_SPAN) {
      const span = { sheetId: sheet.id, start, end: Math.min(last, start + MAX_SPAN - 1) }
      ops.push(...opsOfLook(lines === 'rows', span, value))
    }
    return ops
  })
}

function opsOfLook(
  isRow: boolean,
  span: { sheetId: string; start: number; end: number },
  { size, isFitted, isHidden, level, isCollapsed, style }: LineLook,
): WorkbookStructuralOp[] {
  const ops: WorkbookStructuralOp[] = []
  if (size !== undefined) ops.push({ kind: isRow ? 'set-row-size' : 'set-col-size', ...span, size, ...(isFitted && { isFitted }) })
  if (isHidden !== undefined) ops.push({ kind: isRow ? 'set-rows-hidden' : 'set-cols-hidden', ...span, hidden: isHidden })
  if (style && !isRow) ops.push({ kind: 'set-col-style', ...span, style })
  if (level !== undefined) {
    const collapsed = isCollapsed === undefined ? {} : { collapsed: isCollapsed }
    ops.push({ kind: isRow ? 'set-rows-outline' : 'set-cols-outline', ...span, level, ...collapsed })
  }
  return ops
}

/** Also the filters of tables. Rows that lie in several are hidden when one of them hides them. */
function addFilters(request: WorkbookSaveRequest, { id, rows, features }: Sheet, old: CellArea | undefined): void {
  const { filter, tables = [] } = features
  const ofTables = tables.flatMap(({ name, conditions, ...table }) =>
    conditions && name !== undefined ? { ...table, name, conditions } : [],
  )
  const hidden = [filter?.conditions, ...ofTables.map(({ conditions }) => conditions)].flatMap(one => [...(one?.hiddenRows ?? [])])
  const hiddenRows = [...new Set(hidden)].flatMap(row => rows.placeOf(row) ?? []).toSorted((a, b) => a - b)
  const hiddenIn = ({ startRow, endRow }: CellArea): number[] => hiddenRows.filter(row => row >= startRow && row <= endRow)

  const visibilityRange = filter?.range ?? old
  // A filter of the file that only moved moves with its sheet.
  if (filter !== undefined && visibilityRange && (!filter || filter.conditions)) {
    const saved = filter && { range: filter.range, columns: [...filter.conditions!.columns] }
    request.filterStates.push({ sheetId: id, filter: saved, hiddenRows: hiddenIn(visibilityRange), visibilityRange })
  }
  for (const table of ofTables) {
    const range = filteredRange(table)
    const saved = table.hasFilter ? { range, columns: [...table.conditions.columns] } : null
    request.filterStates.push({ sheetId: id, tableName: table.name, filter: saved, hiddenRows: hiddenIn(range), visibilityRange: range })
  }
}
