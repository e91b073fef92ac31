// A pivot table of the file, as the page shows it and computes it anew.

import { z } from 'zod'
import { LAST_COLUMN, LAST_ROW } from './limits'
import { cellScalarSchema, index, packagePathSchema } from './values'

/** Both paths stand in the sheet's record of the pivot table. */
export const workbookPivotRequestSchema = z.strictObject({ sessionId: z.uuid(), path: packagePathSchema, cachePath: packagePathSchema })
export type WorkbookPivotRequest = z.infer<typeof workbookPivotRequestSchema>

const dateGroupingSchema = z.strictObject({ kind: z.literal('date'), dateUnit: z.enum(['year', 'quarter', 'month', 'yearMonth']) })
const rangeGroupingSchema = z.strictObject({
  kind: z.literal('range'),
  rangeStep: z.number().positive(),
  rangeStart: z.number().optional(),
})
const groupingSchema = z.discriminatedUnion('kind', [dateGroupingSchema, rangeGroupingSchema])
/** How the values of a field are gathered. */
export type PivotGrouping = z.infer<typeof groupingSchema>

export const pivotFieldGroupingSchema = z.discriminatedUnion('kind', [
  dateGroupingSchema.extend({ fieldIndex: index }),
  rangeGroupingSchema.extend({ fieldIndex: index }),
])

export const SHOW_DATA_AS = ['percentOfTotal', 'percentOfRow', 'percentOfCol'] as const

const name = z.string().max(255)
const formula = z.string().max(2048).optional()
const fieldIndex = index.max(1000)
const lineSchema = z.strictObject({
  t: z.string().max(32),
  members: z.array(z.int().nullable()).max(64),
  /** How many leading levels the line fixes: none for the grand total. */
  depth: index.max(64),
  /** Which of `dataFields` the line shows. */
  dataField: index.max(255),
})
export type PivotDefinitionLine = z.infer<typeof lineSchema>

export const workbookPivotDefinitionSchema = z.strictObject({
  outputRef: z.string().min(1).max(64),
  firstDataRow: index.max(LAST_ROW),
  firstDataCol: index.max(LAST_COLUMN),
  fields: z
    .array(
      z.strictObject({
        name,
        /** The labels of the groups, where the field has any. */
        sharedItems: z.array(cellScalarSchema).max(100_000),
        grouping: groupingSchema.optional(),
        /** The formula of a calculated field, which is no column of the source. */
        formula,
      }),
    )
    .max(1000),
  /** By field; `x` is an index into its shared items. */
  fieldItems: z.array(z.array(z.strictObject({ x: z.int().nullable(), hidden: z.boolean() })).max(100_000)).max(1000),
  /** -2 stands for the values. */
  rowFields: z.array(z.int()).max(64),
  colFields: z.array(z.int()).max(64),
  rowLines: z.array(lineSchema).max(100_000),
  colLines: z.array(lineSchema).max(10_000),
  dataFields: z
    .array(z.strictObject({ name, field: fieldIndex, subtotal: z.string().max(32), showDataAs: z.enum(SHOW_DATA_AS).optional(), formula }))
    .max(256),
  pageFields: z.array(z.strictObject({ field: fieldIndex, item: z.int().nullable() })).max(256),
  filters: z
    .array(
      z.discriminatedUnion('kind', [
        z.strictObject({ kind: z.literal('label'), field: fieldIndex, op: z.enum(['equal', 'contains', 'beginsWith']), value: name }),
        z.strictObject({
          kind: z.literal('value'),
          field: fieldIndex,
          dataField: index.max(255),
          op: z.enum(['top', 'greaterThan', 'between']),
          count: z.int().min(1).optional(),
          from: z.number().optional(),
          to: z.number().optional(),
        }),
      ]),
    )
    .max(64),
  /** Both empty when the source is no range of a sheet. */
  sourceSheet: name,
  sourceRef: z.string().max(64),
  /** The defined name or table that stands for the source instead. */
  sourceName: name.optional(),
  /** What the page cannot compute, a sentence each. Without any, the record alone is enough to fill the pivot table again. */
  unsupported: z.array(name).max(100),
})
export type WorkbookPivotDefinition = z.infer<typeof workbookPivotDefinitionSchema>
