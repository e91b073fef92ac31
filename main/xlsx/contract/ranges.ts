// Reading cells range by range, reading formula cells, and recalculating over edits that no save has written.

import { z } from 'zod'
import { listOf } from './list-of'
import { workbookShiftSchema } from './edits'
import { LAST_ROW, LONGEST_TEXT, MAX_RANGE_CELLS } from './limits'
import {
  cellAreaSchema,
  cellScalarSchema,
  columnIndex,
  filterColumnStateSchema,
  index,
  nonEmptyText,
  storedRunSchema,
  rowIndex,
  type CellScalar,
  type StoredRun,
} from './values'

const rangeSchema = z.strictObject({ startRow: index, endRow: index, startColumn: index, endColumn: index })
export type CellRange = z.infer<typeof rangeSchema>

export const workbookRangeRequestSchema = z
  .strictObject({ sessionId: z.uuid(), sheetId: nonEmptyText, range: rangeSchema })
  .superRefine(({ range }, context) => {
    if (isReversed(range)) context.addIssue({ code: 'custom', message: 'Range boundaries are reversed.' })
    else if (cellsOf(range) > MAX_RANGE_CELLS) context.addIssue({ code: 'custom', message: 'Range exceeds 100000 cells.' })
  })
export type WorkbookRangeRequest = z.infer<typeof workbookRangeRequestSchema>

const workbookCellRecordSchema = z.strictObject({
  row: index,
  column: index,
  /** The value; of a formula cell, the stored result. */
  value: cellScalarSchema,
  formula: z.string().optional(),
  /** On the first cell of an old-style array formula: the range that it fills. */
  arrayRef: z.string().max(64).optional(),
  /** The same of a formula whose results spill: the range that they took when they were stored. */
  spillRef: z.string().max(64).optional(),
  styleIndex: index.optional(),
  rich: z.array(storedRunSchema).optional(),
})
export type WorkbookCellRecord = z.infer<typeof workbookCellRecordSchema>

const rowRecordSchema = z.strictObject({
  row: index,
  /** In points. */
  height: z.number().min(0).optional(),
  /** Set by the user. Without it the height came from fitting, and the page may make the row taller. */
  customHeight: z.boolean().optional(),
  hidden: z.boolean(),
  outlineLevel: z.int().min(1).max(7).optional(),
  collapsed: z.boolean().optional(),
  styleIndex: z.int().positive().optional(),
})
export type WorkbookRowRecord = z.infer<typeof rowRecordSchema>

/** The helper's reading of one conditional formatting rule. */
const conditionalRuleSchema = z.strictObject({
  ranges: z.array(cellAreaSchema),
  ruleType: z.string(),
  operator: z.string().optional(),
  formulas: z.array(z.string()),
  text: z.string().optional(),
  dxfIndex: index.optional(),
  priority: z.int(),
  rank: index.optional(),
  percent: z.boolean(),
  bottom: z.boolean(),
  cfvos: z.array(z.strictObject({ kind: z.string(), value: z.string().optional(), gte: z.boolean().optional() })),
  colors: z.array(z.string()),
  iconSetName: z.string().optional(),
  iconReverse: z.boolean(),
  showValue: z.boolean(),
  negativeColor: z.string().optional(),
  negativeSameAsPositive: z.boolean().optional(),
  /** Absent means a gradient. */
  gradient: z.boolean().optional(),
  /** Later rules do not count for a cell that this one finds. */
  stopIfTrue: z.boolean().optional(),
})
export type ConditionalRule = z.infer<typeof conditionalRuleSchema>

const dataValidationSchema = z.strictObject({
  ranges: z.array(cellAreaSchema),
  ruleType: z.string(),
  operator: z.string().optional(),
  formulas: z.array(z.string()),
  allowBlank: z.boolean(),
  /** As stored: true hides the list's arrow. */
  suppressDropdown: z.boolean(),
  showInputMessage: z.boolean(),
  showErrorMessage: z.boolean(),
  errorStyle: z.string().optional(),
  errorTitle: z.string().optional(),
  error: z.string().optional(),
  promptTitle: z.string().optional(),
  prompt: z.string().optional(),
  /** The rule stands in the extension list: a save refuses to change the rules of its sheet. */
  isExtended: z.literal(true).optional(),
})
export type DataValidationRecord = z.infer<typeof dataValidationSchema>

