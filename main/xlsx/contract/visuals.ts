// Charts, pictures and shapes as the helper reads them out of a workbook.

import { z } from 'zod'
import { CHART_TYPES, GROUPINGS } from '../../charts/kinds'
import { DATA_LABELS, DATA_LABEL_POSITIONS, LEGEND_PLACES } from './limits'
import { drawingAnchorSchema, drawingPathSchema, index, nonEmptyText } from './values'

const chartSeriesSchema = z.strictObject({
  name: z.string(),
  /** The cell that holds the name. */
  nameRef: z.string().optional(),
  categories: z.array(z.string()),
  /** These are numbers, at which its points stand. */
  hasPlaces: z.literal(true).optional(),
  /** Null is a gap. */
  values: z.array(z.number().nullable()),
  numberFormat: z.string().optional(),
  color: z.string().optional(),
  /** Which colour of the theme it has without one of its own, when its place does not tell. */
  paletteIdx: index.optional(),
  valuesRef: z.string().optional(),
  categoriesRef: z.string().optional(),
  pointColors: z.array(z.strictObject({ index, color: z.string() })).optional(),
  /** In percent of the radius. */
  explosionPct: z.number().optional(),
  pointExplosions: z.array(z.strictObject({ index, pct: z.number() })).optional(),
})
export type ChartSeries = z.infer<typeof chartSeriesSchema>

/** What the controls show of a chart; it is drawn from the text of its part. */
const chartInfoSchema = z.strictObject({
  /** Absent for what only other programs make. */
  type: z.enum(CHART_TYPES).optional(),
  title: z.string(),
  /** The cell that holds it. */
  titleRef: z.string().optional(),
  series: z.array(chartSeriesSchema),
  legend: z.enum(LEGEND_PLACES).optional(),
  axisTitles: z.strictObject({ category: z.string().nullish(), value: z.string().nullish() }).optional(),
  /** The last value is only ever read from files. */
  dataLabels: z.enum([...DATA_LABELS, 'category-value-percent']).optional(),
  dataLabelPosition: z.enum(DATA_LABEL_POSITIONS).optional(),
  dataLabelFormat: z.string().optional(),
  grouping: z.enum(GROUPINGS).optional(),
  gridlines: z.boolean().optional(),
  /** Cells of hidden rows and columns are drawn too. */
  showsHidden: z.boolean().optional(),
  valueAxis: z.strictObject({ min: z.number().optional(), max: z.number().optional() }).optional(),
  gapWidthPct: z.number().optional(),
  holeSizePct: z.number().optional(),
})
export type ChartInfo = z.infer<typeof chartInfoSchema>

const shapeRunSchema = z.strictObject({
  text: z.string(),
  color: z.string().optional(),
  bold: z.boolean().optional(),
  italic: z.boolean().optional(),
  underline: z.boolean().optional(),
  /** In points. */
  size: z.number().optional(),
  /** "+mj-lt" is the theme's for titles, "+mn-lt" that for texts. */
  font: z.string().optional(),
})

export const visualObjectSchema = z.strictObject({
  /** Also the key of the request for its picture. */
  id: nonEmptyText,
  sheetId: nonEmptyText,
  kind: z.enum(['chart', 'image', 'shape']),
  anchor: drawingAnchorSchema,
  /** Whatever happens to the cells below. */
  keepsSize: z.boolean().optional(),
  chart: chartInfoSchema.optional(),
  chartPath: z.string().optional(),
  /** The text of that part, from which the chart is drawn. */
  chartXml: z.string().optional(),
  /** The text of the part with what is drawn onto the chart. */
  chartShapes: z.string().optional(),
  mediaPath: z.string().optional(),
  mediaType: z.string().optional(),
  opacity: z.number().min(0).max(1).optional(),
  /** A picture painted inside a shape, cut to its outline. */
  fillMediaPath: z.string().optional(),
  fillMediaType: z.string().optional(),
  /** Set by the page alone, for a picture that no save has written yet. */
  mediaDataUrl: z.string().optional(),
  name: z.string().optional(),
  shapeType: z.string().optional(),
  /** A geometry of its own, as SVG path data in its own coordinate space. */
  customPath: z
    .strictObject({
      width: z.number().positive(),
      height: z.number().positive(),
      d: z.string(),
      strokeOnly: z.boolean().optional(),
      /** The filled subpaths alone, where filled and unfilled ones are mixed. */
      fillD: z.string().optional(),
    })
    .optional(),
  fillColor: z.string().optional(),
  fillGradient: z
    .strictObject({
      /** Degrees clockwise; 0 runs from left to right. */
      angle: z.number(),
      stops: z.array(z.strictObject({ position: z.number().min(0).max(1), color: z.string() })).min(2),
    })
    .optional(),
  /** "none" for no outline. */
  lineColor: z.string().optional(),
  /** In points. */
  lineWidth: z.number().optional(),
  lineDash: z.string().optional(),
  lineCap: z.string().optional(),
  flipH: z.boolean().optional(),
  flipV: z.boolean().optional(),
  textColor: z.string().optional(),
  textFont: z.string().optional(),
  textAnchor: z.string().optional(),
  /** The text does not turn with its shape. */
  isTextUpright: z.boolean().optional(),
  paragraphs: z
    .array(z.strictObject({ align: z.string().optional(), runs: z.array(shapeRunSchema) }))
    .max(200)
    .optional(),
  text: z.string().optional(),
  rotation: z.number().optional(),
  /** The frame of a turned shape before turning, in EMU; its anchor holds the box around the turned shape. */
  frameWidth: z.number().nonnegative().optional(),
  frameHeight: z.number().nonnegative().optional(),
  drawingPath: drawingPathSchema.optional(),
  /** The place of the object's anchor in its drawing part, skipped anchors counted too. */
  drawingIndex: z.int().min(0).max(10_000).optional(),
})
export type VisualObject = z.infer<typeof visualObjectSchema>
