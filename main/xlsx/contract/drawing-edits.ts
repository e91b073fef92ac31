// Edits of charts, drawing objects and pivot tables.

import { z } from 'zod'
import { listOf } from './list-of'
import { CHART_TYPES, EDITABLE_TYPES, GROUPINGS } from '../../charts/kinds'
import { SHOW_DATA_AS, pivotFieldGroupingSchema } from './pivot-definition'
import { cellAreaSchema, drawingAnchorSchema, drawingPathSchema, hexColorSchema, index, nonEmptyText } from './values'
import { ADDABLE_SHAPE_TYPES, DATA_LABELS, DATA_LABEL_POSITIONS, LEGEND_PLACES } from './limits'

const name = z.string().max(255)
const reference = z.string().max(512).optional()
/** Null is a gap. */
const values = listOf(z.number().nullable(), { most: 1000 })
const categories = listOf(name, { most: 1000 })
/** A sheet that the same save copies. What changes is its copy of the part. */
const copyId = nonEmptyText.optional()
const gapWidthPct = z.int().min(0).max(500).optional()
const holeSizePct = z.int().min(10).max(90).optional()
const explosionPct = z.int().min(0).max(400)
/** Keys of series and of points. */
const position = z.string().regex(/^\d{1,3}$/)
const colorsOfPoints = z.record(position, hexColorSchema)

const seriesChangeSchema = z
  .strictObject({
    index: z.int().min(0).max(255),
    name: name.optional(),
    nameRef: reference,
    valuesRef: reference,
    values: values.optional(),
    categoriesRef: reference,
    categories: categories.optional(),
  })
  .refine(change => change.name !== undefined || change.values !== undefined || change.categories !== undefined, {
    message: 'A series edit needs a name or data.',
  })

const seriesDefinitionSchema = z.strictObject({
  name,
  nameRef: reference,
  values,
  valuesRef: reference,
  categories: categories.optional(),
  categoriesRef: reference,
  color: hexColorSchema.optional(),
})

/** A change of an existing chart: what is absent stays as it is. */
export const workbookChartEditSchema = z
  .strictObject({
    chartPath: z.string().regex(/^xl\/charts\/[\w.-]+\.xml$/),
    copyId,
    title: name.optional(),
    /** The cell that holds the title. */
    titleRef: reference,
    chartType: z.enum(EDITABLE_TYPES).optional(),
    seriesColors: z.record(position, hexColorSchema).optional(),
    legend: z.enum(LEGEND_PLACES).optional(),
    dataLabels: z.enum(DATA_LABELS).optional(),
    dataLabelPosition: z.enum(DATA_LABEL_POSITIONS).optional(),
    dataLabelFormat: z.string().max(64).optional(),
    /** Null removes the title. */
    axisTitles: z.strictObject({ category: name.nullish(), value: name.nullish() }).optional(),
    /** By series, then by point. */
    pointColors: z.record(position, colorsOfPoints).optional(),
    grouping: z.enum(['clustered', 'stacked', 'percentStacked']).optional(),
    gridlines: z.boolean().optional(),
    showsHidden: z.boolean().optional(),
    /** Null makes the bound automatic. */
    valueAxis: z
      .strictObject({ min: z.number().nullish(), max: z.number().nullish() })
      .refine(axis => axis.min !== undefined || axis.max !== undefined, { message: 'A value-axis edit needs min or max.' })
      .optional(),
    gapWidthPct,
    holeSizePct,
    explosionPct: explosionPct.optional(),
    /** Slices of the first series. */
    pointExplosions: z.record(position, explosionPct).optional(),
    /** These take the place of all series. */
    seriesSet: listOf(seriesDefinitionSchema, { least: 1, most: 24 }).optional(),
    series: listOf(seriesChangeSchema, { most: 24 }).optional(),
  })
  .refine(edit => Object.entries(edit).some(([field, change]) => changesSomething(field, change)), {
    message: 'A chart edit needs at least one property.',
  })
export type WorkbookChartEdit = z.infer<typeof workbookChartEditSchema>

export const workbookVisualEditSchema = z
  .strictObject({
    drawingPath: drawingPathSchema,
    copyId,
    drawingIndex: z.int().min(0).max(10_000),
    remove: z.literal(true).optional(),
    /** With `explicitTo` the object ends where this does. Without it, one whose part has no end marker moves and keeps its size. */
    anchor: drawingAnchorSchema.optional(),
    /** The size of a turned shape before turning, in EMU, sent with the anchor of the box around it. */
    frameSize: z.strictObject({ width: z.int().nonnegative(), height: z.int().nonnegative() }).optional(),
    /** Of a shape. Each line is a paragraph, but for those that were broken within one. */
    text: z.string().max(32_767).optional(),
  })
  .refine(edit => [edit.remove, edit.anchor, edit.text].some(change => change !== undefined), {
    message: 'A visual edit needs a removal or a new anchor.',
  })
export type WorkbookVisualEdit = z.infer<typeof workbookVisualEditSchema>

const newSeriesSchema = z.strictObject({
  valuesFormat: name.optional(),
  name,
  nameRef: reference,
  categories,
  values,
  valuesRef: reference,
  categoriesRef: reference,
  color: hexColorSchema.optional(),
  pointColors: colorsOfPoints.optional(),
  explosionPct: explosionPct.optional(),
  pointExplosions: z.record(position, explosionPct).optional(),
})

