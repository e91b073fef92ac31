// Edits of the grid: cells, fills, rows and columns, and the set of sheets.

import { z } from 'zod'
import { listOf } from './list-of'
import { LAST_COLUMN, LAST_ROW, LONGEST_FORMULA } from './limits'
import {
  cellAreaSchema,
  cellScalarSchema,
  type CellScalar,
  columnIndex,
  hexColorSchema,
  nonEmptyText,
  richRunSchema,
  rowIndex,
} from './values'

export const BORDER_STYLES = [
  'thin',
  'medium',
  'thick',
  'dashed',
  'dotted',
  'double',
  'hair',
  'dashDot',
  'dashDotDot',
  'mediumDashed',
  'mediumDashDot',
  'mediumDashDotDot',
  'slantDashDot',
] as const
const editableBorderStyleSchema = z.enum(BORDER_STYLES)

/** Null removes the edge. */
const styleEditBorderSchema = z.strictObject({ style: editableBorderStyleSchema, color: hexColorSchema.optional() }).nullable()
export type StyleEditBorder = z.infer<typeof styleEditBorderSchema>

/** A change of a cell's format: what is absent stays as it is. */
export const workbookStyleEditSchema = z.strictObject({
  bold: z.boolean().optional(),
  italic: z.boolean().optional(),
  underline: z.boolean().optional(),
  underlineStyle: z.enum(['single', 'double']).optional(),
  strikethrough: z.boolean().optional(),
  fontFamily: z.string().min(1).max(128).optional(),
  fontSize: z.number().positive().max(409).optional(),
  /** Null goes back to the theme's colour. */
  fontColor: hexColorSchema.nullish(),
  /** Null removes the fill. */
  fillColor: hexColorSchema.nullish(),
  horizontalAlignment: z.enum(['left', 'center', 'right', 'justify', 'distributed']).optional(),
  verticalAlignment: z.enum(['top', 'center', 'bottom']).optional(),
  wrapText: z.boolean().optional(),
  /** 1 to 90 counter-clockwise, 91 to 180 clockwise by the value less 90, 255 stacked, 0 none. */
  textRotation: z.union([z.int().min(0).max(180), z.literal(255)]).optional(),
  indent: z.int().min(0).max(250).optional(),
  protectionLocked: z.boolean().optional(),
  protectionHidden: z.boolean().optional(),
  numberFormat: z.string().min(1).max(255).optional(),
  borderTop: styleEditBorderSchema.optional(),
  borderBottom: styleEditBorderSchema.optional(),
  borderLeft: styleEditBorderSchema.optional(),
  borderRight: styleEditBorderSchema.optional(),
})
export type WorkbookStyleEdit = z.infer<typeof workbookStyleEditSchema>

export const workbookCellEditSchema = z
  .strictObject({
    sheetId: nonEmptyText,
    row: rowIndex,
    column: columnIndex,
    /** False: only the format changes, and `value` says nothing. */
    writeValue: z.boolean(),
    /** The value; of a formula, the computed one. */
    value: cellScalarSchema,
    /** Names the sheets as they are called after this save. */
    formula: z.string().min(1).max(LONGEST_FORMULA).optional(),
    style: workbookStyleEditSchema.optional(),
    /** The runs of `value`. */
    rich: listOf(richRunSchema, { most: 1000 }).optional(),
    /** Back to the default format before `style` applies. */
    styleReset: z.boolean().optional(),
  })
  .refine(edit => edit.writeValue || edit.style !== undefined || edit.styleReset === true, {
    message: 'A style-only edit needs a style delta or a reset.',
  })
export type WorkbookCellEdit = z.infer<typeof workbookCellEditSchema>

const isScalar = (value: unknown): boolean => value === null || Number.isFinite(value) || ['string', 'boolean'].includes(typeof value)
/** Faster than a list of `cellScalarSchema`: there may be a million. */
const scalars = z.custom<CellScalar[]>(values => Array.isArray(values) && values.length > 0 && values.every(isScalar))

/** Values for neighbouring cells of a row, which keep their formats. A list that was sorted is told in a tenth of the text. */
export const workbookValueRowSchema = z
  .strictObject({ sheetId: nonEmptyText, row: rowIndex, column: columnIndex, values: scalars })
  .refine(({ column, values }) => column + values.length <= LAST_COLUMN + 1, { message: 'The values leave the sheet.' })
export type WorkbookValueRow = z.infer<typeof workbookValueRowSchema>

