// The small records that the whole workbook contract is made of. Every record is closed: an unknown field refuses it.

import { z } from 'zod'
import { listOf } from './list-of'
import { LAST_COLUMN, LAST_ROW, LONGEST_FILTER_VALUE, MOST_FILTER_VALUES } from './limits'

export const nonEmptyText = z.string().min(1)
export const index = z.int().min(0)
export const rowIndex = z.int().min(0).max(LAST_ROW)
export const columnIndex = z.int().min(0).max(LAST_COLUMN)

export const cellScalarSchema = z.union([z.string(), z.number(), z.boolean(), z.null()])
export type CellScalar = z.infer<typeof cellScalarSchema>

/** A rectangle of cells, ends included. The record alone does not promise that the start lies before the end. */
export const cellAreaSchema = z.strictObject({ startRow: index, startColumn: index, endRow: index, endColumn: index })
export type CellArea = z.infer<typeof cellAreaSchema>

const filterValue = z.string().max(LONGEST_FILTER_VALUE)
const customFilterOperatorSchema = z.enum(['equal', 'notEqual', 'greaterThan', 'greaterThanOrEqual', 'lessThan', 'lessThanOrEqual'])

/** What one column of a filter shows. */
export const filterColumnStateSchema = z
  .strictObject({
    /** Counted from the first column of the filter's range. */
    colId: columnIndex,
    values: listOf(filterValue, { most: MOST_FILTER_VALUES }).optional(),
    blank: z.boolean().optional(),
    customs: z
      .strictObject({
        and: z.boolean().optional(),
        filters: listOf(z.strictObject({ val: z.union([filterValue, z.number()]), operator: customFilterOperatorSchema.optional() }), {
          least: 1,
          most: 2,
        }),
      })
      .optional(),
    /** Days that are shown beside the values, as cells hold them. Only the file tells them. */
    periods: listOf(z.strictObject({ from: z.number(), to: z.number() }), { most: MOST_FILTER_VALUES }).optional(),
    /** Cells of one colour are shown, that of their fill or of their text. Only the file tells it. */
    color: z.enum(['fillColor', 'fontColor']).optional(),
    /** As the file has it, which may say more than this record: a save leaves it as it is there. */
    isStored: z.literal(true).optional(),
  })
  .refine(({ values, blank, customs, isStored }) => [values, blank, customs, isStored].some(one => one !== undefined), {
    message: 'A filter column needs values, a blank flag, or custom criteria.',
  })
export type FilterColumnState = z.infer<typeof filterColumnStateSchema>

export const richRunSchema = z.strictObject({
  text: z.string(),
  bold: z.boolean(),
  italic: z.boolean(),
  underline: z.boolean(),
  strikethrough: z.boolean(),
  color: z.string().optional(),
  size: z.number().positive().optional(),
  family: z.string().optional(),
  vertAlign: z.enum(['subscript', 'superscript']).optional(),
})
export type RichRun = z.infer<typeof richRunSchema>

/** As files have it: a run that says nothing of its look has that of its cell. */
export const storedRunSchema = z.union([richRunSchema, richRunSchema.pick({ text: true })])
export type StoredRun = z.infer<typeof storedRunSchema>

export const hexColorSchema = z.string().regex(/^#[0-9a-f]{6}$/i)

/** The cell frame of a drawing object. Offsets are in EMU and may be negative. */
export const drawingAnchorSchema = z.strictObject({
  fromRow: index,
  fromColumn: index,
  fromRowOffset: z.int(),
  fromColumnOffset: z.int(),
  toRow: index,
  toColumn: index,
  toRowOffset: z.int(),
  toColumnOffset: z.int(),
  /** The part had a real end marker, whose offset stays inside its cell; a computed end may run past the edge. */
  explicitTo: z.boolean().optional(),
})
export type DrawingAnchor = z.infer<typeof drawingAnchorSchema>

export const drawingPathSchema = z.string().regex(/^xl\/drawings\/[\w./-]+\.xml$/)
export const packagePathSchema = z.string().regex(/^xl\/[\w./-]+\.xml$/)
