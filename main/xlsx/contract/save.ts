// The save request with every pending edit of the page, and the transfer that carries large sets of cell edits ahead of it.

import { z } from 'zod'
import { listOf } from './list-of'
import { workbookChartEditSchema, workbookPivotAddSchema, workbookVisualAddSchema, workbookVisualEditSchema } from './drawing-edits'
import {
  workbookBulkConstantFillSchema,
  workbookCellEditSchema,
  workbookSheetOpSchema,
  workbookStructuralOpSchema,
  workbookValueRowSchema,
} from './edits'
import {
  MAX_OPERATIONS,
  workbookCfStateSchema,
  workbookDefinedNamesStateSchema,
  workbookDvStateSchema,
  workbookFilterStateSchema,
  workbookHyperlinkEditSchema,
  workbookNoteStateSchema,
  workbookPageSetupStateSchema,
  workbookProtectedRangeStateSchema,
  workbookSheetProtectionSchema,
  workbookTableAddSchema,
  workbookTableMoveSchema,
  workbookTableRangeSchema,
} from './feature-edits'
import { SPARKLINE_TYPES } from './limits'
import { cellScalarSchema, hexColorSchema, index, nonEmptyText, packagePathSchema } from './values'
import type { WorkbookRefusal } from './refusals'
import type { WorkbookFile } from './workbook-file'

/** Cell edits inside one save request; more must come through a transfer. */
const MAX_SAVE_EDITS = 1_000_000
export const MAX_SAVE_EDITS_TOTAL = 10_000_000
const SAVE_EDITS_CHUNK_MAX = 100_000
/** In characters. */
const SAVE_EDITS_CHUNK_JSON_MAX = 256_000_000
export const MAX_CSV_EXPORT_CHARS = 64_000_000

const resultSchema = cellScalarSchema.refine(value => typeof value !== 'string' || value.length <= 10_000)

/** The result that a formula cell shows to a program that does not calculate. */
const formulaValueSchema = z.strictObject({
  sheetId: nonEmptyText,
  row: index,
  column: index,
  value: resultSchema,
  /** Where one formula has several: all of them, row by row from its own cell. */
  results: listOf(listOf(resultSchema, { least: 1 }), { least: 1 }).optional(),
})

const pivotRefreshUpdateSchema = z.strictObject({
  cachePath: packagePathSchema,
  sheetId: nonEmptyText,
  newOutputRef: z.string().min(3).max(64),
  /** A changed layout, from which the pivot's parts are written anew; its `name` says nothing. */
  relayout: workbookPivotAddSchema.optional(),
})

const pivotRemovalSchema = z.strictObject({ sheetId: nonEmptyText, path: packagePathSchema })

const cellAddress = z.string().regex(/^[A-Z]{1,3}[1-9]\d{0,6}$/)
const sparklineAdditionSchema = z.strictObject({
  sheetId: nonEmptyText,
  type: z.enum(SPARKLINE_TYPES),
  color: hexColorSchema.optional(),
  cells: listOf(z.strictObject({ cell: cellAddress, sourceRef: z.string().min(1).max(512) }), {
    least: 1,
    most: 500,
  }),
})
export type WorkbookSparklineAdd = z.infer<typeof sparklineAdditionSchema>

const workbookThemeStateSchema = z.strictObject({
  colors: z
    .strictObject({
      name: z.string().min(1).max(64),
      /** Light 1, dark 1, light 2, dark 2, accents 1 to 6, hyperlink, followed hyperlink. */
      values: listOf(hexColorSchema, { least: 12, most: 12 }),
    })
    .optional(),
  fonts: z
    .strictObject({ name: z.string().min(1).max(64), major: z.string().min(1).max(128), minor: z.string().min(1).max(128) })
    .optional(),
})
export type WorkbookThemeState = z.infer<typeof workbookThemeStateSchema>

const operations = <T extends z.ZodType>(item: T) => listOf(item, { most: MAX_OPERATIONS })