export const workbookBulkConstantFillSchema = z
  .strictObject({
    sheetId: nonEmptyText,
    startRow: rowIndex,
    endRow: rowIndex,
    startColumn: columnIndex,
    endColumn: columnIndex,
    value: cellScalarSchema,
  })
  .refine(fill => fill.endRow >= fill.startRow && fill.endColumn >= fill.startColumn, { message: 'Invalid bulk constant-fill range.' })

const block = { sheetId: nonEmptyText, index: rowIndex, count: z.int().min(1).max(10_000) }
const span = { sheetId: nonEmptyText, start: rowIndex, end: rowIndex }

const moveRowsSchema = z
  .strictObject({
    kind: z.literal('move-rows'),
    ...block,
    /** The row in front of which the block lands, counted before the move. */
    before: z
      .int()
      .min(0)
      .max(LAST_ROW + 1),
  })
  .refine(move => move.before < move.index || move.before > move.index + move.count, {
    message: 'A row move target must lie outside the moved block.',
  })

const insertedOrRemovedSchema = z.strictObject({ kind: z.enum(['insert-rows', 'remove-rows', 'insert-cols', 'remove-cols']), ...block })

/** What gives cells other places. */
export const workbookShiftSchema = z.discriminatedUnion('kind', [insertedOrRemovedSchema, moveRowsSchema])
export type WorkbookShift = z.infer<typeof workbookShiftSchema>

/** Sizes are points for rows and characters for columns. Column spans keep the bounds of rows. */
export const workbookStructuralOpSchema = z.discriminatedUnion('kind', [
  insertedOrRemovedSchema,
  moveRowsSchema,
  z.strictObject({ kind: z.enum(['merge-cells', 'unmerge-cells']), sheetId: nonEmptyText, range: cellAreaSchema }),
  withSpanRule(
    z.strictObject({
      kind: z.enum(['set-row-size', 'set-col-size']),
      ...span,
      /** Null goes back to the sheet's default. */
      size: z.number().positive().max(500).nullable(),
      /** It is that of the texts, which programs may change with them. */
      isFitted: z.boolean().optional(),
    }),
  ),
  /** The format that cells created later in these columns take. */
  withSpanRule(z.strictObject({ kind: z.literal('set-col-style'), ...span, style: workbookStyleEditSchema })),
  withSpanRule(z.strictObject({ kind: z.enum(['set-rows-hidden', 'set-cols-hidden']), ...span, hidden: z.boolean() })),
  withSpanRule(
    z.strictObject({
      kind: z.enum(['set-rows-outline', 'set-cols-outline']),
      ...span,
      /** 0 removes the level. */
      level: z.int().min(0).max(7),
      /** Absent: the stored flag stays. */
      collapsed: z.boolean().optional(),
    }),
  ),
])
export type WorkbookStructuralOp = z.infer<typeof workbookStructuralOpSchema>

export const sheetNameSchema = z
  .string()
  .min(1)
  .max(31)
  .regex(/^[^\\/?*[\]:]+$/)
  .refine(name => !name.startsWith("'") && !name.endsWith("'"))

export const workbookSheetOpSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('rename-sheet'), sheetId: nonEmptyText, newName: sheetNameSchema }),
  z.strictObject({ kind: z.literal('add-sheet'), sheetId: nonEmptyText, name: sheetNameSchema }),
  z.strictObject({
    kind: z.literal('duplicate-sheet'),
    sheetId: nonEmptyText,
    name: sheetNameSchema,
    sourceSheetId: nonEmptyText,
    /** What the copies of its tables are called, by the names that these have in the file. No two tables of a workbook have one name. */
    tableNames: z.record(nonEmptyText, z.string().min(1).max(255)).optional(),
  }),
  z.strictObject({ kind: z.literal('remove-sheet'), sheetId: nonEmptyText }),
  z.strictObject({ kind: z.literal('set-sheet-hidden'), sheetId: nonEmptyText, hidden: z.boolean() }),
  /** A marker: the order itself is the save request's `sheetOrder`. */
  z.strictObject({ kind: z.literal('reorder-sheets') }),
])
export type WorkbookSheetOp = z.infer<typeof workbookSheetOpSchema>

function withSpanRule<T extends z.ZodObject>(schema: T): T {
  return schema.refine(
    op => {
      const { start, end } = op as { start: number; end: number }
      return end >= start && end - start < 100_000
    },
    { message: 'Invalid axis span.' },
  )
}
