// Edits of the sheets' features. States give a sheet's complete new set; page setups and links change what they name.

import { z } from 'zod'
import { listOf } from './list-of'
import { LAST_COLUMN, LAST_ROW, LONGEST_COLUMN_NAME } from './limits'
import { cellAreaSchema, columnIndex, filterColumnStateSchema, index, nonEmptyText, rowIndex } from './values'

/**
 * The most edits of one kind in one save. No real workbook comes near it; a page sends everything at once,
 * so a limit that one meets would make saving impossible.
 */
export const MAX_OPERATIONS = 100_000

const anyRule = z.record(z.string(), z.unknown())
const ranges = listOf(cellAreaSchema, { least: 1, most: MAX_OPERATIONS })

/** All conditional formats of a sheet, in order of priority. */
export const workbookCfStateSchema = z.strictObject({
  sheetId: nonEmptyText,
  rules: listOf(z.strictObject({ ranges, stopIfTrue: z.boolean(), rule: anyRule }), { most: MAX_OPERATIONS }),
})
export type WorkbookCfState = z.infer<typeof workbookCfStateSchema>

/** All validation rules of a sheet. */
export const workbookDvStateSchema = z.strictObject({
  sheetId: nonEmptyText,
  rules: listOf(z.strictObject({ ranges, rule: anyRule }), { most: MAX_OPERATIONS }),
})
export type WorkbookDvState = z.infer<typeof workbookDvStateSchema>

const section = z.string().max(255).optional()
const headerFooterPartsSchema = z.strictObject({ left: section, center: section, right: section })
export type HeaderFooterParts = z.infer<typeof headerFooterPartsSchema>

export const workbookPageSetupStateSchema = z
  .strictObject({
    sheetId: nonEmptyText,
    orientation: z.enum(['portrait', 'landscape']).optional(),
    paperSize: z.int().min(1).max(118).optional(),
    scale: z.int().min(10).max(400).optional(),
    fitToWidth: z.int().min(0).max(1000).optional(),
    fitToHeight: z.int().min(0).max(1000).optional(),
    fitToPage: z.boolean().optional(),
    margins: z.enum(['normal', 'wide', 'narrow']).optional(),
    printGridlines: z.boolean().optional(),
    printHeadings: z.boolean().optional(),
    showGridlines: z.boolean().optional(),
    showFormulas: z.boolean().optional(),
    showHeadings: z.boolean().optional(),
    /** Without the sheet's name. Null removes it. */
    printArea: z.string().min(1).max(255).nullish(),
    /** The rows repeated on every page, as "1:2". Null removes them. */
    printTitles: z
      .string()
      .regex(/^\d{1,7}:\d{1,7}$/)
      .nullish(),
    frozenRows: rowIndex.optional(),
    frozenColumns: columnIndex.optional(),
    header: headerFooterPartsSchema.nullish(),
    footer: headerFooterPartsSchema.nullish(),
    /** The first row after each break. */
    rowBreaks: listOf(z.int().min(1).max(LAST_ROW), { most: 1023 }).optional(),
    colBreaks: listOf(z.int().min(1).max(LAST_COLUMN), { most: 1023 }).optional(),
  })
  .refine(state => Object.entries(state).some(([field, setting]) => field !== 'sheetId' && setting !== undefined), {
    message: 'A page-setup state needs at least one setting.',
  })
export type WorkbookPageSetupState = z.infer<typeof workbookPageSetupStateSchema>

export const workbookHyperlinkEditSchema = z.strictObject({
  sheetId: nonEmptyText,
  row: rowIndex,
  column: columnIndex,
  /** "#" begins a place in the workbook. Null removes the link. */
  target: z.string().min(1).max(2083).nullable(),
})
export type WorkbookHyperlinkEdit = z.infer<typeof workbookHyperlinkEditSchema>