export const workbookSaveRequestSchema = z
  .strictObject({
    sessionId: z.uuid(),
    mode: z.enum(['save', 'save-as']),
    /** A session opened from a recovery copy goes back to its own file: the restored workbook is itself the change. */
    restoreWriteBack: z.boolean().optional(),
    /** With `formulaValues` the file has the right results of all formulas. */
    hasAllResults: z.boolean().optional(),
    /** The active sheet as text, for a session opened from a text file. */
    csvContent: z.string().max(MAX_CSV_EXPORT_CHARS).optional(),
    edits: listOf(workbookCellEditSchema, { most: MAX_SAVE_EDITS }),
    editsTransferId: z.uuid().optional(),
    bulkConstantFills: operations(workbookBulkConstantFillSchema).optional(),
    structuralOps: operations(workbookStructuralOpSchema),
    chartEdits: operations(workbookChartEditSchema),
    visualEdits: operations(workbookVisualEditSchema),
    visualAdditions: operations(workbookVisualAddSchema),
    tableAdditions: operations(workbookTableAddSchema),
    tableRanges: operations(workbookTableRangeSchema).default(() => []),
    tableMoves: operations(workbookTableMoveSchema).default(() => []),
    /** The names of those in the file that are no longer any. */
    tableRemovals: operations(z.string().min(1).max(255)).default(() => []),
    pivotAdditions: operations(workbookPivotAddSchema),
    sheetOps: operations(workbookSheetOpSchema),
    sheetOrder: operations(nonEmptyText),
    filterStates: operations(workbookFilterStateSchema),
    hyperlinkEdits: operations(workbookHyperlinkEditSchema),
    cfStates: operations(workbookCfStateSchema),
    dvStates: operations(workbookDvStateSchema),
    pageSetupStates: operations(workbookPageSetupStateSchema),
    noteStates: operations(workbookNoteStateSchema),
    formulaValues: listOf(formulaValueSchema, { most: MAX_SAVE_EDITS }),
    /** Pivot caches to be filled again when the file is next opened. */
    pivotCacheRefreshPaths: operations(packagePathSchema),
    pivotRefreshUpdates: operations(pivotRefreshUpdateSchema),
    /** Pivot tables of the file that are deleted. What their cells hold stands among the edits. */
    pivotRemovals: operations(pivotRemovalSchema).default(() => []),
    sheetProtections: operations(workbookSheetProtectionSchema),
    sparklineAdditions: operations(sparklineAdditionSchema).default(() => []),
    /** The cells of those in the file that go. */
    sparklineRemovals: operations(z.strictObject({ sheetId: nonEmptyText, cells: z.array(cellAddress) })).default(() => []),
    /** The states below change nothing where they are null. */
    definedNamesState: workbookDefinedNamesStateSchema.nullable(),
    themeState: workbookThemeStateSchema.nullable().default(null),
    workbookProtectionState: z.strictObject({ lockStructure: z.boolean() }).nullable().default(null),
    protectedRangeStates: operations(workbookProtectedRangeStateSchema).default(() => []),
  })
  .superRefine((request, context) => {
    if (!asksForSomething(request)) context.addIssue({ code: 'custom', message: 'A save needs at least one edit.' })
    else if (request.sheetOps.length > 0 && request.sheetOrder.length === 0) {
      context.addIssue({ code: 'custom', message: 'Sheet operations need the final sheet order.' })
    }
  })
export type WorkbookSaveRequest = z.infer<typeof workbookSaveRequestSchema>

export const workbookSaveEditsBeginSchema = z.strictObject({
  sessionId: z.uuid(),
  transferId: z.uuid(),
  total: z.int().min(1).max(MAX_SAVE_EDITS_TOTAL),
})
export type WorkbookSaveEditsBegin = z.infer<typeof workbookSaveEditsBeginSchema>

export const workbookSaveEditsChunkSchema = z.strictObject({
  sessionId: z.uuid(),
  transferId: z.uuid(),
  /** Chunks are taken in this order only, from 0. */
  seq: index,
  /** The text of a `SaveEditsChunk`: far cheaper to pass between processes than the list. */
  editsJson: z.string().min(2).max(SAVE_EDITS_CHUNK_JSON_MAX),
})
export type WorkbookSaveEditsChunk = z.infer<typeof workbookSaveEditsChunkSchema>

const chunkOf = <T extends z.ZodType>(item: T) => listOf(item, { least: 1, most: SAVE_EDITS_CHUNK_MAX })

const saveEditsChunkArraySchema = chunkOf(workbookCellEditSchema)
/** No cell of these rows stands in another edit of the save. */
export const saveEditsChunkSchema = z.union([saveEditsChunkArraySchema, z.strictObject({ valueRows: chunkOf(workbookValueRowSchema) })])
export type SaveEditsChunk = z.infer<typeof saveEditsChunkSchema>

export const workbookSaveEditsAbortSchema = z.strictObject({ sessionId: z.uuid(), transferId: z.uuid() })
export type WorkbookSaveEditsAbort = z.infer<typeof workbookSaveEditsAbortSchema>

/** `csvSaveAsPath`: the user chose a text format, which the page writes by itself. `refused`: no file could hold the workbook. `touchedEntries`: what the save wrote or removed. */
export type WorkbookSaveResult =
  | { canceled: true; csvSaveAsPath?: string; refused?: WorkbookRefusal }
  | { canceled: false; file: WorkbookFile; touchedEntries: string[] }

/** Formula results, the order of sheets and the text of a sheet are no change by themselves. */
function asksForSomething(request: Omit<WorkbookSaveRequest, 'formulaValues'>): boolean {
  const { edits, bulkConstantFills, structuralOps, chartEdits, visualEdits, visualAdditions, tableAdditions, pivotAdditions } = request
  const { sheetOps, filterStates, hyperlinkEdits, cfStates, dvStates, pageSetupStates, noteStates, pivotCacheRefreshPaths } = request
  const { pivotRefreshUpdates, pivotRemovals, sheetProtections, sparklineAdditions, protectedRangeStates, tableRanges } = request
  const { tableMoves, tableRemovals, sparklineRemovals } = request
  const lists = [
    [edits, bulkConstantFills ?? [], structuralOps, chartEdits, visualEdits, visualAdditions, tableAdditions, pivotAdditions],
    [sheetOps, filterStates, hyperlinkEdits, cfStates, dvStates, pageSetupStates, noteStates, pivotCacheRefreshPaths],
    [pivotRefreshUpdates, pivotRemovals, sheetProtections, sparklineAdditions, protectedRangeStates, tableRanges],
    [tableMoves, tableRemovals, sparklineRemovals],
  ].flat()
  const { mode, restoreWriteBack, editsTransferId, definedNamesState, themeState, workbookProtectionState } = request
  return (
    mode === 'save-as' ||
    restoreWriteBack === true ||
    editsTransferId !== undefined ||
    lists.some(list => list.length > 0) ||
    [definedNamesState, themeState, workbookProtectionState].some(state => state !== null)
  )
}