const inches = z.number().min(0).max(10)
const headerText = z.string().min(1).max(500).optional()

const pageSetupSchema = z.strictObject({
  orientation: z.enum(['portrait', 'landscape']).optional(),
  paperSize: z.int().min(1).max(256).optional(),
  scale: z.int().min(10).max(400).optional(),
  fitToWidth: z.int().min(0).max(32_767).optional(),
  fitToHeight: z.int().min(0).max(32_767).optional(),
  fitToPage: z.boolean().optional(),
  margins: z.strictObject({ left: inches, right: inches, top: inches, bottom: inches, header: inches, footer: inches }).optional(),
  printGridlines: z.boolean().optional(),
  printHeadings: z.boolean().optional(),
  /** With the workbook's own codes: "&L", "&C" and "&R" begin the sections. */
  oddHeader: headerText,
  oddFooter: headerText,
})
export type PageSetupRecord = z.infer<typeof pageSetupSchema>

const list = <T extends z.ZodType>(item: T) => z.array(item).max(MAX_RANGE_CELLS)
const breaks = z.array(index).max(1024)

/** What describes the whole sheet (from `autoFilter` on, but the validations) is empty until the index is complete. */
export const workbookRangeResultSchema = z.strictObject({
  cells: list(workbookCellRecordSchema),
  rows: list(rowRecordSchema),
  merges: list(cellAreaSchema),
  hyperlinks: list(z.strictObject({ row: index, column: index, target: z.string() })),
  conditionalRules: list(conditionalRuleSchema),
  autoFilter: cellAreaSchema.nullable(),
  /** The columns of that filter, as far as an edit could say the same. */
  filterColumns: z.array(filterColumnStateSchema).optional(),
  dataValidations: list(dataValidationSchema),
  sheetProtection: z.strictObject({ protected: z.boolean(), hasPassword: z.boolean() }).nullable(),
  /** Each value is the first row, or column, after the break. */
  rowBreaks: breaks,
  colBreaks: breaks,
  pageSetup: pageSetupSchema.nullable().default(null),
  protectedRanges: z.array(z.strictObject({ name: nonEmptyText, sqref: nonEmptyText, hasPassword: z.boolean() })).max(1024),
  indexedThroughRow: index.nullable(),
  indexingComplete: z.boolean(),
})
export type WorkbookRangeResult = z.infer<typeof workbookRangeResultSchema>

/** The cells of a range without the names of a record for each: pages show and change a hundred thousand at a time. */
export interface PackedCells {
  /** Those that have cells, counted from the start of the range. */
  rows: number[]
  /** The values of these rows, one after the other, each as wide as the range. Null where nothing is, or a format alone. */
  values: CellScalar[]
  /** The same way; 0 for the format that cells have without one. */
  styles: number[]
  /** What few cells have, by their place in `values`; nothing for an empty one that looks plain in a row or column that does not. */
  more: { at: number; formula?: string; rich?: StoredRun[] }[]
}

/** A request for what belongs to a sheet as a whole. */
export const workbookSheetRequestSchema = z.strictObject({ sessionId: z.uuid(), sheetId: nonEmptyText })
export type WorkbookSheetRequest = z.infer<typeof workbookSheetRequestSchema>

const rowSpanSchema = rowRecordSchema.omit({ row: true }).extend({ startRow: rowIndex, endRow: rowIndex })
export type WorkbookRowSpan = z.infer<typeof rowSpanSchema>

const { autoFilter, filterColumns, sheetProtection, rowBreaks, colBreaks, pageSetup, protectedRanges } = workbookRangeResultSchema.shape