/** Null removes the filter; the rows after the first of `visibilityRange` are hidden exactly when listed. */
export const workbookFilterStateSchema = z.strictObject({
  sheetId: nonEmptyText,
  /** For the filter of a table; without it, that of the sheet. */
  tableName: nonEmptyText.optional(),
  filter: z.strictObject({ range: cellAreaSchema, columns: listOf(filterColumnStateSchema, { most: 1000 }) }).nullable(),
  hiddenRows: listOf(rowIndex, { most: LAST_ROW + 1 }),
  visibilityRange: cellAreaSchema,
})
export type WorkbookFilterState = z.infer<typeof workbookFilterStateSchema>

/** Added to a conversation. The id is one in braces, as the format has them. */
const noteAnswerSchema = z.strictObject({
  id: z.string().regex(/^\{[0-9A-F-]{36}\}$/),
  author: z.string().min(1).max(255),
  date: z.iso.datetime(),
  text: z.string().max(32_767),
})

/** All notes of a sheet. */
export const workbookNoteStateSchema = z.strictObject({
  sheetId: nonEmptyText,
  notes: listOf(
    z.strictObject({
      row: rowIndex,
      column: columnIndex,
      author: z.string().max(255),
      text: z.string().max(32_767),
      /** Where the file has it, after all changes of rows and columns. Missing where it stays, and for a new one. */
      was: z.strictObject({ row: rowIndex, column: columnIndex }).optional(),
      answers: listOf(noteAnswerSchema, { most: 1000 }).optional(),
    }),
    { most: MAX_OPERATIONS },
  ),
})
export type WorkbookNoteState = z.infer<typeof workbookNoteStateSchema>

/** The area counts after all operations of the save, header row included. */
export const workbookTableAddSchema = z.strictObject({
  sheetId: nonEmptyText,
  area: cellAreaSchema,
  name: z.string().min(1).max(255),
  columnNames: listOf(z.string().max(LONGEST_COLUMN_NAME), { least: 1, most: LAST_COLUMN + 1 }),
  style: z
    .string()
    .regex(/^TableStyle(Light|Medium|Dark)[1-9]\d?$/)
    .optional(),
  bandedRows: z.boolean(),
})
export type WorkbookTableAdd = z.infer<typeof workbookTableAddSchema>

/** A table of the file that has grown. The area counts as that of a new one. */
export const workbookTableRangeSchema = z.strictObject({ name: z.string().min(1).max(255), area: cellAreaSchema })
export type WorkbookTableRange = z.infer<typeof workbookTableRangeSchema>

/** One that has got another place, where the rows and columns of the old one no longer lead it. */
export const workbookTableMoveSchema = z.strictObject({
  sheetId: nonEmptyText,
  name: z.string().min(1).max(255),
  area: cellAreaSchema,
  /** For each of its columns, which one of the file's it is. */
  columns: listOf(columnIndex.nullable(), { least: 1, most: LAST_COLUMN + 1 }),
  hasTotals: z.boolean(),
})
export type WorkbookTableMove = z.infer<typeof workbookTableMoveSchema>

export const workbookSheetProtectionSchema = z.strictObject({ sheetId: nonEmptyText, protected: z.boolean() })
export type WorkbookSheetProtection = z.infer<typeof workbookSheetProtectionSchema>

/** All ranges of a sheet that stay open to edits while it is protected. */
export const workbookProtectedRangeStateSchema = z.strictObject({
  sheetId: nonEmptyText,
  ranges: listOf(z.strictObject({ name: z.string().min(1).max(255), sqref: z.string().min(1).max(1024) }), { most: MAX_OPERATIONS }),
})
export type WorkbookProtectedRangeState = z.infer<typeof workbookProtectedRangeStateSchema>

/** All defined names, but `preserveNames`, built-in and hidden ones, which stay as the file has them. */
export const workbookDefinedNamesStateSchema = z.strictObject({
  names: listOf(z.strictObject({ name: z.string().min(1).max(255), formula: z.string().min(1).max(8192), sheetIndex: index.optional() }), {
    most: MAX_OPERATIONS,
  }),
  preserveNames: listOf(z.string().min(1).max(255), { most: MAX_OPERATIONS }),
})
export type WorkbookDefinedNamesState = z.infer<typeof workbookDefinedNamesStateSchema>