const newChartSchema = z.strictObject({
  chartType: z.enum(CHART_TYPES),
  title: name,
  titleRef: reference,
  series: listOf(newSeriesSchema, { least: 1, most: 24 }),
  legend: z.enum(LEGEND_PLACES).optional(),
  dataLabels: z.enum(DATA_LABELS).optional(),
  dataLabelPosition: z.enum(DATA_LABEL_POSITIONS).optional(),
  dataLabelFormat: z.string().max(64).optional(),
  axisTitles: z.strictObject({ category: name.optional(), value: name.optional() }).optional(),
  grouping: z.enum(GROUPINGS).optional(),
  gridlines: z.boolean().optional(),
  showsHidden: z.boolean().optional(),
  valueAxis: z.strictObject({ min: z.number().optional(), max: z.number().optional() }).optional(),
  gapWidthPct,
  holeSizePct,
})
export type NewChart = z.infer<typeof newChartSchema>

export const newShapeSchema = z.strictObject({
  shapeType: z.enum(ADDABLE_SHAPE_TYPES),
  fillColor: hexColorSchema.optional(),
  text: z.string().max(1000).optional(),
  isTextBox: z.boolean().optional(),
})
export type NewShape = z.infer<typeof newShapeSchema>

const newImageSchema = z.strictObject({
  mediaType: z.enum(['image/png', 'image/jpeg', 'image/gif']),
  /** About 20 MB of picture. */
  base64: z.string().min(1).max(28_000_000),
})
export type NewImage = z.infer<typeof newImageSchema>

export const workbookVisualAddSchema = z
  .strictObject({
    sheetId: nonEmptyText,
    anchor: drawingAnchorSchema,
    chart: newChartSchema.optional(),
    /** The text of the part of a chart that was copied. */
    chartXml: z.string().max(10_000_000).optional(),
    shape: newShapeSchema.optional(),
    image: newImageSchema.optional(),
  })
  .refine(added => [added.chart, added.chartXml, added.shape, added.image].filter(kind => kind !== undefined).length === 1, {
    message: 'A visual addition carries exactly one of chart, shape, or image.',
  })
export type WorkbookVisualAdd = z.infer<typeof workbookVisualAddSchema>

/** A member is the text of a cell. */
const member = z.string().max(32_767)
const MOST_ROW_ITEMS = 10_000
const rowItems = listOf(member, { most: MOST_ROW_ITEMS })
const columnItems = listOf(member, { most: 1000 })

/** The members' indexes, one a level; a "default" line is a subtotal and names its leading levels only. */
const layoutLineSchema = z.strictObject({ t: z.enum(['data', 'default']), members: listOf(index, { least: 1, most: 8 }) })
export type PivotLayoutLine = z.infer<typeof layoutLineSchema>

const pivotFilterSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('label'), field: index, op: z.enum(['equal', 'contains', 'beginsWith']), value: name }),
  z.strictObject({
    kind: z.literal('value'),
    field: index,
    /** Which of `values` is measured. */
    dataField: index,
    op: z.enum(['top', 'greaterThan', 'between']),
    count: z.int().min(1).max(10_000).optional(),
    from: z.number().optional(),
    to: z.number().optional(),
  }),
])

const pivotValueSchema = z.strictObject({
  /** -1 for a calculated field. */
  fieldIndex: z.int().min(-1),
  agg: z.enum(['sum', 'count', 'average', 'max', 'min']),
  numFmt: z.string().min(1).max(255).optional(),
  showDataAs: z.enum(SHOW_DATA_AS).optional(),
  formula: z.string().min(1).max(1024).optional(),
  calcName: z.string().min(1).max(255).optional(),
  /** What stands above its column, where that is not the usual "Sum of Fees". */
  caption: z.string().min(1).max(255).optional(),
})

/** A new pivot table with the layout that the page computed. Field indexes point into `fieldNames`. */
export const workbookPivotAddSchema = z.strictObject({
  sheetId: nonEmptyText,
  sourceSheetId: nonEmptyText,
  sourceArea: cellAreaSchema,
  /** The defined name or table that has these cells: the source grows with it. */
  sourceName: z.string().min(1).max(255).optional(),
  location: cellAreaSchema,
  name: z.string().min(1).max(255),
  fieldNames: listOf(z.string().min(1).max(255), { least: 1, most: 200 }),
  rowFieldIndices: listOf(index, { least: 1, most: 8 }),
  columnFieldIndex: index.optional(),
  pageFieldIndices: listOf(index, { most: 4 }).optional(),
  rowItems: listOf(member, { least: 1, most: MOST_ROW_ITEMS }),
  /** Needed with more than one row level, as `rowLines` is. */
  rowLevelItems: listOf(rowItems, { most: 8 }).optional(),
  rowLines: listOf(layoutLineSchema, { most: 20_000 }).optional(),
  columnItems: columnItems.optional(),
  /** Counts before `columnFieldIndex`. */
  columnFieldIndices: listOf(index, { least: 1, most: 8 }).optional(),
  colLevelItems: listOf(columnItems, { most: 8 }).optional(),
  colLines: listOf(layoutLineSchema, { most: 1000 }).optional(),
  filters: listOf(pivotFilterSchema, { most: 16 }).optional(),
  /** By level, the members that filters hide. */
  rowHiddenItems: listOf(listOf(index, { most: 10_000 }), { most: 8 }).optional(),
  colHiddenItems: listOf(listOf(index, { most: 1000 }), { most: 8 }).optional(),
  groupings: listOf(pivotFieldGroupingSchema, { most: 8 }).optional(),
  values: listOf(pivotValueSchema, { least: 1, most: 8 }),
})
export type WorkbookPivotAdd = z.infer<typeof workbookPivotAddSchema>

/** Maps and lists of changes may be empty, which changes nothing. */
function changesSomething(field: string, change: unknown): boolean {
  if (change === undefined || field === 'chartPath' || field === 'copyId') return false
  if (field === 'axisTitles' || field === 'valueAxis') return true
  return typeof change !== 'object' || change === null || Object.keys(change).length > 0
}