/** Everything but the cells. */
export const workbookSheetResultSchema = z.strictObject({
  /** Rows that are not like all others, equal neighbours in one record. */
  rows: z.array(rowSpanSchema).max(LAST_ROW + 1),
  hasFormulas: z.boolean().optional(),
  /** Where one formula, that of the first cell, has several results. `isFixed`: the user has said in which cells, and these stay together. */
  arrays: list(cellAreaSchema.extend({ isFixed: z.literal(true).optional() })).optional(),
  merges: list(cellAreaSchema),
  hyperlinks: list(z.strictObject({ range: cellAreaSchema, target: z.string() })),
  conditionalRules: list(conditionalRuleSchema),
  dataValidations: list(dataValidationSchema),
  autoFilter,
  filterColumns,
  sheetProtection,
  rowBreaks,
  colBreaks,
  pageSetup,
  protectedRanges,
})
export type WorkbookSheetResult = z.infer<typeof workbookSheetResultSchema>

export const workbookFormulaCellsRequestSchema = z.strictObject({ sessionId: z.uuid(), sheetId: nonEmptyText })
export type WorkbookFormulaCellsRequest = z.infer<typeof workbookFormulaCellsRequestSchema>

export interface WorkbookFormulaCellsResult {
  cells: WorkbookCellRecord[]
  indexingComplete: boolean
  /** The sheet has more formula cells than the list carries. */
  truncated: boolean
}

const shownRowsSchema = z.strictObject({
  sheetId: nonEmptyText,
  /** Each changes what those before it have left. */
  rows: listOf(z.strictObject({ start: rowIndex, end: rowIndex, isHidden: z.boolean() }), { most: 10_000 }),
  /** A filter hides them. */
  isFiltered: z.boolean(),
})
export type WorkbookShownRows = z.infer<typeof shownRowsSchema>

export const workbookRecalcRequestSchema = z
  .strictObject({
    sessionId: z.uuid(),
    edits: listOf(z.strictObject({ sheetId: nonEmptyText, row: rowIndex, column: columnIndex, input: z.string().max(LONGEST_TEXT) }), {
      most: 10_000,
    }),
    reads: listOf(z.strictObject({ sheetId: nonEmptyText, range: rangeSchema }), { most: 200 }),
    /** What has happened to the session's rows and columns since, in this order. Edits and reads count in the sheets as they are now. */
    shifts: listOf(workbookShiftSchema, { most: 1000 }).optional(),
    /** Sheets whose rows are hidden and shown otherwise than in the file. */
    shownRows: listOf(shownRowsSchema, { most: 1000 }).optional(),
    /** Constants of the file are left out of the answer: who asks has them, or needs none. */
    onlyCalculated: z.literal(true).optional(),
  })
  .superRefine(({ reads }, context) => {
    if (reads.some(read => isReversed(read.range))) context.addIssue({ code: 'custom', message: 'Range boundaries are reversed.' })
    else if (reads.reduce((sum, read) => sum + cellsOf(read.range), 0) > MAX_RANGE_CELLS) {
      context.addIssue({ code: 'custom', message: 'Recalc read exceeds 100000 cells.' })
    }
  })
export type WorkbookRecalcRequest = z.infer<typeof workbookRecalcRequestSchema>

export const recalculatedCellFields = {
  row: index,
  column: index,
  /** As displayed with the cell's number format. */
  formatted: z.string(),
  number: z.number().optional(),
  /** A text or an error itself. What is shown may have blanks and words of its format around it. */
  text: z.string().optional(),
  isFormula: z.boolean(),
  /** How many rows and columns a formula takes whose results spill. */
  size: z.tuple([index, index]).optional(),
  /** The formula uses a cell that keeps its stored result, and so may be old. */
  isUnsure: z.literal(true).optional(),
}

const workbookRecalcResultSchema = z.strictObject({
  cells: list(z.strictObject({ sheetId: nonEmptyText, ...recalculatedCellFields })),
  /** With the first answer of a session: the formulas that nobody here knows. Their stored results stay. */
  kept: z.array(z.strictObject({ sheetId: nonEmptyText, row: index, column: index })).optional(),
})
export type WorkbookRecalcResult = z.infer<typeof workbookRecalcResultSchema>

function isReversed(range: CellRange): boolean {
  return range.startRow > range.endRow || range.startColumn > range.endColumn
}

function cellsOf(range: CellRange): number {
  return (range.endRow - range.startRow + 1) * (range.endColumn - range.startColumn + 1)
}
